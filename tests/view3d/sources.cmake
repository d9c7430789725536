set(sources
  isosurfacetest.cpp
  surfaceviewtest.cpp
)
