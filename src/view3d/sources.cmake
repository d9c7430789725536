set(sources
  isosurface.cpp
  renderedwindow.cpp
  surfacedisplaywindow.cpp
  surfaceview.cpp
  surfacewindow.cpp
  volumevalues.cpp
)
