set(sources
  correctioncommands.cpp
  microscope.cpp
  microscopecommands.cpp
)
