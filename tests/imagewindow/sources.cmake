set(sources
  imagewindowtest.cpp
)
