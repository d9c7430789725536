#pragma once

#include "core/messages.h"

#include <algorithm>
#include <memory>
#include <vector>

/// List that owns its items and follows the selection of a table that shows
/// them. Index 0 is the first item. Items with a selected flag have it set and
/// cleared by the list.
///
/// Messages: 'sRow' selects by row (from 1), 'slct' by index (from 0), −1
/// deselects, the same again deselects too; 'dlte' removes by index.
template<typename T>
class TListArray : public TListener, public TCommander {
public:
    int Count() const { return int(mItems.size()); }
    /// Takes the item over.
    void Append(T *item) { mItems.emplace_back(item); }
    /// Takes the item over; −1 puts it first.
    void InsertAfter(int index, T *item)
    {
        const int place = std::min(std::max(index, -1), Count() - 1) + 1;
        mItems.emplace(mItems.begin() + place, item);
    }
    T *ItemAt(int index) const { return Holds(index) ? mItems[index].get() : nullptr; }
    /// Deletes the item; the selection stays with its own item.
    void RemoveAt(int index)
    {
        if (!Holds(index))
            return;
        mItems.erase(mItems.begin() + index);
        if (selectedIndex == index)
            selectedIndex = -1;
        else if (selectedIndex > index)
            --selectedIndex;
    }
    /// Removes and deletes that item.
    void RemoveItem(const T *item)
    {
        for (int i = 0; i < Count(); ++i)
            if (mItems[i].get() == item)
                return RemoveAt(i);
    }
    void Clear()
    {
        mItems.clear();
        selectedIndex = -1;
    }

    const std::vector<std::unique_ptr<T>> &Items() const { return mItems; }
    std::vector<std::unique_ptr<T>> &Items() { return mItems; }

    void RespondToMessage(TMessage *message) override
    {
        if (message->code == Code("dlte")) {
            RemoveAt(*static_cast<int *>(message->data));
            Deselect();
        }
        if (message->code == Code("sRow") || message->code == Code("slct")) {
            const int value = *static_cast<int *>(message->data);
            if (value == -1)
                Deselect();
            else
                Select(message->code == Code("sRow") ? value - 1 : value);
        }
    }

    int selectedIndex = -1; ///< −1 none

private:
    bool Holds(int index) const { return index >= 0 && index < Count(); }
    void Mark(int index, bool selected)
    {
        if constexpr (requires(T item) { item.selected = true; })
            if (Holds(index))
                mItems[index]->selected = selected;
    }
    void Deselect()
    {
        Mark(selectedIndex, false);
        selectedIndex = -1;
    }
    void Select(int index)
    {
        if (!Holds(index))
            return;
        const bool again = index == selectedIndex;
        Deselect();
        if (again)
            return;
        Mark(index, true);
        selectedIndex = index;
    }

    std::vector<std::unique_ptr<T>> mItems;
};
