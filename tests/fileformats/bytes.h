#pragma once

#include "core/byteorder.h"

#include <QByteArray>

#include <cstring>
#include <type_traits>
#include <vector>

/// Numbers as they stand in a file. The machine is little-endian.
template<typename T>
    requires std::is_arithmetic_v<T>
QByteArray Bytes(T value, bool bigEndian = false)
{
    if (bigEndian)
        ReverseBytes(&value, sizeof value);
    return {reinterpret_cast<const char *>(&value), int(sizeof value)};
}

/// The same numbers in a type of the file.
template<typename T>
QByteArray BytesAs(const std::vector<double> &values, bool bigEndian = false)
{
    QByteArray bytes;
    for (const double value : values)
        bytes += Bytes(T(value), bigEndian);
    return bytes;
}
