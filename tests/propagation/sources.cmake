set(sources
  dialogrespondertest.cpp
  slicestest.cpp
)
