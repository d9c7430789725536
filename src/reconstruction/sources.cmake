set(sources
  correlation.cpp
  newstackcommands.cpp
  reconstructioncommands.cpp
  seriescommands.cpp
)
