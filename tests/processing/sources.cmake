set(sources
  pixelstest.cpp
  projectionstest.cpp
)
