set(sources
  linetracegraph.cpp
  plotmarker.cpp
)
