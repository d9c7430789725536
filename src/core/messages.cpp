/*
 * Links commanders and listeners by pointers held on both sides. Adding and removing change both
 * lists, and each destructor takes its object out of the lists of its partners, so that no pointer
 * outlives its target. Broadcast reaches every registered listener whatever its codes; those
 * matter to FindListenerFor.
 */
#include "core/messages.h"

#include <QScopeGuard>

#include <algorithm>
#include <memory>
#include <utility>

TCommander::~TCommander()
{
    if (mGone)
        *mGone = true;
    for (TListener *listener : mListeners)
        std::erase(listener->mCommanders, this);
}

void TCommander::AddListener(TListener *listener)
{
    if (!listener || std::find(mListeners.begin(), mListeners.end(), listener) != mListeners.end())
        return;
    mListeners.push_back(listener);
    listener->mCommanders.push_back(this);
}

void TCommander::RemoveListener(TListener *listener)
{
    if (std::erase(mListeners, listener))
        std::erase(listener->mCommanders, this);
}

void TCommander::Broadcast(TCode code, void *data)
{
    // A listener may unregister or die, and the commander may die too, while
    // the others still wait for their turn.
    const std::vector<TListener *> listeners = mListeners;
    const auto gone = std::make_unique<bool>(false); // of a local one gcc 14 warns
    // Each nested broadcast of a commander has its own flag, and mGone names the innermost. The
    // destructor sets that one, and the guard passes it outwards level by level, so that none
    // touches members of a dead commander.
    bool *const outer = std::exchange(mGone, gone.get());
    const auto restore = qScopeGuard([&] { // also when a listener throws
        if (!*gone)
            mGone = outer;
        else if (outer)
            *outer = true;
    });
    TMessage message{this, code, data};
    // The flag is tested before mListeners is read, because the list dies with the commander. The
    // lookup skips listeners removed since the copy was made; one added meanwhile waits for the
    // next broadcast.
    for (auto next = listeners.rbegin(); next != listeners.rend() && !*gone; ++next) {
        if (std::find(mListeners.begin(), mListeners.end(), *next) != mListeners.end())
            (*next)->RespondToMessage(&message);
    }
}

TListener *TCommander::FindListenerFor(TCode code) const
{
    const auto found = std::find_if(mListeners.rbegin(), mListeners.rend(),
                                    [code](TListener *l) { return l->ListensTo(code); });
    return found == mListeners.rend() ? nullptr : *found;
}

TListener::TListener(TCommander *commander)
{
    if (commander)
        commander->AddListener(this);
}

TListener::~TListener()
{
    UnregisterAll();
}

void TListener::RespondToMessage(TMessage *) {}

bool TListener::ListensTo(TCode code) const
{
    return std::find(mCodes.begin(), mCodes.end(), code) != mCodes.end();
}

void TListener::ListenTo(TCode code)
{
    if (!ListensTo(code))
        mCodes.push_back(code);
}

void TListener::StopListeningTo(TCode code)
{
    std::erase(mCodes, code);
}

void TListener::UnregisterAll()
{
    // RemoveListener shortens mCommanders, which ends the loop. This relies on both lists naming
    // each other.
    while (!mCommanders.empty())
        mCommanders.back()->RemoveListener(this);
}

void LinkListeners(TCommander *commander, TListener *listener, TCode code)
{
    commander->AddListener(listener);
    listener->ListenTo(code);
}
