set(sources
  latticetest.cpp
  peaklisttest.cpp
  peakmenutest.cpp
  selectiontest.cpp
)
