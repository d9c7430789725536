/*
 * Lets arrow keys step through the sections of a volume or the images of a stack, and opens
 * context menus for both. While a line trace is selected, TImage::KeyPress gets a key first, and
 * what it leaves goes on to the stepping. The menus are tables of rows that one template, RunMenu,
 * turns into actions: a row calls a function on the image or runs a command of its window by name.
 * Rows use the volume and the widget without checks, because ContextMenu and RunMenu have made
 * them before.
 */
#include "core/host.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/peak.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "fileformats/imagesave.h"
#include "frame/commands.h"
#include "frame/complexparts.h"
#include "frame/window.h"
#include "peaks/peakhistograms.h"
#include "peaks/table.h"

#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QMenu>

#include <algorithm>

// Keys and context menus of the images that show one section of a volume or one
// image of a stack: they work on the whole document.

namespace {

// --- keys

/// The step of an arrow key, 0 for other keys.
int StepOf(const QKeyEvent *event)
{
    switch (event->key()) {
    case Qt::Key_Left:
    case Qt::Key_Down:
        return -1;
    case Qt::Key_Right:
    case Qt::Key_Up:
        return 1;
    default:
        return 0;
    }
}

bool TraceTakesKeys(const TImage &image)
{
    return image.lineTrace && image.lineTrace->IsSelected();
}

// --- menus

/// A row of one of the two menus. Without a text it is a line; one that has neither
/// an operation nor a command of the window is shown disabled.
template<typename TMember>
struct TMenuRow {
    const char *text = nullptr;
    // Comes before command if a row has both.
    void (*run)(TMember &image) = nullptr;
    const char *command = nullptr;
    // Without it the row is shown in every case.
    bool (*isShown)(const TMember &image) = nullptr;
    // Makes the row checkable; asked once, while the menu is built.
    bool (*isChecked)(const TMember &image) = nullptr;
};

// False, with the event left unaccepted, when the image is in no TWindow; otherwise true, also
// when nothing is chosen.
template<typename TMember, size_t kCount>
bool RunMenu(TMember &image, QContextMenuEvent *event, const TMenuRow<TMember> (&rows)[kCount])
{
    auto *const window = dynamic_cast<TWindow *>(image.widget);
    if (!window)
        return false;
    event->accept();
    // An operation may make the window let go of the image, which Update below still needs.
    const TRef<TImage> keep(&image);

    QMenu menu;
    if (image.isComplex) {
        AddPartsMenu(menu.addMenu("Complex Display Mode"), &image);
        menu.addSeparator();
    }
    for (const TMenuRow<TMember> &row : rows) {
        // Comes before the test for a line, so that a separator can disappear together with its
        // group.
        if (row.isShown && !row.isShown(image))
            continue;
        if (!row.text) {
            menu.addSeparator();
            continue;
        }
        QAction *const action = menu.addAction(row.text);
        action->setCheckable(row.isChecked);
        action->setChecked(row.isChecked && row.isChecked(image));
        action->setEnabled(row.run || (row.command && window->HasCommand(row.command)));
        // The reference row leads to an element of a constant table, not to the loop variable, and
        // keep holds the image until this function ends, so both outlive the local menu.
        QObject::connect(action, &QAction::triggered, window, [&image, &row, window] {
            if (row.run)
                RunForUser([&] { row.run(image); });
            else
                window->RunCommand(row.command);
        });
    }
    RunMenu(menu, event->globalPos());
    // Rows such as Show Peaks just flip a flag, so the display is brought up to date here for all
    // of them.
    image.Update();
    return true;
}

// --- volumes

/// Asks for a file that is named after the volume.
void Save(TSectionImage &image)
{
    TImage3D &volume = *image.volume;
    QString path;
    if (GetSaveFileName("Save File as MRC File...", ProposedFile(image, volume.title, "mrc"), path, Code("MRC ")))
        volume.SaveAsMRC(path);
}

bool HasPeaks(const TSectionImage &image)
{
    // Also guards the rows that dereference peakList: where this is false they do not appear.
    return image.volume->peakList != nullptr;
}

void ExtractStack(TSectionImage &image)
{
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack(*image.volume));
    // Set before Show, since TStackImage::Show takes the mode over from its stack.
    stack->displayRangeMode = 1;
    stack->SetName("ImageStack From " + image.volume->title);
    stack->Show();
}

// A bare {} is a line that is there in every case; a line with HasPeaks goes away together with
// the peak rows.
const TMenuRow<TSectionImage> kVolumeRows[] = {
    {"Save Image As MRC File...", Save},
    {"Extract 3D Image Volume As an ImageStack", ExtractStack},
    {"Extract 2D depth-average", [](TSectionImage &image) { image.volume->DepthAverage(); }},
    {nullptr, nullptr, nullptr, HasPeaks},
    {"Show Peaks", [](TSectionImage &image) { image.volume->showPeaks = !image.volume->showPeaks; }, nullptr,
     HasPeaks, [](const TSectionImage &image) { return image.volume->showPeaks; }},
    {"Show Peaks Only At Current Depth",
     [](TSectionImage &image) { image.volume->peaksAtCurrentDepth = !image.volume->peaksAtCurrentDepth; },
     nullptr, HasPeaks, [](const TSectionImage &image) { return image.volume->peaksAtCurrentDepth; }},
    {"Show Peaks In Table", [](TSectionImage &image) { ShowPeaksInTable(*image.volume); }, nullptr, HasPeaks},
    {"Create Histogram Of Peaks", [](TSectionImage &image) { CreatePeak3DHistograms(*image.volume->peakList); },
     nullptr, HasPeaks},
    {"Save Peaks As Crystal Structure File",
     [](TSectionImage &image) { SaveAsStructureFile(*image.volume->peakList, *image.volume); }, nullptr, HasPeaks},
    {nullptr, nullptr, nullptr, HasPeaks},
    {"Delete Peaks", [](TSectionImage &image) { image.volume->DeletePeakList(); }, nullptr, HasPeaks},
    {},
    {"Show 3D Volume representation of Image", nullptr, "doCommandShowVolume"},
    {"Create Iso-Surface of Image Volume...", nullptr, "doCommandShowIsoSurface"},
    {"Create Thresholded Surface of Image Volume...", nullptr, "doCommandThresholdVolume"},
    {},
    {"Get Image3D Info", nullptr, "doShowImageInfo"},
};

// --- stacks

bool HasSelection(const TStackImage &image)
{
    // The widget is there: RunMenu returns early for an image without a window.
    return image.widget->CurrentSelection();
}

// These rows work through commands of the window. Two share doExtractRegionFromStack, and their
// opposite conditions let exactly one appear. The last has neither operation nor command, so it is
// disabled.
const TMenuRow<TStackImage> kStackRows[] = {
    {"Align Stack...", nullptr, "doAlignStack"},
    {"Create Stack Average", nullptr, "doAverageStack"},
    {},
    {"Save Stack...", nullptr, "doSaveStackAsMRCFile"},
    {"Save Stack Images As Raw Data...", nullptr, "doSaveStackAsRawFile"},
    {"Save Stack Images As TIFF...", nullptr, "doSaveStackAsTIFFFile"},
    {"Save Stack Images As Movie...", nullptr, "doSaveStackAsMpegMovie"},
    {},
    {"Extract New Stack from Selection", nullptr, "doExtractRegionFromStack", HasSelection},
    {"Extract New Stack from Volume...", nullptr, "doExtractRegionFromStack",
     [](const TStackImage &image) { return !HasSelection(image); }},
    {},
    {"Show 3D Volume representation of Image", nullptr, "doCommandShowVolume"},
    {"Create Iso-Surface of Image Volume...", nullptr, "doCommandShowIsoSurface"},
    {"Create Thresholded Surface of Image Volume...", nullptr, "doCommandThresholdVolume"},
    {},
    {"Get Stack Info", nullptr, "doShowImageInfo"},
    {},
    {"Align Using Fourier Phases..."},
};

} // namespace

bool TSectionImage::KeyPress(QKeyEvent *event)
{
    if (TraceTakesKeys(*this) && TImage::KeyPress(event))
        return true;
    const int step = StepOf(event);
    // Other keys, and an image without its volume, are reported as not handled.
    if (!step || !volume)
        return false;
    volume->StepSection(step);
    return true;
}

bool TSectionImage::ContextMenu(QContextMenuEvent *event)
{
    return volume && RunMenu(*this, event, kVolumeRows);
}

bool TStackImage::KeyPress(QKeyEvent *event)
{
    if (TraceTakesKeys(*this) && TImage::KeyPress(event))
        return true;
    const int step = StepOf(event);
    if (!step || !stack)
        return false;
    // The window may let go of this image during the call, so nothing of it is used afterwards.
    stack->SetCurrentImage(stack->SteppedIndex(step));
    return true;
}

bool TStackImage::ContextMenu(QContextMenuEvent *event)
{
    // Without a stack the image has the ordinary menu, whereas a section image without a volume
    // has none.
    return stack ? RunMenu(*this, event, kStackRows) : TImage::ContextMenu(event);
}
