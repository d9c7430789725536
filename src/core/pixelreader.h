#pragma once

#include <QtGlobal>

class TFileReader;

/// Pixels of one of the type codes as floats, two for each complex pixel; colours
/// become grey. The buffer need not be aligned.
void PixelsToFloats(const void *buffer, qint64 count, int typeCode, float *target);

/// How many pixels may be missing at the end of a file: some programs write a little
/// less than they announce.
qint64 TolerableGap(int width, int height);

/// Reads pixels of a file as floats, with little memory beside the target. False
/// when the file does not hold them all; as many as may be missing at its end
/// become 0 instead.
bool ReadPixels(TFileReader &file, qint64 offset, qint64 count, int typeCode, bool swap, float *target,
                qint64 mayMiss = 0);
