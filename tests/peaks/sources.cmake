set(sources
  tabletest.cpp
)
