set(sources
  correctioncommands.cpp
  imagefromwave.cpp
  microscopecommands.cpp
  microscopedialogs.cpp
  transferfunction.cpp
  wavefocus.cpp
)
