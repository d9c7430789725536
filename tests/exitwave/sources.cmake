set(sources
  lenstest.cpp
  microscopedialogstest.cpp
  wavefocustest.cpp
)
