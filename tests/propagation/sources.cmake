set(sources
  dialogrespondertest.cpp
)
