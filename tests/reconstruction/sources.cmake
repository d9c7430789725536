set(sources
  customizetest.cpp
  newstacktest.cpp
  propagatedimagestest.cpp
  seriestextstest.cpp
  shiftstest.cpp
)
