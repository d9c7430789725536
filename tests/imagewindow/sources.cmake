set(sources
  imagewindowtest.cpp
  newimagetest.cpp
)
