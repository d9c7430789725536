set(sources
  circlefittest.cpp
  displacementstest.cpp
  latticesearchtest.cpp
  peakfindtest.cpp
  peakfitstest.cpp
  tabletest.cpp
)
