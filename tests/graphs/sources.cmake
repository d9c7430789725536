set(sources
  axestest.cpp
  graphwindowtest.cpp
)
