set(sources
  newstacktest.cpp
  propagatedimagestest.cpp
  seriestextstest.cpp
  shiftstest.cpp
)
