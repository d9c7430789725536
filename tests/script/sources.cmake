set(sources
  builtintabletest.cpp
  interpretertest.cpp
)
