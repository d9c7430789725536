set(sources
  aberrationcommands.cpp
)
