set(sources
  dialogrespondertest.cpp
  slicestest.cpp
  tomographytest.cpp
)
