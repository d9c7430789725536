set(sources
  builtintabletest.cpp
  editortest.cpp
  interpretertest.cpp
  scriptvariabletest.cpp
  scriptwindowstest.cpp
)
