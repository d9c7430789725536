/*
 * Plays the user's part in tests: each question is noted down and answered from a list that the
 * test has filled before. Answers leave their list from the front, so they must be in the order of
 * the questions. Number() and Integer() share one list, and so do the dialogs for files and
 * folders. Recorded() leads to the host built last, until a host is destroyed.
 */
#include "support/recordinghost.h"

#include "core/filenames.h"

namespace {
TRecordingHost *Current = nullptr;
}

TRecordingHost::TRecordingHost()
{
    Current = this;
}

TRecordingHost::~TRecordingHost()
{
    Current = nullptr;
}

TRecordingHost &Recorded()
{
    // A host must be alive here: Current is null before the first and after a destruction.
    return *Current;
}

void TRecordingHost::Clear()
{
    messages.clear();
    questions.clear();
    log.clear();
    readOut.clear();
    description.clear();
    changedImage = nullptr;
    answers.clear();
    saveAnswers.clear();
    numbers.clear();
    paths.clear();
    format.clear();
    alt = shift = false;
}

bool TRecordingHost::Question(const QString &text, const QString &, const QString &, TDefaultButton)
{
    questions << text;
    // With answers {false} the first question gives false, the next one true.
    return answers.isEmpty() || answers.takeFirst();
}

TSaveAnswer TRecordingHost::SaveQuestion(const QString &text, QWidget *)
{
    questions << text;
    return saveAnswers.isEmpty() ? TSaveAnswer::kDiscard : saveAnswers.takeFirst();
}

bool TRecordingHost::Number(const QString &, const QString &prompt, double &value, QWidget *)
{
    questions << prompt;
    if (!numbers.isEmpty())
        value = numbers.takeFirst();
    return true;
}

bool TRecordingHost::Integer(const QString &prompt, int &value, QWidget *)
{
    questions << prompt;
    if (!numbers.isEmpty())
        value = int(numbers.takeFirst());
    return true;
}

bool TRecordingHost::OpenPath(QString &path)
{
    // An empty path is used up too; the caller's path then stays as it was.
    const QString chosen = paths.isEmpty() ? QString() : paths.takeFirst();
    if (chosen.isEmpty())
        return false;
    path = chosen;
    return true;
}

QString TRecordingHost::OpenFile(const QString &, const QString &, const QString &)
{
    return paths.isEmpty() ? QString() : paths.takeFirst();
}

QString TRecordingHost::OpenFolder(const QString &, const QString &)
{
    return paths.isEmpty() ? QString() : paths.takeFirst();
}

bool TRecordingHost::SavePath(const QString &, const TSaveDialogSetup &setup, QString &path)
{
    proposed = setup.path;
    return OpenPath(path);
}

bool TRecordingHost::SaveImagePath(const QString &, const std::vector<TFileFormat> &formats, QString &path,
                                   int &chosen)
{
    // Without a matching name, chosen keeps the caller's proposal.
    for (size_t i = 0; i < formats.size(); ++i) {
        if (formats[i].name == format)
            chosen = int(i);
    }
    // Comes before OpenPath(), which overwrites path with the answer.
    proposed = path;
    return OpenPath(path);
}

void TRecordingHost::ImageGone(TImage *image)
{
    if (image == changedImage)
        changedImage = nullptr;
}
