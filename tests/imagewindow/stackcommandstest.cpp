/*
 * Runs the commands and operations for stacks and compares pixels, names, messages and files with
 * values worked out from a simple pixel formula. NewStack builds five images in memory;
 * StackOnDisk saves that stack, then opens the file while the memory size is set to 1, so that the
 * stack keeps reading from disk. A test first queues answers or paths in the recording host, then
 * runs a command, and at last looks at the result and at what the host recorded. The tests share
 * that host and one temporary folder, so records are cleared before each test, and a file that is
 * written again must be replaced.
 */
#include "core/filenames.h"
#include "core/programstate.h"
#include "documents/imagestack.h"
#include "imagewindow/imageproperties.h"
#include "processing/geometry.h"
#include "support/recordinghost.h"
#include "support/test.h"
#include "support/imagewindows.h"
#include "volumes/stackmaps.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <cmath>
#include <functional>
#include <utility>

/// Averages, parts and files of stacks in memory and on disk.
class TStackCommandsTest : public QObject {
    Q_OBJECT

private slots:
    void init() { Recorded().Clear(); }
    void cleanup() { CloseAll(); }

    // Both kinds of stack go through the same steps and must give the same numbers, so an
    // expectation added here has to hold in memory and on disk.
    void averagesAndCutsStacks()
    {
        for (const bool isOnDisk : {false, true}) {
            const auto stack = isOnDisk ? StackOnDisk() : NewStack();
            QCOMPARE(stack->fileBacked, isOnDisk);
            stack->Show();
            auto *const window = WaitFor(stack->window);
            QVERIFY(window);
            const TImage *const average = Result(window, "doAverageStack");
            QVERIFY(average);
            // The offsets 1000 to 5000 have the mean 3000, so the average at (7, 3) is 7 + 300 +
            // 3000 = 3307.
            QCOMPARE(average->PixelValue(7, 3), 3307.0f);
            QCOMPARE(average->unitCode, int(kAngstrom));
            QVERIFY(average->name.startsWith("Average Image From "));

            // Edges in any order; a first image of 0 is the first one.
            AcceptDialog({{"title", "Box"}, {"x1", "50"}, {"x2", "10"}, {"z2", "3"}});
            const auto *const part = dynamic_cast<TStackImage *>(Result(window, "doExtractRegionFromStack"));
            QVERIFY(part);
            QCOMPARE(part->name, QString("Box"));
            QCOMPARE(part->stack->Count(), 3);
            // The edges 50 and 10 are put in order and give a width of 40. No y was answered, so
            // the full height of 60 stays.
            QCOMPARE(QSize(part->width, part->height), QSize(40, 60));
            // Index 2 is the third image, and x = 0 of the part is x = 10 of the source: 10 + 100
            // + 3000 = 3110.
            QCOMPARE(part->stack->GetImage(2)->PixelValue(0, 1), 3110.0f);

            Recorded().messages.clear(); // a stack on disk has told that it is one
            // Equal edges make a width of 0, which has to end in the message and not in an empty
            // image.
            AcceptDialog({{"x1", "10"}, {"x2", "10"}});
            QVERIFY(!Result(window, "doExtractRegionFromStack"));
            QCOMPARE(Recorded().messages, QStringList("Width must be greater than zero"));
            Recorded().messages.clear();
            // Both numbers lie beyond the five images. Here the count of messages is checked, not
            // the wording.
            AcceptDialog({{"z1", "20"}, {"z2", "30"}});
            QVERIFY(!Result(window, "doExtractRegionFromStack"));
            QCOMPARE(Recorded().messages.size(), 1);
            CancelDialog();
            QVERIFY(!Result(window, "doExtractRegionFromStack"));
        }
    }

    /// Whole transforms can go back; a part of them is a picture.
    void cutsStacksOfTransforms()
    {
        const auto stack = NewStack();
        // The images are transformed before the stack is shown, so its window meets nothing but
        // transforms.
        for (int i = 0; i < stack->Count(); ++i)
            stack->GetImage(i)->FFT();
        stack->Show();
        auto *const window = WaitFor(stack->window);
        QVERIFY(window);
        // With 0 the full width is kept, and with 10 the left columns are cut off: the two cases
        // that differ in kind.
        for (const char *const left : {"0", "10"}) {
            AcceptDialog({{"x1", left}, {"z2", "2"}});
            const auto *const part = dynamic_cast<TStackImage *>(Result(window, "doExtractRegionFromStack"));
            QVERIFY(part && part->stack->Count() == 2);
            // A part as wide as the stack has to remain a transform; a narrower one has to count
            // as real space.
            QCOMPARE(part->InRealSpace(), part->width < stack->width);
            // Counting from the right edge suits both cases: with w columns in the stack, cutting
            // 10 at the left moves column w − 3 to w − 13, which is again the third from the end
            // of the part.
            QCOMPARE(part->GetModulusAt(part->width - 3, 7), stack->GetImage(0)->GetModulusAt(stack->width - 3, 7));
        }
    }

    void savesStacks()
    {
        const auto stack = NewStack();
        stack->Show();
        auto *const window = WaitFor(stack->window);
        QVERIFY(window);
        // Each save takes the next path, so the order must match that of the commands. The fourth
        // path, in a folder that doesn't exist, is left for the last command of the test.
        Recorded().paths = QStringList{Path("all.mrc"), Path("one.tif"), Path("one.raw"), Path("no/such/folder.mrc")};
        for (const char *const command : {"doSaveStackAsMRCFile", "doSaveStackAsTIFFFile", "doSaveStackAsRawFile"})
            QVERIFY(window->RunCommand(command));
        QCOMPARE(Recorded().messages, QStringList());
        TImageStack read(Path("all.mrc"));
        QCOMPARE(read.Count(), 5);
        // Index 4 is the image with the offset 5000: 3 + 200 + 5000 = 5203.
        QCOMPARE(read.GetImage(4)->PixelValue(3, 2), 4203.0f + 1000);
        // These two formats get one file per image, with the number added to the chosen name;
        // finding number 005 shows that the last image was reached.
        QVERIFY(QFile::exists(Path("one_005.tif")) && QFile::exists(Path("one_005.raw")));
        // Raw files hold nothing but pixels: 100 × 60 floats of 4 bytes are 24000 bytes.
        QCOMPARE(QFile(Path("one_005.raw")).size(), qint64(100 * 60 * 4));
        // This takes the path that can't be written, and the failure has to be told exactly once.
        window->RunCommand("doSaveStackAsMRCFile");
        QCOMPARE(Recorded().messages.size(), 1);
    }

    /// Work gets all images as they were. What the user changes while a file is written stays to be saved.
    void takesStacksAsTheyWere()
    {
        // A host that plays a user who changes something in the middle of a save. It is in place
        // for as long as it lives; the destructor brings back the host that was there before.
        struct TUser : Host {
            explicit TUser(std::function<void()> wish) : change(std::move(wish)), before(InstallHost(this)) {}
            ~TUser() override { InstallHost(before); }
            void Events() override
            {
                // The wish is emptied before it runs, so events that come in during the change
                // don't start it a second time. The empty function also tells the loop below that
                // the change has happened.
                if (change)
                    std::exchange(change, nullptr)();
            }
            std::function<void()> change;
            Host *const before;
        };
        const QString path = Path("saved.mrc");
        const auto save = [&](TImageStack &stack) { return stack.SaveAsMRC(path, TExistingFiles::kReplace); };
        // Changes the scale but no pixels. Like brighten, it ends by selecting another image, so
        // the save goes on with a different current image than it began with.
        const auto calibrate = [](TImageStack &stack) {
            SetScale(*stack.currentImage, 3, 3, PropertiesOf(*stack.currentImage));
            stack.SelectImage(1);
        };
        // Doubles the image at index 3, whose first pixel goes from 4000 to 8000.
        const auto brighten = [](TImageStack &stack) {
            *stack.SelectImage(3) *= 2;
            stack.SelectImage(1);
        };
        for (const bool isOnDisk : {false, true}) {
            for (const bool isScale : {false, true}) {
                const auto stack = isOnDisk ? StackOnDisk() : NewStack();
                const auto change = [&] { isScale ? calibrate(*stack) : brighten(*stack); };
                {
                    const TUser user(change);
                    // A save may end before events were handled, so it is repeated until the
                    // change has fallen into one. The file of that last save must still show the
                    // state before the change.
                    while (user.change) // events come in from time to time
                        QCOMPARE(save(*stack), TSaveResult::kWritten);
                }
                // The first pass looks at the file written during the change: it holds 4000 and a
                // sampling of 2, and the stack still counts as modified. The save at the end of
                // that pass brings the file up to date, so the second pass finds 8000 or a
                // sampling of 3.
                for (const bool isSaved : {false, true}) {
                    QCOMPARE(stack->currentImage->IsModified(), !isSaved);
                    QCOMPARE(stack->GetImage(3)->PixelValue(0, 0), isScale ? 4000.0f : 8000.0f);
                    const auto file = TRef<TImageStack>::Adopt(new TImageStack(path));
                    QCOMPARE(file->GetImage(3)->PixelValue(0, 0), isSaved && !isScale ? 8000.0f : 4000.0f);
                    QCOMPARE(file->currentImage->samplingX, isSaved && isScale ? 3.0f : 2.0f);
                    QCOMPARE(save(*stack), TSaveResult::kWritten);
                }
            }
            const auto stack = isOnDisk ? StackOnDisk() : NewStack();
            // Every call doubles index 3 in the stack, the first one already to 8000. The work
            // must nevertheless get 4000 when i is 3, as 1000 · (i + 1) demands.
            QVERIFY(ForImages(*stack, 0, 5, "Work", [&](const TStackImage &image, int i) {
                brighten(*stack);
                return image.PixelValue(0, 0) == float(1000 * (i + 1));
            }));
        }
    }

    /// One image that fails takes all results with it.
    void failuresLeaveNoFile()
    {
        const auto stack = StackOnDisk();
        // The image at index 2 begins with 3000, so two images can be finished by the time the
        // message ends the run.
        const auto halved = [](TImage &image) {
            if (image.PixelValue(0, 0) == 3000)
                return ShowMessage("No");
            image /= 2;
        };
        QVERIFY(!RunOnStack(*stack, "halved", halved));
        QCOMPARE(Recorded().messages, QStringList("No"));
        // Results on disk carry the name of the operation in their file name, so a partial file
        // that was left behind would match this filter.
        QCOMPARE(QDir(mFolder.path()).entryList({"*halved*"}), QStringList());
    }

    /// The next command begins with the recorded images again.
    void tellsWhereResultsAre()
    {
        const auto stack = StackOnDisk();
        stack->Show();
        auto *const window = WaitFor(stack->window);
        QVERIFY(window);
        // Showing a stack on disk has already recorded a message, which would spoil the exact
        // comparison below.
        Recorded().Clear();
        AcceptDialog();
        window->RunCommand("doSmooth");
        const QString text = "series.mrc is too large for the memory and stays as it is. The result is in";
        const QString path = Path("series_Smooth.mrc");
        // The message puts the path on a line of its own, while the log keeps it on the same line,
        // after the progress of the last image.
        QCOMPARE(Recorded().messages, QStringList(text + '\n' + path));
        QVERIFY(Recorded().log.endsWith("of 5\n" + text + ' ' + path + '\n'));
        // This name must not reach the next result: the title expected below is made from
        // series.mrc.
        stack->SetName("Smoothed");
        const TImage *const average = Result(window, "doAverageStack");
        QVERIFY(average);
        QCOMPARE(average->name, QString("Average Image From series.mrc"));
    }

    /// Those that were changed, those of the file, and the shown one: as in memory.
    void declaresAllImages()
    {
        // The stack in memory is the reference. Both go through the same changes, and then their
        // floats are compared image by image.
        const TRef<TImageStack> stacks[] = {NewStack(), StackOnDisk()};
        const auto pixels = [](TImageStack &stack, int i) {
            const TArray &array = stack.GetImage(i)->array;
            return std::vector<float>(array.Read(), array.Read() + array.FloatCount());
        };
        for (const char *const storage : {"realSpaceStorage", "reciprocalSpaceStorage"}) {
            for (const auto &stack : stacks) {
                if (!stack->window)
                    stack->Show();
                auto *const window = dynamic_cast<TImageWindow *>(stack->window);
                QVERIFY(window);
                // Each pass changes the shown image and then steps on, so there is a changed image
                // that is no longer shown, a shown one, and others that were not touched. The
                // second pass changes a different image from the first.
                stack->currentImage->SetPixel(3, 4, 7);
                stack->currentImage->ValuesChanged();
                stack->SetCurrentImage(stack->currentIndex + 1);
                AcceptDialog({{"reciprocalSpace", {}}, {"realSpaceStorage", {}}});
                window->RunCommand("doShowImageInfo");
                // The command ran in the window of one shown image, but the declaration has to
                // hold for the whole stack.
                for (int i = 0; i < stack->Count(); ++i)
                    QVERIFY(!stack->GetImage(i)->InRealSpace());
                AcceptDialog({{"realSpace", {}}, {storage, {}}});
                window->RunCommand("doShowImageInfo");
            }
            for (int i = 0; i < stacks[0]->Count(); ++i)
                QCOMPARE(pixels(*stacks[1], i), pixels(*stacks[0], i));
        }
        // The loops leave both stacks in real space, so the one on disk is declared again to see
        // that the declaration gets into a saved file.
        AcceptDialog({{"reciprocalSpace", {}}});
        dynamic_cast<TImageWindow *>(stacks[1]->window)->RunCommand("doShowImageInfo");
        QCOMPARE(stacks[1]->SaveAsMRC(Path("declared.mrc")), TSaveResult::kWritten);
        TImageStack saved(Path("declared.mrc"));
        for (int i = 0; i < saved.Count(); ++i)
            QVERIFY(!saved.GetImage(i)->InRealSpace());
    }

    void failuresLeaveStacksAsTheyWere()
    {
        const auto stack = NewStack();
        stack->Show();
        stack->GetImage(2)->SetModified(false);
        // The first two images are padded to 128 × 128 and transformed before the third fails, so
        // size, space, pixels and scale all have to be brought back.
        const auto transformed = [](TImage &image) {
            if (image.PixelValue(0, 0) == 3000)
                return ShowMessage("No");
            PadWithConstant(image, 128, 128, 0, 0);
            image.FFT();
        };
        QVERIFY(!RunOnStack(*stack, "FFT", transformed));
        QCOMPARE(Recorded().messages, QStringList("No"));
        for (int i = 0; i < stack->Count(); ++i) {
            const TStackImage &image = *stack->GetImage(i);
            QVERIFY(image.InRealSpace() && !image.modified);
            QCOMPARE(QSize(image.width, image.height), QSize(100, 60));
            // For index i the formula gives 3 + 200 + 1000 · (i + 1), which is 1203 + 1000 · i.
            QCOMPARE(image.PixelValue(3, 2), 1203.0f + 1000 * i);
            QCOMPARE(image.samplingX, 2.0f);
        }
    }

    /// Also when the first image has told nothing: others hold no numbers, or are of another kind.
    void laterFailures()
    {
        for (const bool isOfAnotherKind : {false, true}) {
            const auto stack = NewStack();
            // The first image can be corrected without trouble; the one at index 3 then fails, as
            // it is complex or holds a NaN.
            stack->GetImage(0)->SetPixel(3, 2, 1e6f); // a defect
            if (isOfAnotherKind)
                stack->GetImage(3)->MakeComplex();
            else
                stack->GetImage(3)->SetPixel(3, 2, std::nanf(""));
            Recorded().Clear();
            RemoveCCDDefects(*stack, 10);
            QCOMPARE(Recorded().messages.size(), 1);
            QVERIFY(!Recorded().log.contains("lost"));
            // The defect has to be there still: the correction of an image that succeeded must not
            // stay when a later one fails.
            QCOMPARE(stack->GetImage(0)->PixelValue(3, 2), 1e6f);
        }
    }

    /// Memory that is new takes longer than most operations.
    void changesImagesWhereTheyAre()
    {
        const auto stack = NewStack();
        // The address is the measure here: if an operation gave the image new memory, the
        // comparison below would fail even with correct values.
        const float *const pixels = std::as_const(stack->GetImage(3)->array).Read();
        QVERIFY(RunOnStack(*stack, "sq", [](TImage &image) { image.Square(); }));
        RemoveCCDDefects(*stack, 10);
        QCOMPARE(std::as_const(stack->GetImage(3)->array).Read(), pixels);
        // Pixel 3 of the first row at index 3 was 3 + 4000, and squaring gives 4003². Removing
        // defects must leave it alone.
        QCOMPARE(pixels[3], 4003.0f * 4003);
    }

    /// The dialogs begin where the stack lies.
    void proposedFiles()
    {
        QTemporaryDir monday;
        const TRef<TImageStack> stack = NewStack();
        stack->Show();
        auto *const window = WaitFor(stack->window);
        QVERIFY(window);
        // Without a file the proposal is the start folder and the name of the stack, its .mrc
        // exchanged for the suffix of the format. With one, folder and name come from the file.
        for (const bool hasFile : {false, true}) {
            if (hasFile)
                stack->SetFileName(monday.filePath("tilt.mrc"));
            // The first pair settles the type of the list; the braced pairs after it are converted
            // to that type.
            for (const auto &[command, suffix] : {std::pair("doSaveStackAsMRCFile", "mrc"), {"doSaveStackAsRawFile", "raw"},
                                                  {"doSaveStackAsTIFFFile", "tif"}, {"doSaveStackAsMpegMovie", "mpg"}}) {
                window->RunCommand(command);
                QCOMPARE(Recorded().proposed, hasFile ? monday.filePath("tilt.") + suffix : StartFolder() + "/Series." + suffix);
            }
        }
    }

private:
    QString Path(const char *name) const { return mFolder.filePath(name); }
    /// Pixels x + 100·y + 1000·image, from image 1 on.
    static TRef<TImageStack> NewStack()
    {
        auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (int i = 1; i <= 5; ++i) {
            const auto image = NewImage(100, 60, "Source", [i](int x, int y) { return x + 100 * y + 1000 * i; });
            // Tests count on this sampling of 2 when they check that a scale was kept or changed.
            image->SetCalibration(2, 2, kAngstrom);
            stack->AddImage(new TStackImage(*image, stack.Get()));
        }
        stack->SetName("Series.mrc");
        return stack;
    }
    TRef<TImageStack> StackOnDisk()
    {
        // A test may call this more than once, so an earlier series.mrc is overwritten.
        NewStack()->SaveAsMRC(Path("series.mrc"), TExistingFiles::kReplace);
        // The size is global and is read while the stack is opened. It has to be set back right
        // afterwards, or stacks opened later would stay on disk too.
        const quint64 memory = std::exchange(PhysicalMemorySize, 1);
        auto stack = TRef<TImageStack>::Adopt(new TImageStack(Path("series.mrc")));
        PhysicalMemorySize = memory;
        return stack;
    }

    QTemporaryDir mFolder;
};

TAVRO_TEST(TStackCommandsTest)
#include "stackcommandstest.moc"
