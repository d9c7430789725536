set(sources
  dialogresponder.cpp
  propagationcommands.cpp
  tomographycommands.cpp
)
