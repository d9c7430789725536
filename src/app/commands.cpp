/*
 * Carries out commands that callers outside the program name by a code. handleCommand offers the
 * code to the front window first and, if that declines, looks it up in the command tables.
 * CommandCodes joins the codes of both sources and sorts them.
 */
#include "app/commands.h"

#include "app/application.h"
#include "core/programstate.h"
#include "frame/commands.h"
#include "frame/window.h"

#include <algorithm>

namespace {

/// These every window knows (TWindow::handleCommand).
constexpr TCode kWindowCommands[] = {
    Code("clos"), Code("clea"), Code("copy"), Code("cut "), Code("past"), Code("PAST"), Code("dupl"),
    Code("prnt"), Code("sall"), Code("save"), Code("svas"), Code("undo"), Code("redo"),
};

/// These work on what the user edits at the moment, which may be in a dialog.
constexpr TCode kActiveWindowOnly[] = {Code("copy"), Code("cut "), Code("past"), Code("undo"), Code("redo")};

} // namespace

std::vector<TCode> CommandCodes()
{
    std::vector<TCode> codes = CodesOfCommands();
    codes.insert(codes.end(), std::begin(kWindowCommands), std::end(kWindowCommands));
    std::sort(codes.begin(), codes.end());
    return codes;
}

void TTavroApplication::handleCommand(int code)
{
    TWindow *const front = FrontWindow;
    QWidget *const active = activeWindow();
    // The active window may be a dialog in front of the document. Close then applies to the
    // dialog, while Copy, Undo and their like are dropped, so that they don't reach the document
    // behind it.
    if (active != front) {
        if (TCode(code) == Code("clos") && active) {
            active->close();
            return;
        }
        if (std::count(std::begin(kActiveWindowOnly), std::end(kActiveWindowOnly), TCode(code)) > 0)
            return;
    }
    if (front && front->handleCommand(code))
        return;
    if (const TCommand *const command = FindCommand(TCode(code)))
        RunCommand(*command, front ? front->CommandView() : nullptr);
}
