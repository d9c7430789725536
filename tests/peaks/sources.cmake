set(sources
  latticesearchtest.cpp
  peakfindtest.cpp
  tabletest.cpp
)
