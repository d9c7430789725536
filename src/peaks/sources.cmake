set(sources
  latticedialogs.cpp
  peakfiles.cpp
  peaklistmenus.cpp
  peaks3d.cpp
)
