set(sources
  selectiontest.cpp
)
