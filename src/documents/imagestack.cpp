/*
 * Keeps a series of images behind one interface, whether they lie in memory or stay in an open
 * file. In memory each image is an item of the list, and showing another moves currentImage; on
 * disk the list has just the shown image, whose pixels ReadImage replaces, while GetImage reads
 * others into a spare one. Edits of the shown image go into changed before it is overwritten, and
 * ReadImage looks there before it goes to the file. What it applies to pixels from the file,
 * transformOrder and declared, acts only on reads that come after they are set.
 */
#include "documents/imagestack.h"

#include "core/filereader.h"
#include "core/host.h"
#include "core/memory.h"
#include "core/pixelreader.h"
#include "core/safewriter.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"

#include <QFileInfo>
#include <QScopeGuard>

#include <algorithm>
#include <set>
#include <tuple>

/// For parts of these images, clipped: more than there is is refused before the first one is read.
static void ExpectParts(const TImageStack &source, const IRect &rect, int count)
{
    // Counted in 64 bits: 100 images of 8192 by 8192 have 6710886400 pixels, more than an int
    // holds. A part that misses the images altogether asks for nothing.
    const qint64 width = std::min(rect.right, source.width) - std::max(rect.left, 0);
    const qint64 height = std::min(rect.bottom, source.height) - std::max(rect.top, 0);
    if (width > 0 && height > 0 && count > 0)
        ExpectMemory(quint64(width * height * count) * (source.currentImage->isComplex ? 2 : 1) * sizeof(float));
}

void TDeclaredSpace::ApplyTo(TArray &pixels) const
{
    // Works on the pixels in place, so a second call would act on the result of the first.
    // ReadImage calls it just for pixels fresh from the file.
    if (isReal) {
        pixels.BringIntoOrder(storage);
        pixels.fourierOrder = 0;
    } else {
        pixels.fourierOrder = storage;
        pixels.ShiftQuadrants();
    }
}

TImageStack::TImageStack() = default;

TImageStack::TImageStack(TImageStack &source, const TStackRange &range) : TImageStack()
{
    kind = source.kind;
    wavelength = source.wavelength;
    // The range includes its ends while the rectangle excludes right and bottom, hence the + 1.
    // Images 2 to 4 likewise give first 2 and end 5, which makes three.
    const IRect rect(range.left, range.top, range.right + 1, range.bottom + 1);
    const int first = std::max(range.first, 0), end = std::min(range.last, source.Count() - 1) + 1;
    ExpectParts(source, rect, end - first);
    for (int i = first; i < end; ++i) {
        const TStackImage *const image = source.GetImage(i);
        // After a failed read the new stack is empty, not short of some images.
        if (!image) {
            RemoveImages();
            return;
        }
        AddImage(new TStackImage(*image, rect));
    }
    // Set last, because the first image added may have put its own samplingX here.
    zStep = source.zStep;
}

TImageStack::TImageStack(TImageStack &source, const IRect *rect) : TImageStack()
{
    // Runs on every way out, also after a failed read and for a copy on disk, where KeepOnDisk
    // adds the first image.
    const auto keepStep = qScopeGuard([&] { zStep = source.zStep; }); // which the first image would change
    kind = source.kind;
    wavelength = source.wavelength;
    if (rect) {
        ExpectParts(source, *rect, source.Count());
        for (int i = 0; i < source.Count(); ++i) {
            const TStackImage *const image = source.GetImage(i);
            if (!image) {
                RemoveImages();
                return;
            }
            AppendImage(new TStackImage(*image, *rect));
        }
        return;
    }
    title = source.title;
    ComeFrom(source);
    if (source.fileBacked) {
        // Both are needed before KeepOnDisk, which reads image 0 through them; changed has to wait
        // until after it, as KeepOnDisk empties that.
        transformOrder = source.transformOrder;
        declared = source.declared;
        KeepOnDisk(source.file, source.offsets, source.width, source.height, source.elementType,
                   source.swap);
        if (currentImage) {
            changed = source.changed;
            // The shown image may have edits that are not in changed yet, so its pixels are added
            // in any case. The copy itself starts at image 0, which KeepOnDisk took from the file;
            // if there is a changed version, it is read once more from there.
            changed[source.currentIndex] = source.currentImage->array;
            losesChanges = source.losesChanges || source.currentImage->modified;
            currentImage->TakeScale(*source.currentImage);
            currentImage->ComeFrom(source);
            if (changed.count(0))
                ReadImage(0, *currentImage);
        }
        return;
    }
    for (int i = 0; i < source.Count(); ++i)
        AppendImage(new TStackImage(*source.GetImage(i), this));
}

TImageStack::TImageStack(const TImage3D &volume) : TImageStack()
{
    kind = volume.kind;
    wavelength = volume.wavelength;
    ComeFrom(volume);
    for (int z = 0; z < volume.nz; ++z) {
        const TRef<TImage> section = volume.GetSection(z);
        AppendImage(new TStackImage(*section, this));
    }
    zStep = volume.samplingZ;
    // Four sections have three steps between them: a depth of 30 gives 10, not 7.5.
    if (kind == 8 && volume.nz > 1)
        zStep = volume.Depth() / float(volume.nz - 1); // the depth is that between first and last
}

TImageStack::~TImageStack()
{
    RemoveImages();
}

int TImageStack::Count() const
{
    // On disk the list has one item at most, so the places in the file are counted.
    return fileBacked ? int(offsets.size()) : TObjectList::Count();
}

bool TImageStack::IsUniform() const
{
    // Collects the different shapes; one or none means uniform. On disk that of the file counts
    // too, so a shown image that was cropped makes the stack uneven.
    std::set<std::tuple<int, int, bool>> shapes;
    const auto add = [&](const TArray &array) { shapes.emplace(array.width, array.height, array.isComplex); };
    if (fileBacked)
        shapes.emplace(width, height, IsComplexType(elementType));
    for (const TObject *item : *this)
        add(static_cast<const TImage *>(item)->array);
    for (const auto &[index, pixels] : changed)
        add(pixels);
    return shapes.size() <= 1;
}

TStackImage *TImageStack::GetImage(int index)
{
    if (index < 0 || index >= Count())
        return nullptr;
    TStackImage *image = currentImage;
    if (!fileBacked) {
        image = static_cast<TStackImage *>(ItemAt(index));
    } else if (index != currentIndex) {
        // The shown image must not change behind the back of its window.
        if (!mSpareImage) {
            // Made at the first need and reused, so an image got earlier has other pixels after
            // the next read. It belongs to the stack without being in its list.
            mSpareImage = new TStackImage(*currentImage, this);
            mSpareImage->stack = this;
            mSpareImage->JoinHolder(this);
        }
        if (!ReadImage(index, *mSpareImage))
            return nullptr;
        image = mSpareImage;
    }
    if (image != currentImage) // whose picture would not follow
        image->SetDisplayRangeMode(displayRangeMode);
    return image;
}

bool TImageStack::KeepOnDisk(std::shared_ptr<TFileReader> source, std::vector<qint64> places,
                             int newWidth, int newHeight, int typeCode, bool swapped)
{
    RemoveImages();
    file = std::move(source);
    offsets = std::move(places);
    width = newWidth;
    height = newHeight;
    elementType = typeCode;
    swap = swapped;
    // A placeholder of one pixel, whose array ReadImage replaces. There is no current image yet,
    // so it keeps its own scale, which later reads pass on to the spare image.
    TRef<TStackImage> first = TRef<TStackImage>::Adopt(new TStackImage(this, 1, 1));
    if (offsets.empty() || !ReadImage(0, *first))
        return false;
    AddImage(first.Take());
    // Set only after success: when the first read fails, the stack counts as one in memory without
    // images.
    fileBacked = true;
    return true;
}

void TImageStack::KeepChanges()
{
    if (!currentImage->modified || !IsUniform()) // another shape has no place among the others
        return;
    // Must happen before ReadImage puts other pixels into the shown image and clears its modified
    // flag; losesChanges remembers from then on that something is unsaved.
    changed[currentIndex] = currentImage->array;
    losesChanges = true;
}

/// Puts the pixels of an image on disk into one that is there already.
bool TImageStack::ReadImage(int index, TStackImage &image)
{
    TArray pixels;
    if (const auto kept = changed.find(index); kept != changed.end()) {
        // These went through the steps below when they were first read, so they are taken as they
        // are.
        pixels = kept->second;
    } else {
        if (file->WasWritten())
            WriteToLog(file->Path() + " was written by another program: images that are read now may be others\n");
        // Read into a local array, so that after a failure the image still has its old pixels. It
        // can start unfilled, as a read that succeeds fills it.
        pixels = TArray::Unfilled(width, height, IsComplexType(elementType) ? TArray::kComplex : TArray::kReal);
        if (!ReadPixels(*file, offsets[index], pixels.count, elementType, swap, pixels.Write(),
                        TolerableGap(width, height))) {
            ShowMessage(QString("Image %1 could not be read from the file %2").arg(index + 1).arg(file->Path()));
            return false;
        }
        // The order of the file is dealt with first, then the user's declarations in the sequence
        // they were made, each building on the one before.
        pixels.fourierOrder = transformOrder.value_or(0);
        if (transformOrder)
            pixels.ShiftQuadrants();
        for (const TDeclaredSpace &space : declared)
            space.ApplyTo(pixels);
    }
    if (currentImage && &image != currentImage)
        image.TakeScale(*currentImage); // all images on disk have that of the shown one
    image.origin.image = index;
    image.array = std::move(pixels);
    image.ValuesChanged();
    image.kept.beforeTurn.reset();
    image.modified = false;
    return true;
}

void TImageStack::AddImage(TStackImage *image)
{
    if (!image)
        return;
    AppendImage(image);
    // Asks the list for the image, since AppendImage may have put in a copy instead of the one
    // given.
    NewestItem()->CreateInfo(QString::asprintf("ImageStack Position %d", currentIndex + 1));
}

void TImageStack::AppendImage(TStackImage *image)
{
    if (!image || image->stack == this)
        return;
    // The original stays with its own stack, and from here on only the copy is dealt with.
    if (image->stack)
        image = new TStackImage(*image, this);
    auto held = TRef<TStackImage>::Adopt(image); // while memory may run out
    TObjectList::Append(image);
    held.Take();
    image->stack = this;
    image->JoinHolder(this);
    // The first image gives the stack its size, and its origin unless there is one already.
    // Constructors that know a better zStep therefore set it after this.
    if (!currentImage) {
        currentImage = image;
        width = image->array.width;
        height = image->array.height;
        if (origin.path.isEmpty())
            ComeFrom(*image);
        if (IsLength(image->unitCode))
            zStep = image->samplingX; // until somebody tells it, so that volumes get cubic voxels
    }
    NotifyPosition();
}

void TImageStack::NotifyPosition()
{
    if (window && currentImage)
        NotifySliceChanged(*currentImage);
}

/// Takes an image out; the caller has the reference of the stack.
void TImageStack::LetLeave(TStackImage *image)
{
    TObjectList::TakeOut(image);
    image->stack = nullptr;
    image->origin.Leave(); // the file holds the others, too
    image->LeaveHolder();
}

void TImageStack::RemoveImages()
{
    // Forgets the current image before any is released, so it never points to one that is gone.
    // The file and the places in it stay set.
    currentImage = nullptr;
    currentIndex = 0;
    fileBacked = false;
    changed.clear();
    losesChanges = false;
    if (mSpareImage) {
        LetLeave(mSpareImage);
        std::exchange(mSpareImage, nullptr)->Release();
    }
    while (auto *const image = static_cast<TStackImage *>(NewestItem())) {
        // Unlinked before the release, because somebody else may hold the image and keep it alive
        // without the stack.
        LetLeave(image);
        image->Release();
    }
}

void TImageStack::Remove(TObject *object)
{
    const int index = IndexOf(object);
    if (index < 0 || fileBacked)
        return;
    // The window that shows the image may hold nothing else of the stack.
    const TRef<TImageStack> self(this);
    auto *const image = static_cast<TStackImage *>(object);
    // The next image takes over, or the one before if this is the last: of three images, removing
    // index 2 shows index 1.
    if (image == currentImage && Count() > 1)
        SetCurrentImage(index + 1 < Count() ? index + 1 : index - 1);
    LetLeave(image);
    if (image == currentImage)
        currentImage = nullptr;
    else
        currentImage->modified = true; // the stack is no longer what its file holds
    // Images behind the gap have moved up by one, so the index is looked up anew. Without a
    // current image it becomes 0.
    currentIndex = std::max(IndexOf(currentImage), 0);
    image->Release();
    NotifyPosition();
}

TStackImage *TImageStack::SelectImage(int index)
{
    if (index < 0 || index >= Count())
        return nullptr;
    if (fileBacked) {
        if (index != currentIndex) {
            // On disk the shown image stays the same object and just gets other pixels, so its
            // edits are put away first. After a failed read the old index remains.
            KeepChanges();
            if (!ReadImage(index, *currentImage))
                return nullptr;
        }
    } else if (auto *const next = static_cast<TStackImage *>(ItemAt(index)); next != currentImage) {
        // The next image takes over how the old one is shown before that one drops its picture.
        next->ShowLike(*currentImage);
        currentImage->DropPicture();
        currentImage = next;
    }
    currentIndex = index;
    currentImage->SetDisplayRangeMode(displayRangeMode);
    return currentImage;
}

int TImageStack::SteppedIndex(int step) const
{
    const int count = Count();
    // The remainder of a negative number is negative in C++, so count is added: from index 0 of 5,
    // step -1 gives -1, then 4.
    return count == 0 ? -1 : ((currentIndex + step) % count + count) % count;
}

void TImageStack::AssignImageAt(const TImage &source, int index)
{
    if (TStackImage *const image = GetImage(index))
        *image = source;
}

void TImageStack::SetName(const QString &text)
{
    title = text;
    if (currentImage)
        currentImage->SetName(text);
}

void TImageStack::SetFileName(const QString &path, int saveType)
{
    BelongTo(path, saveType);
    // Only the name without its folders, and only for the stack; the shown image keeps its own
    // name, unlike in SetName.
    title = QFileInfo(path).fileName();
}
