set(sources
  applicationtest.cpp
  versiontest.cpp
)
