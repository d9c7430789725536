#pragma once

// Along an axis of a transform stand the frequency 0, then the positive ones up to half the
// size, then the negative ones.

/// That of an element, in steps.
inline int FrequencyAt(int index, int size)
{
    return index > size / 2 ? index - size : index;
}

/// Whether an axis of that size has the frequency. WrappedIndex tells where.
inline bool HasFrequency(int frequency, int size)
{
    return 2 * frequency > -size && frequency <= size / 2;
}
