set(sources
  latticedialogs.cpp
  peakfiles.cpp
  peaklistmenus.cpp
  peaks3d.cpp
  peaktables.cpp
  table.cpp
)
