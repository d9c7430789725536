set(sources
  imagedisplaytest.cpp
  imagetest.cpp
)
