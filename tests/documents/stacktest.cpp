/*
 * Checks image stacks held in memory: selecting, copying, adding and removing images, marks of
 * change, and construction when memory runs out. NewStack gives image i the value i, so
 * FirstValues tells which images are left and in what order. A reference to a member keeps its
 * whole stack alive, so several tests let go of their references and then compare
 * TImage::imageCount with its earlier value to see that nothing is left over.
 */
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "support/littlememory.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/testview.h"

#include <functional>
#include <vector>

namespace {

/// A free image of one value.
TStackImage *NewImage(float value, int width = 8, int height = 8)
{
    TImage image(width, height);
    image.array = value;
    // The caller gets the one reference to the new image, and AddImage takes it over.
    return new TStackImage(image, nullptr);
}

TRef<TImageStack> NewStack(int count)
{
    auto stack = TRef<TImageStack>::Adopt(new TImageStack);
    for (int i = 0; i < count; ++i)
        stack->AddImage(NewImage(float(i)));
    return stack;
}

std::vector<float> FirstValues(TImageStack &stack)
{
    std::vector<float> values;
    for (int i = 0; i < stack.Count(); ++i)
        values.push_back(stack.GetImage(i)->PixelValue(0, 0));
    return values;
}

} // namespace

/// Image stacks in memory; those on disk are tested with their files.
class TImageStackTest : public QObject {
    Q_OBJECT
private slots:
    void members();
    void copies();
    void memberKeepsItsStack();
    void removedImages();
    void imageOfAnotherStack();
    void unequalImages();
    void oneMark();
    void littleMemory();
};

void TImageStackTest::members()
{
    const int imagesBefore = TImage::imageCount;
    {
        const auto stack = NewStack(3);
        TStackImage *const second = stack->GetImage(1);
        QCOMPARE(second->GetType(), Code("stkI"));
        QCOMPARE(second->info->name, QString("ImageStack Position 1"));
        // Display settings travel with the selection: SelectImage hands the contrast and scale of
        // the image shown before to the next one.
        stack->currentImage->contrast = -1; // as chosen in its window
        stack->currentImage->logScale = true;
        QCOMPARE(stack->SelectImage(1), second);
        QVERIFY(second->contrast == -1 && second->IsLogarithmic());
        QVERIFY(!second->ShownPicture().isNull());
        QCOMPARE(stack->SelectImage(2), stack->GetImage(2));
        // An image that is no longer shown gives up its rendered picture.
        QVERIFY(second->displayImage.isNull());
        QCOMPARE(stack->currentIndex, 2);
        QCOMPARE(stack->SteppedIndex(1), 0);
        second->SetName("second");
        // The position is the stack's currentIndex plus one, here 2 + 1, and not the place of the
        // image asked, which is index 1.
        QCOMPARE(second->GetInfoText(), QString("ImageStack Position 3\nsecond\nWidth=8, Height=8\nDepth=3"));
        // An index out of range gives null and leaves the selection as it was.
        QVERIFY(!stack->GetImage(3) && !stack->GetImage(-1) && !stack->SelectImage(3));
        QCOMPARE(stack->currentIndex, 2);

        // So are black and white, until their window has others.
        stack->currentImage->SetLevels(1, 50);
        stack->SelectImage(1);
        second->ShownPicture();
        QCOMPARE(second->displayMax, 50.0f);
        // ChooseSurvey makes the image give up fixed levels, and that passes on as well: image 2
        // loses the 1 and 50 it was given above.
        second->ChooseSurvey(1);
        second->UpdateDisplay();
        QVERIFY(!stack->SelectImage(2)->kept.levels);

        // The mode for the display range is one for all.
        second->SetDisplayRangeMode(1);
        QCOMPARE(stack->GetImage(0)->displayRangeMode, 1);

        // New content goes into the existing member, so a pointer to it stays good and its type
        // and stack are kept.
        stack->AssignImageAt(TImage(8, 8), 1);
        QCOMPARE(second->PixelValue(0, 0), 0.0f);
        QCOMPARE(second->GetType(), Code("stkI"));
        QCOMPARE(second->stack, stack.Get());
    }
    QCOMPARE(int(TImage::imageCount), imagesBefore);
    // An empty stack has no index to step to and answers -1.
    QCOMPARE(TImageStack().SteppedIndex(1), -1);
}

void TImageStackTest::copies()
{
    const auto stack = NewStack(10);
    for (int i = 0; i < 10; ++i)
        stack->GetImage(i)->SetCalibration(2, 2, kNanometre);
    stack->title = "series.mrc";

    // The range is the first x, y and image, then the last x, y and image, all included: x from 2
    // to 4 gives width 3, y from 1 to 6 gives height 6. At 2 nm per pixel the extent is 3 * 2 = 6.
    TImageStack part(*stack, {2, 1, 2, 4, 6, 4});
    QCOMPARE(FirstValues(part), (std::vector<float>{2, 3, 4}));
    QCOMPARE(part.currentImage->width, 3);
    QCOMPARE(part.currentImage->height, 6);
    QCOMPARE(part.currentImage->ExtentX(), 6.0f);
    QVERIFY(part.title.isEmpty());
    // The last image is cut to 9, which leaves images 2 to 9.
    QCOMPARE(TImageStack(*stack, {0, 0, 2, 4, 6, 20}).Count(), 8);

    // Unlike the range, a rectangle ends before its last coordinates: rows 0 to 2 give height 2.
    const IRect rect(0, 0, 4, 2);
    TImageStack cut(*stack, &rect), whole(*stack);
    QCOMPARE(cut.Count(), 10);
    QCOMPARE(cut.currentImage->height, 2);
    QCOMPARE(FirstValues(whole), FirstValues(*stack));
    QCOMPARE(whole.title, stack->title);
    // Pixels are shared until one of the two is written.
    QVERIFY(whole.GetImage(3)->array.data.SharesWith(stack->GetImage(3)->array.data));
    whole.GetImage(3)->SetPixel(0, 0, 50);
    QCOMPARE(stack->GetImage(3)->PixelValue(0, 0), 3.0f);
}

/// A window or a script may hold an image and nothing else.
void TImageStackTest::memberKeepsItsStack()
{
    const int imagesBefore = TImage::imageCount;
    auto stack = NewStack(3);
    TRef<TImage> image(stack->GetImage(1));
    stack = nullptr;
    TImageStack *const kept = static_cast<TStackImage *>(image.Get())->stack;
    QCOMPARE(FirstValues(*kept), (std::vector<float>{0, 1, 2}));
    // The new reference is made before the old one is let go, so the stack is held throughout.
    image = TRef<TImage>(kept->SelectImage(2));
    QCOMPARE(image->PixelValue(0, 0), 2.0f);
    image = nullptr;
    QCOMPARE(int(TImage::imageCount), imagesBefore);
}

void TImageStackTest::removedImages()
{
    const int imagesBefore = TImage::imageCount;
    auto stack = NewStack(3);
    TTestView view;
    stack->window = &view;
    stack->SelectImage(1);
    // The shown image goes, held by its window alone; another takes its place.
    TRef<TImage> shown(stack->currentImage);
    // The image of value 2 moves from index 2 to index 1 and becomes the current one. The window
    // is told, hence the recorded description.
    stack->Remove(shown.Get());
    QCOMPARE(FirstValues(*stack), (std::vector<float>{0, 2}));
    QCOMPARE(stack->currentImage, stack->GetImage(1));
    QCOMPARE(stack->currentIndex, 1);
    QCOMPARE(Recorded().description, QString("ImageStack Position 2\nuntitled\nWidth=8, Height=8\nDepth=2"));
    QCOMPARE(static_cast<TStackImage *>(shown.Get())->stack, nullptr);
    QCOMPARE(shown->GetInfoText(), QString("ImageStack Position 1\nuntitled\nWidth=8, Height=8\nDepth=1"));

    stack->currentImage->SetModified(false);
    // Removing an image in front of the shown one moves currentIndex from 1 to 0 and counts as a
    // change.
    stack->Remove(stack->GetImage(0));
    QCOMPARE(stack->currentIndex, 0);
    QVERIFY(stack->currentImage->IsModified());

    // The last one held its stack; it goes on alone.
    shown = TRef<TImage>(stack->GetImage(0));
    TImageStack *const bare = stack.Get();
    stack = nullptr;
    // The stack lives only through the image in shown, so it may end with this call; bare must not
    // be used afterwards.
    bare->Remove(shown.Get());
    QCOMPARE(shown->PixelValue(0, 0), 2.0f);
    QCOMPARE(shown->ReferenceCount(), 1);
    shown = nullptr;
    QCOMPARE(int(TImage::imageCount), imagesBefore);
}

void TImageStackTest::imageOfAnotherStack()
{
    const auto first = NewStack(2), second = NewStack(0);
    // A member of another stack is added as a copy and stays where it was. Adding a member to its
    // own stack changes nothing.
    second->AddImage(first->GetImage(1));
    QCOMPARE(FirstValues(*first), (std::vector<float>{0, 1}));
    QCOMPARE(FirstValues(*second), (std::vector<float>{1}));
    first->AddImage(first->GetImage(0));
    QCOMPARE(first->Count(), 2);
}

/// A volume needs one size; nothing may be read beyond a smaller image.
void TImageStackTest::unequalImages()
{
    const auto stack = NewStack(2);
    QVERIFY(stack->IsUniform());
    stack->AddImage(NewImage(5, 8, 4));
    QVERIFY(!stack->IsUniform());
    // This class has no init that clears the recorder, so messages of earlier tests have to go
    // first.
    Recorded().Clear();
    QCOMPARE(TImage3D(*stack).voxels.count, 0);
    QCOMPARE(Recorded().messages, QStringList("Not all Images in The Image Stack have the same dimensions"));
}

/// A change of one image is one of the stack, whichever is shown.
void TImageStackTest::oneMark()
{
    const auto stack = NewStack(3);
    TStackImage *const shown = stack->GetImage(0);
    shown->SetModified(false);
    QVERIFY(!stack->GetImage(2)->modified);
    stack->GetImage(1)->Square();
    // The field modified belongs to the single image, while IsModified answers for the stack as a
    // whole.
    QVERIFY(!shown->modified && shown->IsModified());
}

/// A stack or volume that is only half made when memory runs out goes as a whole, once.
void TImageStackTest::littleMemory()
{
    const auto stack = NewStack(3);
    const auto volume = TRef<TImage3D>::Adopt(new TImage3D(*stack));
    const IRect part(1, 1, 5, 5);
    const std::function<TDocument *()> makers[] = {
        [&] { return new TImageStack(*stack); },
        [&] { return new TImageStack(*stack, &part); },
        [&] { return new TImageStack(*stack, TStackRange{1, 1, 4, 4, 0, 2}); },
        [&] { return new TImageStack(*volume); },
        [&] { return new TImage3D(*stack); },
        [&] { return new TImage3D(*volume); },
    };
    for (const auto &make : makers) {
        bool isRefused = true;
        // Each round raises the number of requests by one, so the failure moves on through the
        // construction until it succeeds. The limit of 200 ends a loop that otherwise might not.
        for (int requests = 0; isRefused; ++requests) {
            QVERIFY(requests < 200);
            const int imagesBefore = TImage::imageCount;
            try {
                const TLittleMemory memory(requests);
                make()->Release();
                isRefused = false;
            } catch (const std::bad_alloc &) {
            }
            // The shortage ended with the try block, so this runs with normal memory. The count
            // must be back whether the constructor threw or the finished object was released.
            QCOMPARE(int(TImage::imageCount), imagesBefore);
        }
    }
}

TAVRO_TEST(TImageStackTest)
#include "stacktest.moc"
