#pragma once

#include <QString>

/// Reads a crystallographic information file, checks it against the two dictionaries
/// beside the program, and lists in the log window what it holds and what is wrong with it.
void DumpCifFile(const QString &path);
