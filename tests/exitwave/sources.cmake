set(sources
  lenstest.cpp
  wavefocustest.cpp
)
