set(sources
  newstackcommands.cpp
  reconstructioncommands.cpp
  seriescommands.cpp
)
