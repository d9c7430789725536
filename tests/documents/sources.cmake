set(sources
  imagedisplaytest.cpp
  imagetest.cpp
  microscopetest.cpp
  stacktest.cpp
  volumetest.cpp
)
