#pragma once

#include "fileformats/imageseries.h"

/// Open a tag file of a microscope camera: an image, a spectrum or a series. Of several
/// data sets the last picture counts, or else the last line of values. None after a
/// message.
TRef<TImage> OpenDM3Image(const QString &path);
TRef<TImage> OpenDM4Image(const QString &path);

struct TDM3Reader : TOpenedSeries {
    explicit TDM3Reader(const QString &path) : TOpenedSeries(OpenDM3Image(path)) {}
};

struct TDM4Reader : TOpenedSeries {
    explicit TDM4Reader(const QString &path) : TOpenedSeries(OpenDM4Image(path)) {}
};
