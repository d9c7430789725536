set(sources
  peakoverlay.cpp
  volumepeaks.cpp
)
