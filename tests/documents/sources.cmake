set(sources
  imagedisplaytest.cpp
  imagetest.cpp
  stacktest.cpp
  volumetest.cpp
)
