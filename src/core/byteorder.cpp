/*
 * Reverses the byte order of single values and of whole pixel buffers, the latter word by word in
 * place.
 */
#include "core/byteorder.h"

#include "core/pixeltypes.h"

#include <algorithm>
#include <bit>
#include <cstring>

void ReverseBytes(void *field, int length)
{
    char *const bytes = static_cast<char *>(field);
    // Lengths of 1 or less, negative ones included, leave the field as it is.
    if (length > 1)
        std::reverse(bytes, bytes + length);
}

std::uint16_t ByteSwap16(std::uint16_t value)
{
    return __builtin_bswap16(value);
}

std::uint32_t ByteSwap32(std::uint32_t value)
{
    return __builtin_bswap32(value);
}

std::uint64_t ByteSwap64(std::uint64_t value)
{
    return __builtin_bswap64(value);
}

// Takes the bits as an integer, since unswapped they may form a signalling NaN, which handling as
// a float can alter.
float ByteSwapFloat(std::uint32_t word)
{
    return std::bit_cast<float>(ByteSwap32(word));
}

namespace {

/// Buffers read from files need not be aligned.
template<typename TWord, typename TSwap>
void SwapWords(void *buffer, qint64 count, TSwap swap)
{
    char *position = static_cast<char *>(buffer);
    for (qint64 i = 0; i < count; ++i, position += sizeof(TWord)) {
        TWord word;
        std::memcpy(&word, position, sizeof word);
        word = swap(word);
        std::memcpy(position, &word, sizeof word);
    }
}

} // namespace

void SwapBufferBytes(void *buffer, qint64 count, int typeCode)
{
    // The two parts of a complex number are swapped apart.
    const int parts = IsComplexType(typeCode) ? 2 : 1;
    // A complex pixel of 8 bytes makes two words of 4, so 100 pixels are 200 words; swapping all 8
    // at once would also exchange the parts. Single bytes match no case and stay.
    switch (BytesPerPixel(typeCode) / parts) {
    case 2: SwapWords<std::uint16_t>(buffer, count * parts, ByteSwap16); break;
    case 4: SwapWords<std::uint32_t>(buffer, count * parts, ByteSwap32); break;
    case 8: SwapWords<std::uint64_t>(buffer, count * parts, ByteSwap64); break;
    }
}
