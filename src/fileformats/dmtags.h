#pragma once

#include <QString>

#include <vector>

class TFileReader;

/// One of the arrays of pixels in a tag file, as the tags beside it describe it.
struct TDMDataSet {
    struct TAxis {
        double scale = 1;  ///< of one pixel
        double origin = 0; ///< pixel at the value 0
        QString unit;
    };

    qint64 offset = 0, bytes = 0; ///< of the pixels
    int dataType = 0;
    qint64 width = 0, height = 1, depth = 1;
    bool isNested = false; ///< the depth is that of several dimensions
    TAxis x, y, z;
};

/// Finds all data sets of a file of the version 3 or 4, in their order. False, with the
/// reason, when the file isn't one or is damaged.
bool ReadDMTags(TFileReader &file, int version, std::vector<TDMDataSet> &dataSets, bool &swapPixels,
                QString &error);
