set(sources
  imagedisplaytest.cpp
  imagetest.cpp
  microscopetest.cpp
  shownparttest.cpp
  stacktest.cpp
  volumetest.cpp
)
