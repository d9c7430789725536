set(sources
  applicationtest.cpp
  commandcodestest.cpp
  followerstest.cpp
  versiontest.cpp
)
