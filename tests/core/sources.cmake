set(sources
  numberstest.cpp
  mechanismstest.cpp
  objectstest.cpp
)
