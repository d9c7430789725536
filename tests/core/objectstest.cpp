/*
 * Checks who owns and who outlives whom among objects, lists, reference-counted documents,
 * commanders and their listeners. Small helper classes count their living instances or write a
 * letter into a shared string, so a test can tell exactly what was deleted and who heard what.
 * Most steps build on the state left by the step before, and the counts are meaningful just in
 * that order.
 */
#include "core/document.h"
#include "core/listarray.h"
#include "core/lists.h"
#include "core/messages.h"
#include "core/object.h"
#include "support/test.h"

#include <memory>
#include <vector>

namespace {

/// Counts the objects alive.
class TCounted : public TObject {
public:
    TCounted(int left, int right) { SetBounds(left, 0, right, 10); ++alive; }
    ~TCounted() override { --alive; }
    static inline int alive = 0;
};

class TNamedDocument : public TObject, public TDocument {
public:
    TNamedDocument() { ++alive; }
    ~TNamedDocument() override { --alive; }
    // Gives up one reference instead of deleting the object, so other holders keep it.
    void LetGo() override { Release(); }
    static inline int alive = 0;
};

/// Writes its name into a shared list when it hears something.
class TWitness : public TListener {
public:
    TWitness(char name, QString &heard) : name(name), heard(heard) {}
    // Notes name and sender first, since the action may destroy the commander or other listeners;
    // the message isn't touched afterwards.
    void RespondToMessage(TMessage *message) override
    {
        heard += name;
        sender = message->sender;
        if (action)
            action();
    }
    char name;
    // The string belongs to the test and has to outlive the witness.
    QString &heard;
    TCommander *sender = nullptr;
    std::function<void()> action;
};

} // namespace

class TObjectsTest : public QObject {
    Q_OBJECT

private slots:
    // Qt Test runs this before each test, so objects left over from one can't shift the counts of
    // the next.
    void init() { TCounted::alive = TNamedDocument::alive = 0; }

    void sizeKeepsTheCentre()
    {
        TObject object;
        object.SetBounds(0, 0, 19, 19);
        object.SetSize(10, 6);
        // The size is right minus left and bottom minus top. The centre of 0 … 19 is 9.5 and
        // becomes 10, hence 5 … 15 and 7 … 13.
        QCOMPARE(object.bounds, QRect(QPoint(5, 7), QPoint(15, 13)));
        // Takes the top first and then the left, unlike SetBounds().
        object.MoveTo(5, 20);
        QCOMPARE(object.bounds.topLeft(), QPoint(20, 5));
    }

    void listsOwnTheirItems()
    {
        auto list = std::make_unique<TDisplayObjectList>();
        auto *a = new TCounted(0, 10), *b = new TCounted(5, 15), *c = new TCounted(50, 60);
        for (TObject *object : {a, b, c})
            list->Append(object);
        QCOMPARE(list->ItemAt(0), a);
        QCOMPARE(list->NewestItem(), c);
        QCOMPARE(list->ItemAt(3), nullptr);
        QCOMPARE(list->FindAt({7, 5}), b); // the newer lies on top
        // Counts from 0 at the newest: c, b, a. ItemAt() counts from the oldest.
        QCOMPARE(list->FindOfType(Code("tobj"), 2), a);

        delete b; // leaves the list by itself
        QCOMPARE(list->Count(), 2);
        // Without ownership, removal just unlinks the object: a and c are still alive.
        c->ownedByList = false;
        list->Remove(c);
        QCOMPARE(TCounted::alive, 2);
        QCOMPARE(c->ownerList, nullptr);

        // Whoever keeps pointers to items hears of each that leaves.
        list->Append(c);
        QList<TObject *> left;
        list->itemLeft = [&left](TObject *object) { left.append(object); };
        list->DeleteAll();
        // The newest leaves first. Both are reported, though a alone is deleted.
        QCOMPARE(left, (QList<TObject *>{c, a}));
        QCOMPARE(TCounted::alive, 1);
        list->Append(c);
        // A dying list also clears the link in an object that it doesn't own, which the test then
        // has to delete itself.
        list.reset();
        QCOMPARE(c->ownerList, nullptr);
        delete c;
    }

    void listsReleaseDocuments()
    {
        auto *document = new TNamedDocument;
        const TRef<TNamedDocument> other(document);
        TObjectList list;
        // The list takes over the maker's reference and adds none: with the other holder the count
        // is 2, and removal brings it to 1.
        list.Append(document);
        list.Remove(document);
        QCOMPARE(TNamedDocument::alive, 1);
        QCOMPARE(document->ReferenceCount(), 1);
    }

    void partsKeepTheirHolderAlive()
    {
        auto *holder = new TNamedDocument, *part = new TNamedDocument;
        // The part now holds a reference to its holder, whose count goes from 1 to 2 and back to 1
        // with the release below.
        part->JoinHolder(holder);
        part->Retain();
        holder->Release(); // its maker's reference; the part still counts
        QCOMPARE(TNamedDocument::alive, 2);

        // Has to come before LeaveHolder(), which gives up the part's reference and would
        // otherwise end the holder.
        TRef<TNamedDocument> kept(holder);
        part->LeaveHolder();
        part->Release(); // what the holder had
        QCOMPARE(holder->ReferenceCount(), 1);
        QCOMPARE(part->ReferenceCount(), 1);
        part->Release();
        QCOMPARE(TNamedDocument::alive, 1);
    }

    void messagesReachTheNewestFirst()
    {
        QString heard;
        TCommander commander;
        TWitness a('a', heard), b('b', heard);
        commander.AddListener(&a);
        commander.AddListener(&b);
        // Adding a listener twice changes neither its place nor how often it hears.
        commander.AddListener(&a);
        commander.Broadcast(Code("yes "));
        QCOMPARE(heard, "ba");
        QCOMPARE(a.sender, &commander);

        // Both witnesses heard the broadcast without asking for it; this question looks just at
        // codes announced through ListenTo().
        QVERIFY(!commander.HasListenerFor(Code("yes ")));
        a.ListenTo(Code("yes "));
        QCOMPARE(commander.FindListenerFor(Code("yes ")), &a);
    }

    void bothSidesMayDieWhileAMessageIsDelivered()
    {
        QString heard;
        auto commander = std::make_unique<TCommander>();
        auto a = std::make_unique<TWitness>('a', heard), c = std::make_unique<TWitness>('c', heard);
        TWitness b('b', heard);
        for (TListener *listener : std::initializer_list<TListener *>{a.get(), &b, c.get()})
            commander->AddListener(listener);
        // The newest, c, hears first and deletes a, whose turn is still to come: the delivery has
        // to pass over it.
        c->action = [&] { a.reset(); };
        commander->Broadcast(Code("draw"));
        QCOMPARE(heard, "cb");

        // The commander dies in the middle of its own broadcast, which may not touch it
        // afterwards.
        b.action = [&] { commander.reset(); };
        commander->Broadcast(Code("draw"));
        QCOMPARE(heard, "cbcb");
    }

    void listArraysFollowATable()
    {
        struct TItem {
            int value;
            bool selected = false;
        };
        TListArray<TItem> list;
        for (int i = 0; i < 4; ++i)
            list.Append(new TItem{i});
        const auto tell = [&list](TCode code, int value) {
            TMessage message{nullptr, code, &value};
            list.RespondToMessage(&message);
        };
        // Rows count from 1, so row 3 is item 2, while "slct" below takes the index from 0.
        tell(Code("sRow"), 3);
        QVERIFY(list.ItemAt(2)->selected);
        list.RemoveAt(0);
        // The selection follows its item, which has moved from index 2 to 1.
        QCOMPARE(list.selectedIndex, 1);
        tell(Code("slct"), 1); // the same again deselects
        QVERIFY(!list.ItemAt(1)->selected);
        QCOMPARE(list.selectedIndex, -1);
        tell(Code("slct"), 1);
        tell(Code("slct"), -1);
        tell(Code("slct"), 1); // not the same again: nothing was selected
        QVERIFY(list.ItemAt(1)->selected);
        // Three items are left, so this row names none.
        tell(Code("sRow"), 9);
        tell(Code("dlte"), 0);
        QCOMPARE(list.Count(), 2);
        QVERIFY(!list.ItemAt(0)->selected);
        list.InsertAfter(0, new TItem{7});
        QCOMPARE(list.ItemAt(1)->value, 7);
    }
};

TAVRO_TEST(TObjectsTest)
#include "objectstest.moc"
