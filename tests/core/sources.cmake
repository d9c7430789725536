set(sources
  numberstest.cpp
)
