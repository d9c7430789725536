set(sources
  peakoverlaytest.cpp
)
