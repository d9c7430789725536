/*
 * Lets scripts put questions to the user, show progress and keep numbers between runs. The dialogs
 * block until they are answered and leave the answer in ScriptResult; those that ask for a number
 * or for images also write into variables of the script, and only when the user accepts. The
 * progress window lives in the shared ScriptProgress from the first call that opens it until it is
 * freed. Persistent numbers go through the default QSettings store, where reading and writing must
 * use the same key.
 */
#include "core/host.h"
#include "frame/imagechoice.h"
#include "frame/recordform.h"
#include "script/builtins/builtin.h"

#include <QLabel>
#include <QSettings>

// Questions to the user, the progress bar, and numbers that outlive the run.

namespace {

void OkDialog(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to OkDialog");
    Tell(arguments.Text(0));
}

void OkCancelDialog(TScriptArguments &arguments)
{
    arguments.Expect(1, "Wrong number of arguments to OkCancelDialog");
    ScriptResult = AskOkCancel(arguments.Text(0));
}

void ContinueCancelDialog(TScriptArguments &arguments)
{
    // Another count than one shows no dialog and leaves ScriptResult as it was; unlike
    // OkCancelDialog, this function does not raise an error for it.
    if (arguments.Count() == 1)
        ScriptResult = AskTwoButtonQuestion(arguments.Text(0), "Continue", "Cancel");
}

void TwoButtonDialog(TScriptArguments &arguments)
{
    if (arguments.Count() == 3)
        ScriptResult = AskTwoButtonQuestion(arguments.Text(0), arguments.Text(1), arguments.Text(2));
}

void ErrorDialog(TScriptArguments &arguments)
{
    // The code is cut to 16 bits with a sign, so 65535 is shown as -1 and 70000 as 4464.
    if (arguments.Count() == 1)
        Tell(QString("Error: %1").arg(qint16(arguments.Int(0))));
}

/// Without a default it starts from the value of the variable.
void AskForNumber(TScriptArguments &arguments)
{
    arguments.Expect(2, 3, "Wrong number of arguments to GetNumber");
    // The result variable is the last argument. With two arguments it is also the one that
    // supplies the preset, which is why the preset is copied before anything is assigned.
    TScriptVariable &result = arguments.Output(arguments.Count() - 1);
    const TScriptVariable preset = arguments[1];
    double value = VariableToDouble(preset);
    const bool isAccepted = GetNumber(arguments.Text(0), value);
    // An unchanged number gives back the preset itself, with its own type. A new one is typed by
    // its value: 2 becomes kWhole, 2.5 becomes kDouble. After a cancel the variable keeps what it
    // had.
    if (isAccepted && value == VariableToDouble(preset))
        result = preset;
    else if (isAccepted)
        result = {value, value == std::trunc(value) ? TScriptVariable::kWhole : TScriptVariable::kDouble};
    ScriptResult = isAccepted;
}

/// Starts from the images of two variables, as far as windows show them, else from others, and
/// gives the variables the chosen ones themselves.
void ChooseTwoImages(TScriptArguments &arguments, int variable, const QString &title, const QString &prompt)
{
    TScriptVariable *const outputs[] = {&arguments.Output(variable), &arguments.Output(variable + 1)};
    TRef<TImage> images[2];
    TRecordForm form("TChooseTwoImagesDialog", title);
    auto *const heading = new QLabel(prompt);
    heading->setObjectName("prompt");
    form.Row(heading);
    // Both variables are looked at before any gap is filled, because the loop below picks a
    // substitute for the first image with regard to the second.
    for (int i = 0; i < 2; ++i) {
        if (arguments.View(variable + i))
            images[i] = TRef<TImage>(outputs[i]->Image());
    }
    for (int i = 0; i < 2; ++i) {
        // If just the second variable has a shown image, the first is chosen beside it, and the
        // other way round. If neither has one, the first substitute serves as the neighbor for the
        // second.
        if (!images[i])
            images[i] = ImageBeside(images[1 - i].Get());
        ImageChoice(form, i == 0 ? "firstImage" : "secondImage", QString("Image %1").arg(i + 1), images[i],
                    {Code("imag")});
    }
    // The images are read after the form has run, when they hold the choice. Both must be there,
    // or neither variable changes and the script gets 0.
    const bool isAccepted = form.Run() && images[0] && images[1];
    for (int i = 0; i < 2 && isAccepted; ++i)
        *outputs[i] = images[i];
    ScriptResult = isAccepted;
}

void GetTwoImages(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to GetTwoImages");
    ChooseTwoImages(arguments, 0, "Choose Two Images", {});
}

void GetTwoImagesWithPrompt(TScriptArguments &arguments)
{
    arguments.Expect(4, "Wrong number of arguments to GetTwoImagesWithPrompt");
    // Scripts pass the prompt first and the title second, while ChooseTwoImages takes the title
    // first; the images begin at index 2.
    ChooseTwoImages(arguments, 2, arguments.Text(1), arguments.Text(0));
}

/// Further calls change the texts of the one progress window.
void OpenAndSetProgressWindow(TScriptArguments &arguments)
{
    arguments.Expect(3, "Wrong number of arguments to OpenAndSetProgressWindow(string,string,string)");
    const QStringList lines{arguments.Text(0), arguments.Text(1), arguments.Text(2)};
    // The first text becomes the title only when the window is created. Later calls reuse the
    // reporter, so a new first text then shows up just in the message.
    if (!ScriptProgress)
        ScriptProgress = NewProgressReporter(lines.first());
    // Trimming drops the empty lines at the end: "Aligning" with two empty texts gives one line.
    // An empty line between two others stays.
    ScriptProgress->Report(-1, lines.join('\n').trimmed());
}

void GetPersistentNumberNote(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to GetPersistentNumberNote(string,number)");
    // A key that was never stored gives 0, as does a stored value that cannot be read as a number,
    // so a script cannot tell these from a stored 0.
    arguments.Output(1) = QSettings().value(arguments.Text(0), 0).toFloat();
}

void SetPersistentNumberNote(TScriptArguments &arguments)
{
    arguments.Expect(2, "Wrong number of arguments to SetPersistentNumberNote(string,number)");
    QSettings store;
    store.setValue(arguments.Text(0), arguments.Number(1));
    // QSettings holds changes back and writes them later, so without sync the status would not yet
    // show a failed write.
    store.sync();
    if (store.status() != QSettings::NoError)
        throw TScriptException{"The number could not be stored in the file " + store.fileName()};
}

// These names are part of the script language: renaming a key breaks scripts that call it, while
// the C++ functions behind them can be renamed freely.
const TScriptBuiltin kBuiltins[] = {
    {"okdialog", 1, OkDialog, "void OkDialog(string text)\n\tShows a text"},
    {"okcanceldialog", 1, OkCancelDialog, "number OkCancelDialog(string text)\n\tAsks to go on: 1 for OK"},
    {"continuecanceldialog", 1, ContinueCancelDialog,
     "number ContinueCancelDialog(string prompt)\n\tAsks to go on: 1 for Continue"},
    {"twobuttondialog", 3, TwoButtonDialog,
     "number TwoButtonDialog(string prompt, string first, string second)\n"
     "\tAsks with two buttons: 1 for the first"},
    {"errordialog", 1, ErrorDialog, "void ErrorDialog(number code)\n\tShows an error code"},
    {"getnumber", 3, AskForNumber,
     "number GetNumber(string prompt, [number default,] number result)\n"
     "\tAsks for a number: 0 when cancelled"},
    {"gettwoimages", 2, GetTwoImages,
     "number GetTwoImages(image first, image second)\n"
     "\tAsks for two of the open images: 0 when cancelled"},
    {"gettwoimageswithprompt", 4, GetTwoImagesWithPrompt,
     "number GetTwoImagesWithPrompt(string prompt, string title, image first, image second)\n"
     "\tAsks for two of the open images: 0 when cancelled"},
    {"openandsetprogresswindow", 3, OpenAndSetProgressWindow,
     "void OpenAndSetProgressWindow(string title, string line1, string line2)\n\tOpens a progress bar"},
    {"closeprogresswindow", 0, [](TScriptArguments &) { FreeProgressWindow(); },
     "void CloseProgressWindow()\n\tCloses the progress bar"},
    {"getpersistentnumbernote", 2, GetPersistentNumberNote,
     "void GetPersistentNumberNote(string key, number value)\n\tReads a number that was kept under a key"},
    {"setpersistentnumbernote", 2, SetPersistentNumberNote,
     "void SetPersistentNumberNote(string key, number value)\n"
     "\tKeeps a number under a key, also for later runs"},
};

} // namespace

std::span<const TScriptBuiltin> DialogBuiltins()
{
    return kBuiltins;
}
