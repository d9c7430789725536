set(sources
  newstacktest.cpp
  seriestextstest.cpp
  shiftstest.cpp
)
