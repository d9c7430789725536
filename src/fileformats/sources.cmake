set(sources
  mrc.cpp
  mrcdialog.cpp
  mrcreader.cpp
  stackoutput.cpp
  stacksave.cpp
)
