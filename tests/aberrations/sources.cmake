set(sources
  aberrationanalysistest.cpp
  analysiswindowtest.cpp
)
