set(sources
  shiftstest.cpp
)
