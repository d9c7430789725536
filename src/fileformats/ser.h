#pragma once

#include "fileformats/imageseries.h"

/// Opens a series of spectra or images as microscopes write it. The caller has a reference
/// to the first one. None after a message.
TImage *OpenSERImage(const QString &path);

struct TSERReader : TOpenedSeries {
    explicit TSERReader(const QString &path) : TOpenedSeries(OpenSERImage(path)) {}
};
