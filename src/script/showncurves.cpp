/*
 * Brackets a script run: TRun's constructor picks the front graph for the script, its destructor
 * can put it back and watches the graphs that the run has added, and eventFilter drops one once
 * the user picks it.
 */
#include "script/showncurves.h"

#include "core/programstate.h"
#include "frame/window.h"

#include <QEvent>
#include <QWindow>

TShownCurves::TRun::TRun(TShownCurves &curves)
    : mCurves(curves), mGraph(FrontGraphWindow), mWindow(FrontWindow), mOpen(WindowList)
{
    // Carries over from run to run: if G1 was measured and the run opened G2, the next one gets G1
    // again.
    if (FrontGraphWindow && curves.mGraphs.contains(FrontGraphWindow))
        FrontGraphWindow = curves.mMeasured;
    curves.mMeasured = FrontGraphWindow;
}

TShownCurves::TRun::~TRun()
{
    if (FrontWindow == mWindow) // nothing has come to the front
        FrontGraphWindow = mGraph;
    for (TWindow *const window : std::as_const(WindowList)) {
        if (window->Kind() != Code("igrf") || mOpen.contains(window) || !window->windowHandle())
            continue;
        mCurves.mGraphs.append(window);
        window->windowHandle()->installEventFilter(&mCurves); // which every click passes
    }
    mCurves.mGraphs.removeAll(nullptr);
    // A new graph can take the focus by itself, which is no choice before ScriptActivated; a mouse
    // press counts at any time.
    mCurves.mIsChoice = false;
}

bool TShownCurves::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress || (event->type() == QEvent::FocusIn && mIsChoice)) {
        const auto isChosen = [watched](TWindow *graph) { return graph && graph->windowHandle() == watched; };
        mGraphs.erase(std::remove_if(mGraphs.begin(), mGraphs.end(), isChosen), mGraphs.end());
        watched->removeEventFilter(this);
    }
    return false;
}
