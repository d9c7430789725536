set(sources
  isosurfacetest.cpp
  surfaceviewtest.cpp
  surfacewindowtest.cpp
  volumewindowtest.cpp
)
