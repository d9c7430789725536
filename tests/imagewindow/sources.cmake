set(sources
  calibrationtest.cpp
  commandstest.cpp
  editcommandstest.cpp
  imagewindowtest.cpp
  newimagetest.cpp
  videorecordertest.cpp
)
