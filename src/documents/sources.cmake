set(sources
  image3d.cpp
  imagestack.cpp
  sectionimage.cpp
  stackimage.cpp
)
