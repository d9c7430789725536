set(sources
  correctioncommands.cpp
  imagefromwave.cpp
  microscopecommands.cpp
  transferfunction.cpp
  wavefocus.cpp
)
