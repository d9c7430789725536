set(sources
  latticetest.cpp
  peaklisttest.cpp
  selectiontest.cpp
)
