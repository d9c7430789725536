set(sources
  ovalselection.cpp
  polygonselection.cpp
  selection.cpp
)
