#pragma once

#include "bytes.h"
#include "core/document.h"

#include <QString>

class TArray;
class TImage;

using TFloats = std::vector<float>;

TFloats Values(const TArray &array);
TFloats AllValues(const TImage &image); ///< of its whole stack

/// The bytes of a file that a test makes, number by number.
struct TFileBytes {
    QByteArray bytes;
    bool bigEndian = false;

    template<typename T>
    void Put(int offset, T value)
    {
        bytes.replace(offset, sizeof value, Bytes(value, bigEndian));
    }
    template<typename T>
    void Append(T value)
    {
        bytes += Bytes(value, bigEndian);
    }
};

/// A small sound file of one format, for the tests that every reader must pass. A new
/// format gets a function here, beside its own tests, and a row in formatstest.cpp.
struct TSampleFile {
    QByteArray bytes;
    TFloats values; ///< of all images; complex ones in pairs
    /// Asks nothing, whatever the file holds.
    TRef<TImage> (*open)(const QString &path);
};
TSampleFile DM3Sample();
TSampleFile DM4Sample();
TSampleFile EBNSample();
TSampleFile MRCSample();
TSampleFile RawSample();
TSampleFile SERSample();
TSampleFile TiffSample();
