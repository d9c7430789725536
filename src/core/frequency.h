#pragma once

// Along an axis of a transform stand the frequency 0, then the positive ones up to half the
// size, then the negative ones.

/// That of an element, in steps. Half an even size counts as positive.
inline int FrequencyAt(int index, int size)
{
    return index > size / 2 ? index - size : index;
}

/// The same as the picture of the transform shows it: the highest one of even sizes stands at the
/// left and at the top, and counts as negative.
inline int PictureFrequencyAt(int index, int size)
{
    return index < size - size / 2 ? index : index - size;
}

/// Whether an axis of that size has the frequency. WrappedIndex tells where.
inline bool HasFrequency(int frequency, int size)
{
    return 2 * frequency > -size && frequency <= size / 2;
}
