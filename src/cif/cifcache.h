#pragma once

#include "cif/cifstring.h"

// Each file that was read to its end leaves its data blocks, with all that the checks
// have added, as text in ".ciflib" beside it: "cif_mm.dic-ddl_core.cifsav".

struct CifCacheName {
    std::string folder, file;
};
/// A file without a dictionary stands in its place.
CifCacheName CifCacheFileName(const std::string &path, const std::string &dictionaryPath);
