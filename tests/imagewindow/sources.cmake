set(sources
  commandstest.cpp
  imagewindowtest.cpp
  newimagetest.cpp
)
