set(sources
  menustest.cpp
  dialogstest.cpp
  drawingareatest.cpp
  logwindowtest.cpp
  toolwindowstest.cpp
  windowtest.cpp
)
