set(sources
  arrayoperationstest.cpp
  arraytest.cpp
  ffttest.cpp
  numberstest.cpp
  mechanismstest.cpp
  objectstest.cpp
)
