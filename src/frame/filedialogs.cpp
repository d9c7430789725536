/*
 * Asks the user for files and folders through Qt's file dialog. The two functions for saving set
 * up their own dialog, while those for opening share ChosenPath. Cancelling gives false or an
 * empty string, and the caller's variables then stay as they were.
 */
#include "core/filenames.h"
#include "frame/windowhost.h"

#include <QFileDialog>
#include <QFileInfo>
#include <QGuiApplication>

#include <algorithm>

namespace {

/// Something that exists; empty when cancelled.
QString ChosenPath(const QString &title, const QString &folder, const QString &filter, QFileDialog::FileMode mode)
{
    QFileDialog dialog(nullptr, title, folder.isEmpty() ? StartFolder() : folder, filter);
    dialog.setFileMode(mode);
    dialog.setOption(QFileDialog::ShowDirsOnly, mode == QFileDialog::Directory);
    if (!RunDialog(dialog))
        return {};
    // The dialog leaves the screen before a large file is read.
    const TEventScope events;
    QGuiApplication::sync();
    // An empty list gives an empty string, which callers take for a cancelled dialog.
    return dialog.selectedFiles().value(0);
}

} // namespace

bool TWindowHost::SavePath(const QString &title, const TSaveDialogSetup &setup, QString &path)
{
    // The path is split: its folder is where the dialog opens, and its file name is filled in.
    const QFileInfo start(setup.path);
    QFileDialog dialog(nullptr, title, start.path(), setup.filter);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    // The dialog adds the suffix itself, so that it can ask before it replaces a file.
    dialog.setDefaultSuffix(setup.suffix);
    // With isBaseName the dialog doesn't ask before it accepts the name of an existing file.
    dialog.setOption(QFileDialog::DontConfirmOverwrite, setup.isBaseName);
    dialog.selectFile(start.fileName());
    if (!RunDialog(dialog) || dialog.selectedFiles().value(0).isEmpty())
        return false;
    path = dialog.selectedFiles().first();
    return true;
}

// Both references go in and out: they bring the suggested path and the index of the suggested
// format, and take the user's choice. On entry the index must be valid for the list, which
// therefore can't be empty.
bool TWindowHost::SaveImagePath(const QString &title, const std::vector<TFileFormat> &formats, QString &path,
                                int &format)
{
    // A bare name such as "a.tif" is placed in StartFolder; a path with a slash keeps its own
    // folder.
    const QFileInfo start(path.contains('/') ? path : StartFolder() + '/' + path);
    QFileDialog dialog(nullptr, title, start.path());
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setViewMode(QFileDialog::Detail);
    dialog.setLabelText(QFileDialog::FileType, "Image Format");
    dialog.setOption(QFileDialog::HideNameFilterDetails);

    QStringList filters;
    // A format named "TIFF" with the suffix "tif" is offered as "TIFF (*.tif)".
    for (const TFileFormat &offered : formats)
        filters << QString("%1 (*.%2)").arg(offered.name, offered.suffix);
    dialog.setNameFilters(filters);
    const auto chosen = [&] {
        // Given as it is shown, which may be without its pattern.
        const QString filter = dialog.selectedNameFilter();
        // Compares only the beginning, and the first match wins. No format may therefore have a
        // name that begins with the name of an earlier one: "TIFF stack" after "TIFF" would be
        // taken for "TIFF".
        const auto found = std::find_if(formats.begin(), formats.end(), [&](const TFileFormat &offered) {
            return filter.startsWith(offered.name);
        });
        // When no name fits, the format that the caller passed in stands.
        return found == formats.end() ? format : int(found - formats.begin());
    };
    dialog.selectNameFilter(filters.value(format));
    // Set once by hand for the format at the start, as the connection below acts only when the
    // user picks another filter.
    dialog.setDefaultSuffix(formats[size_t(chosen())].suffix);
    dialog.selectFile(start.fileName());
    // The dialog gives the name the suffix of another format itself.
    QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog,
                     [&] { dialog.setDefaultSuffix(formats[size_t(chosen())].suffix); });
    if (!RunDialog(dialog) || dialog.selectedFiles().value(0).isEmpty())
        return false;
    path = dialog.selectedFiles().first();
    // Read after the dialog has closed, so that it is the filter chosen last.
    format = chosen();
    return true;
}

bool TWindowHost::OpenPath(QString &path)
{
    // Only the folder of the old path is used; its file name isn't suggested.
    const QString folder = path.contains('/') ? QFileInfo(path).path() : StartFolder();
    const QString chosen = OpenFile("Open File", folder, "Text Files (*)");
    if (chosen.isEmpty())
        return false;
    path = chosen;
    return true;
}

QString TWindowHost::OpenFile(const QString &title, const QString &folder, const QString &filter)
{
    return ChosenPath(title, folder, filter, QFileDialog::ExistingFile);
}

QString TWindowHost::OpenFolder(const QString &title, const QString &folder)
{
    return ChosenPath(title, folder, {}, QFileDialog::Directory);
}
