set(sources
  dialogrespondertest.cpp
  peakpathstest.cpp
  slicestest.cpp
  tomographytest.cpp
)
