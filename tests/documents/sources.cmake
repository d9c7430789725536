set(sources
  imagetest.cpp
)
