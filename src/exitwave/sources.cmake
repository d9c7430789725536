set(sources
  microscope.cpp
)
