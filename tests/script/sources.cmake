set(sources
  interpretertest.cpp
)
