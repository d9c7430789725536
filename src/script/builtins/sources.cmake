set(sources
  builtintable.cpp
  logbuiltins.cpp
)
