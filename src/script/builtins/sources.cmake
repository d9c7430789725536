set(sources
  builtintable.cpp
  laterbuiltins.cpp
  logbuiltins.cpp
  silentbuiltins.cpp
)
