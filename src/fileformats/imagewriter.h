#pragma once

#include "documents/image.h"

#include <optional>

class TSafeWriter;

/// Lowest and highest finite value, of both parts of complex elements; 0 without any.
struct TValueRange {
    float min = 0, max = 0;
};
TValueRange FiniteRange(const TArray &array);

/// How an image is written.
struct TWriteOptions {
    bool mayScale = false; ///< without asking; set when the user agrees
    bool again = false;    ///< by Save, which has its own way to note complex numbers as text
    /// Of the numbers of a series, which get one scale; the log tells it once.
    std::optional<TValueRange> ofSeries = {};
    bool isScaleTold = false;
};

/// Writes an image as one of the save types; the image stays as it is.
TSaveResult WriteImageFile(const TImage &image, const QString &path, int type, TWriteOptions &options);

/// Whether numbers of this save type have to fit into 16 bits.
bool HasScaledNumbers(int type);
/// The numbers that an image gives in such a file before they are scaled. Complex values give the
/// part that is shown.
TArray NumbersOf(const TImage &image, int type);

/// What makes a stored number of a value: (value − from) · top / range, cut to a whole one
/// and to the limits of its type.
struct TScale {
    double from = 0, range = 1, top = 1;
    bool isLogarithmic = false; ///< the values are logarithms

    bool ChangesValues() const { return from != 0 || range != top; }
};
/// Into the log; nothing where values stay as they are.
void LogScale(const QString &path, const TScale &scale, bool ofSeries = false);

/// All floats of an array as numbers of a type; complex codes mean their parts. Nothing is
/// written for an unknown code.
void WriteNumbers(TSafeWriter &file, const TArray &array, int typeCode, bool swap, const TScale &scale = {});

bool HoldsSeries(const QString &path); ///< a file with several images
/// Whether the name given for a single image is that of this file with several. Without its suffix it never
/// is, and a message says so.
bool MeansSeries(const QString &named, const QString &series);
void LogReplacedSeries(const QString &path); ///< by a single image

/// The end of every file that an image is written to: puts it into its place, or tells the
/// user why it could not be written.
TSaveResult FinishFile(TSafeWriter &file);
