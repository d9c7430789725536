set(sources
  correctioncommands.cpp
  microscopecommands.cpp
)
