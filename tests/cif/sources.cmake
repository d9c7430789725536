set(sources
  cifdictionarytest.cpp
  ciffilestest.cpp
  cifreadertest.cpp
  dumpciftest.cpp
)
