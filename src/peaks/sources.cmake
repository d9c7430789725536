set(sources
  latticedialogs.cpp
  objectmenu.cpp
  peakfiles.cpp
  peaklistmenus.cpp
  peaks3d.cpp
)
