set(sources
  builtintabletest.cpp
  interpretertest.cpp
  scriptvariabletest.cpp
  scriptwindowstest.cpp
)
