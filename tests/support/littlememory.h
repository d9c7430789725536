#pragma once

/// As long as it lives, one request for memory fails, of all threads together: that after so
/// many others. Tests count up from 0, until the operation needs fewer:
///
///     for (int requests = 0; …; ++requests) {
///         const TLittleMemory memory(requests);
///         …
class TLittleMemory {
public:
    explicit TLittleMemory(int requests);
    ~TLittleMemory();
    TLittleMemory(const TLittleMemory &) = delete;
    TLittleMemory &operator=(const TLittleMemory &) = delete;
};
