#include "core/filenames.h"
#include "core/filereader.h"
#include "core/host.h"
#include "core/memory.h"
#include "displayobjects/selection.h"
#include "documents/imagestack.h"
#include "fileformats/imagesave.h"
#include "frame/commandtables.h"
#include "frame/recordform.h"
#include "imagewindow/stackmovie.h"
#include "volumes/stackmaps.h"

#include <QFileInfo>
#include <QLineEdit>

#include <algorithm>

// Commands for a stack as a whole. The context menu of its images has them too.

namespace {

// --- the mean image

void ShowAverage(TView &view)
{
    const TRef<TImageStack> stack(StackOf(*view.ShownImage()));
    if (!stack)
        return;
    if (!stack->IsUniform())
        return ShowMessage("Not all Images in The Image Stack have the same dimensions");
    TRef<TImage> sum;
    const auto add = [&sum](const TStackImage &image, int) {
        TImage copy(image); // adding may convert it, and the image belongs to the stack
        if (sum)
            *sum += copy;
        else
            sum = TRef<TImage>::Adopt(new TImage(copy));
        return true;
    };
    if (!ForImages(*stack, 0, stack->Count(), "Averaging", add))
        return;
    sum->typeTag = Code("imag");
    sum->displayRangeMode = 1;
    *sum /= float(stack->Count());
    // What was made of a stack on disk is in other files.
    sum->SetName("Average Image From " + (stack->fileBacked ? QFileInfo(stack->file->Path()).fileName() : stack->title));
    sum->Show();
}

// --- a part as a stack of its own

/// Opens a region of some images. Larger than memory it isn't begun.
void ShowPart(TImageStack &stack, const IRect &region, int first, int last, const QString &name)
{
    const quint64 pixels = quint64(region.Width()) * quint64(region.Height()) * quint64(std::max(last - first, 0));
    ExpectMemory(pixels * (stack.currentImage->isComplex ? 2 : 1) * sizeof(float));
    const auto part = TRef<TImageStack>::Adopt(new TImageStack);
    part->kind = stack.kind;
    part->wavelength = stack.wavelength;
    if (!ForImages(stack, first, last, "Extracting", [&](const TStackImage &image, int) {
            part->AppendImage(new TStackImage(image, region));
            return true;
        }))
        return;
    part->zStep = stack.zStep;
    part->SetName(name);
    part->Show();
}

IRect InsideOf(const TImageStack &stack, const IRect &region)
{
    return {std::max(region.left, 0), std::max(region.top, 0), std::min(region.right, stack.currentImage->width),
            std::min(region.bottom, stack.currentImage->height)};
}

/// What was meant as a square becomes one, with an even side.
IRect AsSquare(IRect region)
{
    if (std::abs(region.Width() - region.Height()) < 2) {
        const int side = std::min(region.Width(), region.Height()) / 2 * 2;
        region.right = region.left + side;
        region.bottom = region.top + side;
    }
    return region;
}

/// The box of a stack that becomes a new one. Edges and images may be given in any order;
/// images are counted from 1, and the last one belongs to the box.
struct StackExtractBox {
    QString name;
    int x1 = 0, y1 = 0, z1 = 0, x2, y2, z2;
};

void AskForPart(TView &view, TImageStack &stack, const QString &name)
{
    StackExtractBox box{name, 0, 0, 0, stack.currentImage->width, stack.currentImage->height, stack.Count()};
    TRecordForm form("TExtractStackDialog", "Extract New Stack From Existing Stack", view.Widget());
    form.Text("title", "Name of extracted stack", box.name)->setMinimumWidth(260);
    form.Number("x1", "x1", box.x1);
    form.Number("y1", "y1", box.y1);
    form.Number("z1", "z1", box.z1);
    form.Number("x2", "x2", box.x2);
    form.Number("y2", "y2", box.y2);
    form.Number("z2", "z2", box.z2);
    if (!form.Run())
        return;
    const IRect region = InsideOf(stack, {std::min(box.x1, box.x2), std::min(box.y1, box.y2),
                                          std::max(box.x1, box.x2), std::max(box.y1, box.y2)});
    if (region.Width() <= 0)
        return ShowMessage("Width must be greater than zero");
    if (region.Height() <= 0)
        return ShowMessage("Height must be greater than zero");
    const int first = std::max(1, std::min(box.z1, box.z2)), last = std::min(stack.Count(), std::max(box.z1, box.z2));
    if (first > last)
        return ShowMessage(QString("The images must lie between 1 and %1").arg(stack.Count()));
    ShowPart(stack, region, first - 1, last, box.name);
}

void ExtractPart(TView &view)
{
    const TRef<TImageStack> stack(StackOf(*view.ShownImage()));
    if (!stack)
        return;
    const QString name = "Extracted Stack From " + WithoutSuffix(stack->title);
    const TSelection *const selection = view.CurrentSelection();
    if (!selection)
        return AskForPart(view, *stack, name);
    const IRect region = InsideOf(*stack, AsSquare(selection->imageRect.ToIRect()));
    if (region.Width() > 0 && region.Height() > 0)
        ShowPart(*stack, region, 0, stack->Count(), name);
}

// --- files

/// Asks for a file that is named after the stack.
struct TSaveStack {
    TSaveResult (TImageStack::*save)(const QString &path, TExistingFiles existing);
    const char *title, *suffix;
    TCode fileType;

    void operator()(TView &view) const
    {
        const TRef<TImageStack> stack(StackOf(*view.ShownImage()));
        if (!stack)
            return;
        TSaveDialogSetup setup = SaveDialogSetup(ProposedFile(*stack->currentImage, stack->title, suffix), fileType);
        setup.isBaseName = save != &TImageStack::SaveAsMRC;
        QString path;
        if (ChooseFileToSave(title, setup, path))
            (stack.Get()->*save)(path, TExistingFiles::kAsk);
    }
};

} // namespace

TCommandTable StackCommands()
{
    static const TCommand rows[] = {
        {"doAverageStack", Code("SckA"), kStack, ShowAverage},
        {"doSaveStackAsMRCFile", Code("SMRC"), kStack,
         TSaveStack{&TImageStack::SaveAsMRC, "Save File as MRC File...", "mrc", Code("MRC ")}},
        {"doSaveStackAsRawFile", Code("SStR"), kStack,
         TSaveStack{&TImageStack::SaveAsRawFiles, "Save File as sequential RAW Files...", "raw", Code("BIN ")}},
        {"doSaveStackAsTIFFFile", Code("SStT"), kStack,
         TSaveStack{&TImageStack::SaveAsTIFFFiles, "Save File as sequential TIFF Files...", "tif", Code("TIFF")}},
        {"doSaveStackAsMpegMovie", Code("SStM"), kStack, SaveStackAsMovie},
        {"doExtractRegionFromStack", Code("ExSt"), kStack, ExtractPart},
    };
    return rows;
}
