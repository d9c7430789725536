set(sources
  isosurface.cpp
  renderedwindow.cpp
  surfacedisplaywindow.cpp
  surfaceview.cpp
  volumevalues.cpp
)
