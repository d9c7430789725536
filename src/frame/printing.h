#pragma once

#include <functional>

class QPrinter;

/// Lets this paint on the printer, and tells the user when nothing came of it. A file
/// appears whole or not at all.
void PrintForUser(QPrinter &printer, const std::function<void()> &paint);
