#pragma once

#include <QtGlobal>

/// Bytes that the machine has.
quint64 InstalledMemory();

/// What the machine could give at this moment, without other programs having to go.
quint64 AvailableMemory();

/// Before a block is asked for: throws std::bad_alloc when the machine can't give it.
/// Systems hand out more memory than they have, and end the program that uses it. Small
/// blocks, of all threads together, count until they are as much as a large one. Gives what
/// is left then; only blocks that have been used already are missing there.
quint64 ExpectMemory(quint64 bytes);
