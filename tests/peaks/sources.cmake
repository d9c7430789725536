set(sources
  circlefittest.cpp
  latticesearchtest.cpp
  peakfindtest.cpp
  peakfitstest.cpp
  tabletest.cpp
)
