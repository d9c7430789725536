set(sources
  propagationcommands.cpp
  tomographycommands.cpp
)
