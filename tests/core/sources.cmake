set(sources
  arraytest.cpp
  numberstest.cpp
  mechanismstest.cpp
  objectstest.cpp
)
