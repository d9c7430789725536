set(sources
  dmtest.cpp
  movietest.cpp
  mrctest.cpp
  peaktexttest.cpp
  sertest.cpp
)
