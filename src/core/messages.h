#pragma once

#include "core/codes.h"

#include <vector>

class TCommander;
class TListener;

/// What a sender tells its listeners. It lives on the sender's stack; the code
/// says what the data point at:
///
///   'draw'  image views: three floats (offset x, offset y, zoom)
///   'chsl'  image windows and views: the sender, whose selection changed
///   'Lfft'  the same: a new TImage, which the sender lets go afterwards; none ends the link
///   'Lown'  windows of linked transforms: nothing; no mask is left
///   'cMsk'  masks and line traces: nothing
///   'cMrk'  line traces: nothing
///   'chIM'  images and their views: the image, which is shown with other values
///   'clos'  image windows: the window that closes
///   'sRow'  tables and peak lists: int, counted from 1; −1 none, 0 no current row
///   'slPk'  peak lists: int, index from 0; −1 none
///   'dlPk'  peak lists: int, index from 0
///   'EPks'  peak lists: nothing
struct TMessage {
    TCommander *sender = nullptr;
    TCode code = 0;
    void *data = nullptr;
};

/// Base of every class that sends messages. Listeners hear them newest first.
/// Either side may die first, also while a message is delivered. A copy has no
/// listeners.
class TCommander {
public:
    TCommander() = default;
    TCommander(const TCommander &) {}
    TCommander &operator=(const TCommander &) { return *this; }
    ~TCommander();

    void AddListener(TListener *listener); ///< once, however often it is added
    void RemoveListener(TListener *listener);

    void Broadcast(TCode code, void *data = nullptr);
    /// Asked before a message is built.
    bool HasListenerFor(TCode code) const { return FindListenerFor(code) != nullptr; }
    TListener *FindListenerFor(TCode code) const; ///< the newest that wants it

private:
    std::vector<TListener *> mListeners; // the newest last
    bool *mGone = nullptr;               // set while a message is delivered
};

/// Base of every class that receives messages. A copy is registered nowhere.
class TListener {
public:
    explicit TListener(TCommander *commander = nullptr);
    TListener(const TListener &) {}
    TListener &operator=(const TListener &) { return *this; }
    virtual ~TListener();

    virtual void RespondToMessage(TMessage *message);
    virtual bool ListensTo(TCode code) const;

    void ListenTo(TCode code);
    void StopListeningTo(TCode code);
    void UnregisterAll();

private:
    friend class TCommander;
    std::vector<TCommander *> mCommanders;
    std::vector<TCode> mCodes;
};

/// Registers a listener and names the code that it wants.
void LinkListeners(TCommander *commander, TListener *listener, TCode code);
