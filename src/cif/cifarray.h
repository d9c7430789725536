#pragma once

#include <algorithm>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

/// A text has led to an index that no list has. Ends the reading of its file.
class CifOutOfRange : public std::out_of_range {
public:
    using std::out_of_range::out_of_range;
};

[[noreturn]] inline void CifReportOutOfRange(const char *kind, int index, int limit)
{
    throw CifOutOfRange(std::string("Subscript of ") + kind + ' ' + std::to_string(index)
                        + " out of range (0, " + std::to_string(limit - 1) + ')');
}

/// Every list of the reader. Access by index is checked, loops over all elements
/// need no index.
template<typename T>
class ReVarCifArray {
public:
    int Count() const { return int(mElements.size()); }
    bool IsEmpty() const { return mElements.empty(); }
    bool Holds(int index) const { return index >= 0 && index < Count(); }

    T &operator[](int index) { return mElements[Checked(index)]; }
    const T &operator[](int index) const { return mElements[Checked(index)]; }
    T &Last() { return (*this)[Count() - 1]; }
    auto begin() { return mElements.begin(); }
    auto end() { return mElements.end(); }
    auto begin() const { return mElements.begin(); }
    auto end() const { return mElements.end(); }

    void Append(T element) { mElements.push_back(std::move(element)); }
    /// Before the position; at the end when that lies beyond it.
    void Insert(int position, T element)
    {
        mElements.insert(begin() + std::clamp(position, 0, Count()), std::move(element));
    }
    /// How many there were to erase.
    int Erase(int position, int count = 1)
    {
        if (!Holds(position) || count <= 0)
            return 0;
        count = std::min(count, Count() - position);
        mElements.erase(begin() + position, begin() + position + count);
        return count;
    }
    /// In one pass, those whose positions are listed in ascending order.
    void EraseAll(const std::vector<int> &positions)
    {
        auto next = positions.begin();
        int kept = 0;
        for (int i = 0; i < Count(); ++i) {
            if (next != positions.end() && *next == i) {
                ++next;
                continue;
            }
            if (kept != i)
                mElements[kept] = std::move(mElements[i]);
            ++kept;
        }
        mElements.erase(begin() + kept, end());
    }
    void Clear() { mElements.clear(); }
    void Reserve(int count) { mElements.reserve(mElements.size() + count); }
    void ShrinkToFit() { mElements.shrink_to_fit(); }

private:
    int Checked(int index) const
    {
        if (!Holds(index))
            CifReportOutOfRange("CifArray", index, Count());
        return index;
    }

    std::vector<T> mElements;
};
