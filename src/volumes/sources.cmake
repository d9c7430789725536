set(sources
  depthaverage.cpp
  peakoverlay.cpp
  processmodedialog.cpp
  stackoperations.cpp
  volumepeaks.cpp
  volumetransforms.cpp
)
