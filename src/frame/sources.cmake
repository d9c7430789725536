set(sources
  recordform.cpp
)
