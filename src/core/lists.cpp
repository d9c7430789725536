/*
 * Keeps lists of object pointers, oldest first, in step with the back pointer ownerList in each
 * listed object. Remove, TakeOut and DeleteAll all end in Forget, which drops the pointer, clears
 * ownerList and then calls itemLeft; only Remove goes on to let an owned object go. The display
 * list adds searches from the top and detaches objects of other owners from their widget.
 */
#include "core/lists.h"

#include "core/object.h"

#include <algorithm>

TOwnerList::~TOwnerList()
{
    itemLeft = nullptr;
    DeleteAll();
}

void TOwnerList::Append(TObject *object)
{
    if (!object || object->ownerList == this)
        return;
    if (object->ownerList)
        object->ownerList->TakeOut(object);
    mItems.push_back(object);
    object->ownerList = this;
}

TObject *TOwnerList::ItemAt(int index) const
{
    return index >= 0 && index < Count() ? mItems[index] : nullptr;
}

TObject *TOwnerList::NewestItem() const
{
    return mItems.empty() ? nullptr : mItems.back();
}

TObject *TOwnerList::OldestItem() const
{
    return mItems.empty() ? nullptr : mItems.front();
}

int TOwnerList::IndexOf(const TObject *object) const
{
    const auto found = std::find(mItems.begin(), mItems.end(), object);
    return found == mItems.end() ? -1 : int(found - mItems.begin());
}

void TOwnerList::Remove(TObject *object)
{
    if (TakeOut(object) && object->IsOwned())
        object->LetGo();
}

bool TOwnerList::TakeOut(TObject *object)
{
    if (!object || object->ownerList != this)
        return false;
    Forget(object);
    return true;
}

void TOwnerList::Forget(TObject *object)
{
    // The newest item is the one that leaves most often.
    const auto found = std::find(mItems.rbegin(), mItems.rend(), object);
    // The base of a reverse iterator lies one place further on, so it is advanced first: for the
    // newest item, rbegin() becomes end() - 1.
    if (found != mItems.rend())
        mItems.erase(std::next(found).base());
    object->ownerList = nullptr;
    if (itemLeft)
        itemLeft(object);
}

void TOwnerList::DeleteAll()
{
    while (!mItems.empty())
        Remove(mItems.back());
}

TDisplayObjectList::~TDisplayObjectList()
{
    // Emptied here already, because in the base destructor a virtual call no longer reaches this
    // class's Remove.
    itemLeft = nullptr;
    DeleteAll();
}

void TDisplayObjectList::Remove(TObject *object)
{
    // Null and foreign objects fail the search, so they are not dereferenced here.
    if (IndexOf(object) >= 0 && !object->IsOwned())
        object->SetWidget(nullptr);
    TOwnerList::Remove(object);
}

TObject *TDisplayObjectList::FindAt(const QPoint &point) const
{
    const auto found = std::find_if(rbegin(), rend(), [&](TObject *o) { return o->HitTest(point); });
    return found == rend() ? nullptr : *found;
}

TObject *TDisplayObjectList::FindOfType(TCode type, int n) const
{
    // n counts down at matches alone, since && skips it for other types: with n = 1 the first
    // match makes it 0 and the second is returned.
    for (auto item = rbegin(); item != rend(); ++item)
        if ((*item)->GetType() == type && n-- == 0)
            return *item;
    return nullptr;
}

bool TDisplayObjectList::ContainsType(TCode type) const
{
    return FindOfType(type, 0) != nullptr;
}

TObject *TDisplayObjectList::FindSelected(TCode type) const
{
    const auto found = std::find_if(rbegin(), rend(), [type](TObject *object) {
        return object->IsSelected() && (!type || object->GetType() == type);
    });
    return found == rend() ? nullptr : *found;
}

int TDisplayObjectList::CountSelected() const
{
    return int(std::count_if(begin(), end(), [](TObject *o) { return o->IsSelected(); }));
}
