set(sources
  imagefiles.cpp
  mrc.cpp
  mrcdialog.cpp
  mrcreader.cpp
  stackoutput.cpp
  stacksave.cpp
)
