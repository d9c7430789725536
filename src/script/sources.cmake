set(sources
  charstring.cpp
  complexmembers.cpp
)
