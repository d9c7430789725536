set(sources
  latticesearchtest.cpp
  peakfindtest.cpp
  peakfitstest.cpp
  tabletest.cpp
)
