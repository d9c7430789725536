set(sources
  builtintabletest.cpp
  interpretertest.cpp
  scriptwindowstest.cpp
)
