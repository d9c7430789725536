set(sources
  correlationtest.cpp
  histogramtest.cpp
  pixelstest.cpp
  projectionstest.cpp
  radialaveragestest.cpp
)
