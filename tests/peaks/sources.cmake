set(sources
  latticesearchtest.cpp
  tabletest.cpp
)
