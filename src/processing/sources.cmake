set(sources
  correlation.cpp
  geometry.cpp
  masks.cpp
  measure.cpp
  pixels.cpp
  projections.cpp
)
