#include "core/host.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/peak.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "fileformats/imagefiles.h"
#include "frame/commands.h"
#include "frame/complexparts.h"
#include "frame/window.h"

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
    void (*run)(TMember &image) = nullptr;
    const char *command = nullptr;
    bool (*isShown)(const TMember &image) = nullptr;
    bool (*isChecked)(const TMember &image) = nullptr;
};

template<typename TMember, size_t kCount>
bool RunMenu(TMember &image, QContextMenuEvent *event, const TMenuRow<TMember> (&rows)[kCount])
{
    auto *const window = dynamic_cast<TWindow *>(image.widget);
    if (!window)
        return false;
    event->accept();
    const TRef<TImage> keep(&image);

    QMenu menu;
    if (image.isComplex) {
        AddPartsMenu(menu.addMenu("Complex Display Mode"), &image);
        menu.addSeparator();
    }
    for (const TMenuRow<TMember> &row : rows) {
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
        QObject::connect(action, &QAction::triggered, window, [&image, &row, window] {
            if (row.run)
                RunForUser([&] { row.run(image); });
            else
                window->RunCommand(row.command);
        });
    }
    RunMenu(menu, event->globalPos());
    image.UpdateWidget();
    return true;
}

/// Asks for a file named after the document.
template<typename TDocumentKind>
void Save(TDocumentKind &document, TSaveResult (TDocumentKind::*save)(const QString &, TExistingFiles),
          const QString &title, const QString &suffix, TCode fileType)
{
    QString name = WithoutImageSuffix(document.title), path;
    if (name.isEmpty())
        name = "untitled";
    if (GetSaveFileName(title, name + suffix, path, fileType))
        (document.*save)(path, TExistingFiles::kAsk);
}

// --- volumes

bool HasPeaks(const TSectionImage &image)
{
    return image.volume->peakList != nullptr;
}

void ExtractStack(TSectionImage &image)
{
    const auto stack = TRef<TImageStack>::Adopt(new TImageStack(*image.volume));
    stack->displayRangeMode = 1;
    stack->SetName("ImageStack From " + image.volume->title);
    stack->Show();
}

const TMenuRow<TSectionImage> kVolumeRows[] = {
    {"Save Image As MRC File...",
     [](TSectionImage &image) {
         Save(*image.volume, &TImage3D::SaveAsMRC, "Save File as MRC File...", ".mrc", Code("MRC "));
     }},
    {"Extract 3D Image Volume As an ImageStack", ExtractStack},
    {"Extract 2D depth-average", [](TSectionImage &image) { image.volume->DepthAverage(); }},
    {nullptr, nullptr, nullptr, HasPeaks},
    {"Show Peaks", [](TSectionImage &image) { image.volume->showPeaks = !image.volume->showPeaks; }, nullptr,
     HasPeaks, [](const TSectionImage &image) { return image.volume->showPeaks; }},
    {"Show Peaks Only At Current Depth",
     [](TSectionImage &image) { image.volume->peaksAtCurrentDepth = !image.volume->peaksAtCurrentDepth; },
     nullptr, HasPeaks, [](const TSectionImage &image) { return image.volume->peaksAtCurrentDepth; }},
    {"Show Peaks In Table", nullptr, nullptr, HasPeaks},
    {"Create Histogram Of Peaks", nullptr, nullptr, HasPeaks},
    {"Save Peaks As Crystal Structure File", nullptr, nullptr, HasPeaks},
    {nullptr, nullptr, nullptr, HasPeaks},
    {"Delete Peaks", [](TSectionImage &image) { image.volume->DeletePeakList(); }, nullptr, HasPeaks},
    {},
    {"Show 3D Volume representation of Image"},
    {"Create Iso-Surface of Image Volume..."},
    {},
    {"Get Image3D Info", nullptr, "doShowImageInfo"},
};

// --- stacks

void AverageStack(TStackImage &image)
{
    TImageStack &stack = *image.stack;
    if (!stack.IsUniform()) {
        ShowMessage("Not all Images in The Image Stack have the same dimensions");
        return;
    }
    TRef<TImage> sum;
    for (int i = 0; i < stack.Count(); ++i) {
        TStackImage *const next = stack.GetImage(i);
        if (!next)
            return;
        if (!sum) {
            sum = TRef<TImage>::Adopt(new TImage(*next));
            sum->typeTag = Code("imag");
        } else {
            // Adding may convert the other image, which belongs to the stack.
            TImage copy(*next);
            *sum += copy;
        }
    }
    *sum /= float(stack.Count());
    sum->SetName("Average Image From " + stack.title);
    sum->Show();
}

TSelection *SelectionOver(const TStackImage &image)
{
    return image.widget->CurrentSelection();
}

void ExtractSelection(TStackImage &image)
{
    IRect region = SelectionOver(image)->imageRect.ToIRect();
    // What was meant as a square becomes one, with an even side.
    if (std::abs(region.Width() - region.Height()) < 2) {
        const int side = std::min(region.Width(), region.Height()) / 2 * 2;
        region.right = region.left + side;
        region.bottom = region.top + side;
    }
    const auto extracted = TRef<TImageStack>::Adopt(new TImageStack(*image.stack, &region));
    extracted->SetName("Extracted Stack From " + WithoutImageSuffix(image.stack->title));
    extracted->Show();
}

const TMenuRow<TStackImage> kStackRows[] = {
    {"Align Stack...", nullptr, "doAlignStack"},
    {"Create Stack Average", AverageStack},
    {},
    {"Save Stack...",
     [](TStackImage &image) {
         Save(*image.stack, &TImageStack::SaveAsMRC, "Save File as MRC File...", ".mrc", Code("MRC "));
     }},
    {"Save Stack Images As Raw Data...",
     [](TStackImage &image) {
         Save(*image.stack, &TImageStack::SaveAsRawFiles, "Save File as sequential RAW Files...", ".raw",
              Code("BIN "));
     }},
    {"Save Stack Images As TIFF...",
     [](TStackImage &image) {
         Save(*image.stack, &TImageStack::SaveAsTIFFFiles, "Save File as sequential TIFF Files...", ".tif",
              Code("TIFF"));
     }},
    {"Save Stack Images As Movie...", nullptr, "doSaveStackAsMpegMovie"},
    {},
    {"Extract New Stack from Selection", ExtractSelection, nullptr,
     [](const TStackImage &image) { return SelectionOver(image) != nullptr; }},
    {"Extract New Stack from Volume...", nullptr, "doExtractRegionFromStack",
     [](const TStackImage &image) { return !SelectionOver(image); }},
    {},
    {"Show 3D Volume representation of Image"},
    {"Create Iso-Surface of Image Volume..."},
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
    stack->SetCurrentImage(stack->SteppedIndex(step));
    return true;
}

bool TStackImage::ContextMenu(QContextMenuEvent *event)
{
    return stack ? RunMenu(*this, event, kStackRows) : TImage::ContextMenu(event);
}
