set(sources
  imagetest.cpp
  stacktest.cpp
  volumetest.cpp
)
