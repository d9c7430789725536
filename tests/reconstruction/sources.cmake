set(sources
  seriestextstest.cpp
  shiftstest.cpp
)
