set(sources
  logbuiltins.cpp
)
