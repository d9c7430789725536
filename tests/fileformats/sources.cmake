set(sources
  mrctest.cpp
)
