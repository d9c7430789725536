#pragma once

#include <QtGlobal>

/// Bytes that the machine has.
quint64 InstalledMemory();

/// Before a block is asked for: throws std::bad_alloc when the machine can't give it.
/// Systems hand out more memory than they have, and end the program that uses it. Small
/// blocks, of all threads together, count until they are as much as a large one.
void ExpectMemory(quint64 bytes);
