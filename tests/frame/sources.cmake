set(sources
  menustest.cpp
  windowtest.cpp
)
