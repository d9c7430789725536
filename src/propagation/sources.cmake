set(sources
  dialogresponder.cpp
  propagationcommands.cpp
  slices.cpp
  tomographycommands.cpp
)
