set(sources
  peakoverlaytest.cpp
  volumefilterstest.cpp
  volumegeometrytest.cpp
)
