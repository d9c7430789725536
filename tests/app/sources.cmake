set(sources
  applicationtest.cpp
  commandcodestest.cpp
  versiontest.cpp
)
