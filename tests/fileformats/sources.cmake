set(sources
  movietest.cpp
  mrctest.cpp
)
