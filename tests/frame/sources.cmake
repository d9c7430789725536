set(sources
  windowtest.cpp
)
