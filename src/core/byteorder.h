#pragma once

#include <QtGlobal>

#include <cstdint>

void ReverseBytes(void *field, int length); ///< 1 to 8 bytes
std::uint16_t ByteSwap16(std::uint16_t value);
std::uint32_t ByteSwap32(std::uint32_t value);
std::uint64_t ByteSwap64(std::uint64_t value);
float ByteSwapFloat(std::uint32_t word);
/// A whole buffer of pixels of one of the type codes, in place.
void SwapBufferBytes(void *buffer, qint64 count, int typeCode);
