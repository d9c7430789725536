set(sources
  depthaverage.cpp
  peakoverlay.cpp
  volumepeaks.cpp
)
