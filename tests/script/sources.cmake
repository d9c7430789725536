set(sources
  builtinstest.cpp
  builtintabletest.cpp
  editortest.cpp
  interpretertest.cpp
  scriptvariabletest.cpp
  scriptwindowstest.cpp
)
