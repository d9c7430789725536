#pragma once

#include "fileformats/imageseries.h"

/// Opens a series of spectra or images as microscopes write it. Gives the first one, or none
/// after a message.
TRef<TImage> OpenSERImage(const QString &path);

struct TSERReader : TOpenedSeries {
    explicit TSERReader(const QString &path) : TOpenedSeries(OpenSERImage(path)) {}
};
