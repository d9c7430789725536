#pragma once

#include "core/codes.h"

#include <QPoint>

#include <functional>
#include <vector>

class TObject;

/// Base of the lists of objects. Index 0 is the oldest item; every search runs
/// from the newest, which lies on top. An item is in at most one list, and a
/// list lets go of the items it owns when they leave it or when it dies.
class TOwnerList {
public:
    TOwnerList() = default;
    TOwnerList(const TOwnerList &) = delete;
    TOwnerList &operator=(const TOwnerList &) = delete;
    virtual ~TOwnerList();

    int Count() const { return int(mItems.size()); }
    void Append(TObject *object); ///< on top; takes the caller's hold over
    TObject *ItemAt(int index) const; ///< none when out of range
    TObject *NewestItem() const;
    TObject *OldestItem() const;
    int IndexOf(const TObject *object) const; ///< −1 when absent
    virtual void Remove(TObject *object);     ///< lets go of it when owned
    /// Takes an item out and leaves it alive; the caller has the list's hold.
    bool TakeOut(TObject *object);
    /// Called by the destructor of an item.
    void Forget(TObject *object);
    /// Lets go of every owned item.
    void DeleteAll();

    /// Told of each item that leaves a living list, also because it dies, so that
    /// a view clears its pointers to it.
    std::function<void(TObject *)> itemLeft;

    /// From the oldest item to the newest. Nothing may join or leave the list
    /// meanwhile; where it may, walk a copy.
    std::vector<TObject *>::const_iterator begin() const { return mItems.begin(); }
    std::vector<TObject *>::const_iterator end() const { return mItems.end(); }
    std::vector<TObject *>::const_reverse_iterator rbegin() const { return mItems.rbegin(); }
    std::vector<TObject *>::const_reverse_iterator rend() const { return mItems.rend(); }

private:
    std::vector<TObject *> mItems;
};

/// Images of a stack, lines of a line array, the clipboard.
class TObjectList : public TOwnerList {};

/// What is drawn over a view, which owns the list. Objects that somebody else
/// owns live on without a view when they leave it.
class TDisplayObjectList : public TOwnerList {
public:
    ~TDisplayObjectList() override;
    void Remove(TObject *object) override;
    TObject *FindAt(const QPoint &point) const; ///< the topmost that is hit
    TObject *FindOfType(TCode type, int n) const; ///< 0 is the newest of the kind
    bool ContainsType(TCode type) const;
    TObject *FindSelected(TCode type = 0) const; ///< the newest, perhaps of one kind
    int CountSelected() const;
};
