set(sources
  correctiontest.cpp
  lenstest.cpp
  microscopedialogstest.cpp
  wavefocustest.cpp
)
