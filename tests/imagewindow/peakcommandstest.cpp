/*
 * Finds peaks in images, graphs and volumes, fits them in several ways, and checks what goes to
 * tables, text files and histograms. The data are sums of bells whose centres, heights and widths
 * are known, so a fit has to bring back the numbers that went in. Most tests go through commands
 * with prepared dialog answers, while some call the fitting and histogram functions directly.
 * Places() and Heights() turn the peak list into short text that shows its order as well. That
 * order matters: the peak added last comes first.
 */
#include "core/openers.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "frame/commands.h"
#include "graphs/graphwindow.h"
#include "peaks/markerfits.h"
#include "peaks/peakhistograms.h"
#include "peaks/table.h"
#include "support/imagewindows.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QTemporaryDir>

#include <cmath>

namespace {

// Falls to 1/e of its height at a distance of `width`, as there is no factor of 2 in the exponent.
// Its full width at half height is therefore 2 · √(ln 2) · width ≈ 1.665 · width.
double Bell(double x, double y, double x0, double y0, double height, double width)
{
    return height * std::exp(-(std::pow(x - x0, 2) + std::pow(y - y0, 2)) / (width * width));
}

// The bells stand on a background of 100, so their tops are at 150 on the left and 180 on the
// right. Neither centre is on a whole pixel, which tells a fitted place from a found one.
TRef<TImage> TwoPeaks()
{
    return NewImage(256, 256, "Peaks", [](int x, int y) {
        return 100 + Bell(x, y, 60.3, 80.7, 50, 5) + Bell(x, y, 150.25, 80.5, 80, 4);
    });
}

// Gives an empty text if the view has no peak list.
QString Places(const TView *view)
{
    QStringList places;
    if (const TPeakList *const peaks = PeaksOf(*view))
        for (const auto &peak : peaks->Peaks())
            places << QString("%1,%2").arg(peak->x, 0, 'f', 2).arg(peak->y, 0, 'f', 2);
    return places.join(' ');
}

// Needs a peak list, unlike Places().
QString Heights(const TView *view)
{
    QStringList heights;
    for (const auto &peak : PeaksOf(*view)->Peaks())
        heights << QString::number(double(peak->height), 'f', 1);
    return heights.join(' ');
}

} // namespace

class TPeakCommandsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        SetWindowOpener(kPicture, OpenImageWindow);
        SetWindowOpener(kLines, OpenGraphWindow);
    }
    void init() { Recorded().Clear(); }
    void cleanup() { CloseAll(); }

    void findsAndFits()
    {
        TImageWindow *const window = Open(TwoPeaks());
        CancelDialog();
        // The command counts as handled even if its dialog is cancelled; only the missing list
        // shows that nothing was done.
        QVERIFY(window->RunCommand("doFindPeaks"));
        QVERIFY(!PeaksOf(*window));
        AcceptDialog({{"lowerThreshold", "130"}});
        window->RunCommand("doFindPeaks");
        // Found places are whole pixels. The right peak stands first because the list begins with
        // the newest, not with the highest.
        QCOMPARE(Places(window), QString("150.00,81.00 60.00,81.00"));

        // Nothing found, nothing lost.
        AcceptDialog({{"lowerThreshold", "1000"}, {"upperThreshold", "2000"}});
        window->RunCommand("doFindPeaks");
        QCOMPARE(Recorded().messages, QStringList("Failed to find any peaks for the specified parameters"));
        QCOMPARE(PeaksOf(*window)->Count(), 2);

        QTemporaryDir folder;
        Recorded().paths << folder.filePath("Peaks.txt");
        AcceptDialog({{"outputToFile", {}}});
        window->RunCommand("doFitPeaksAsSingleGaussians");
        // The fit moves the peaks to their true centres and keeps their order.
        QCOMPARE(Places(window), QString("150.25,80.50 60.30,80.70"));
        QFile file(folder.filePath("Peaks.txt"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QList<QByteArray> lines = file.readAll().split('\n');
        // A header, two peaks, and the empty piece after the last line break.
        QCOMPARE(lines.size(), 4);
        QCOMPARE(lines[0], QByteArray("IX\tIY\tX-pos\tY-pos\tAmplitude\tSigma\tBaseline\tChi-Square"));
        // IX and IY are the whole pixels the fit began with. The amplitude of 50 is counted from
        // the baseline of 100, whereas the height of the peak in the list is their sum, 150.
        QVERIFY2(lines[2].startsWith("60\t81\t60.3000\t80.7000\t50.0000\t5.0000\t100.0000"), lines[2]);
        QCOMPARE(Heights(window), QString("180.0 150.0"));
        // Emptied first, so that what is compared next can only come from the file. Loading has to
        // add amplitude and baseline again to get 180 and 150.
        PeaksOf(*window)->DeleteAllPeaks();
        Recorded().paths << file.fileName();
        window->RunCommand("doLoadPeaksFromTextFile");
        QCOMPARE(Places(window), QString("150.25,80.50 60.30,80.70"));
        QCOMPARE(Heights(window), QString("180.0 150.0"));

        Recorded().Clear();
        // No fit is good enough for this limit. The peaks must then stay as they are instead of
        // being dropped.
        AcceptDialog({{"maxChiSquare", "1e-30"}, {"noOutput", {}}});
        window->RunCommand("doFitPeaksAsSingleGaussians");
        QCOMPARE(Recorded().messages, QStringList("No peaks were properly fitted"));
        QCOMPARE(PeaksOf(*window)->Count(), 2);
        AcceptDialog({{"maxChiSquare", "10"}, {"outputToTable", {}}});
        window->RunCommand("doFitPeaksAsSingleGaussians");
        auto *const table = dynamic_cast<TTable *>(WindowList.last());
        QVERIFY(table);
        // Rows of the table count from 1 and peaks from 0, so row 2 selects the peak with index 1.
        int row = 2;
        table->Broadcast(Code("sRow"), &row);
        QCOMPARE(PeaksOf(*window)->selectedIndex, 1);
    }

    /// Thresholds are values as Image Control has them.
    void logarithms()
    {
        const auto image = NewImage(64, 64, "Spectrum", [](int x, int y) {
            return 1 + Bell(x, y, 32, 32, 1e10, 1) + Bell(x, y, 20, 32, 1e5, 1) + Bell(x, y, 44, 32, 1e3, 1);
        });
        TImageWindow *const window = Open(image);
        QVERIFY(image->IsLogarithmic());
        // Halfway between ln 1000 ≈ 6.9 and ln 100000 ≈ 11.5 is 9.2, the logarithm of 10000. So
        // the peak of 1000 at x = 44 stays below the threshold, and the other two are found.
        const QString threshold = QString::number(0.5 * (std::log(1e3) + std::log(1e5)));
        AcceptDialog({{"lowerThreshold", threshold}});
        window->RunCommand("doFindPeaks");
        QCOMPARE(Places(window), QString("32.00,32.00 20.00,32.00"));
        // The height is the pixel value itself, 100000 on a background of 1, and not its
        // logarithm.
        QCOMPARE(PeaksOf(*window)->GetPeak(1)->height, 100001.0f);
    }

    void minimaAndSelections()
    {
        const auto image = NewImage(256, 256, "Dark", [](int x, int y) {
            return 100 - Bell(x, y, 60.3, 80.7, 50, 5) - Bell(x, y, 150.25, 80.5, 50, 4);
        });
        TImageWindow *const window = Open(image);
        // Leaves out the dip at x = 60.3. The rectangle reaches far beyond the image, which is 256
        // wide, and must work all the same.
        window->SetSelectionRect({100, 0, 1000, 256});
        AcceptDialog({{"findMinima", {}}, {"useCMRefinement", {}}});
        window->RunCommand("doFindPeaks");
        QCOMPARE(PeaksOf(*window)->Count(), 1);
        QVERIFY(PeaksOf(*window)->minima);
        AcceptDialog({{"noOutput", {}}});
        window->RunCommand("doFitPeaksAsSingleGaussians");
        QCOMPARE(Places(window), QString("150.25,80.50"));
    }

    void pairs()
    {
        // The bells are 7.9 pixels apart and each is 3 wide, so they are fitted as one pair. With
        // the background of 20 their tops are at 80 and 65.
        const auto image = NewImage(100, 100, "Pair", [](int x, int y) {
            return 20 + Bell(x, y, 50.2, 50.4, 60, 3) + Bell(x, y, 58.1, 50.9, 45, 3);
        });
        TImageWindow *const window = Open(image);
        auto peaks = std::make_unique<TPeakList>();
        // Added first and therefore listed second.
        peaks->AddPeak(TPeak(58, 51, 65));
        peaks->AddPeak(TPeak(50, 50, 80));
        ReplacePeaks(*window, std::move(peaks));
        CancelDialog();
        window->RunCommand("doFitPeaksAsDoubleGaussians");
        QCOMPARE(Places(window), QString("50.00,50.00 58.00,51.00"));
        AcceptDialog();
        window->RunCommand("doFitPeaksAsDoubleGaussians");
        QCOMPARE(Places(window), QString("50.20,50.40 58.10,50.90"));
        QCOMPARE(Heights(window), QString("80.0 65.0"));
        auto *const table = dynamic_cast<TTable *>(WindowList.last());
        QVERIFY(table);
        const QTemporaryDir folder;
        // Serves twice: SaveAsText gets the path directly, and doLoadPeaksFromTextFile then takes
        // it as the chosen file. What the table wrote must give the same places and heights when
        // loaded.
        Recorded().paths << folder.filePath("Peaks.csv");
        QVERIFY(table->SaveAsText(Recorded().paths[0]));
        PeaksOf(*window)->DeleteAllPeaks();
        window->RunCommand("doLoadPeaksFromTextFile");
        QCOMPARE(Places(window), QString("50.20,50.40 58.10,50.90"));
        QCOMPARE(Heights(window), QString("80.0 65.0"));
    }

    void markers()
    {
        TImageWindow *const window = Open(TwoPeaks());
        // Puts the peaks back to whole pixels with a height of 0, so that no fit profits from the
        // one before it. The list is replaced each time, which is why PeaksOf() is asked anew.
        const auto begin = [&] {
            auto peaks = std::make_unique<TPeakList>();
            peaks->AddPeak(TPeak(150, 80, 0));
            peaks->AddPeak(TPeak(60, 81, 0));
            ReplacePeaks(*window, std::move(peaks));
        };
        begin();
        FitParabolas(*PeaksOf(*window));
        const TPeak peak = *PeaksOf(*window)->GetPeak(0);
        // A parabola only comes near to the top of a bell, hence the tolerances. Index 0 is the
        // left peak, as it was added last.
        QVERIFY(std::hypot(peak.x - 60.3, peak.y - 80.7) < 0.02 && std::abs(peak.height - 150) < 0.2f);
        begin();
        FitToGaussians(*PeaksOf(*window), TFitTable::kShown);
        QCOMPARE(Places(window), QString("60.30,80.70 150.25,80.50"));
        QCOMPARE(Heights(window), QString("150.0 180.0"));
        begin();
        FitToEllipticalGaussians(*PeaksOf(*window), TEllipses::kOfShownPart, TFitTable::kShown);
        QCOMPARE(Places(window), QString("60.30,80.70 150.25,80.50"));
        QCOMPARE(Heights(window), QString("150.0 180.0"));
        // The image and one table from each of the two Gaussian fits; the parabolas open none.
        QCOMPARE(WindowList.size(), 3);
    }

    /// They have nothing to tell in Info, which must not keep what it told of another image.
    void selectedPeaksLeaveInfoToTheirImage()
    {
        TImageWindow *const window = Open(TwoPeaks());
        auto peaks = std::make_unique<TPeakList>();
        peaks->AddPeak(TPeak(60, 81, 0));
        ReplacePeaks(*window, std::move(peaks));
        DPoint place(60, 81);
        // Changes the point in place, from image to screen coordinates, which the click needs.
        PeaksOf(*window)->ImageToScreen(place);
        // Stands for what another image told. The click must overwrite it, though the peak itself
        // has nothing to tell.
        Recorded().description = "Another";
        QTest::mouseClick(window->Widget(), Qt::LeftButton, {}, place.ToPointF().toPoint());
        QVERIFY(PeaksOf(*window)->IsSelected());
        QVERIFY2(Recorded().description.startsWith("Image:"), qPrintable(Recorded().description));
    }

    void histograms()
    {
        TPeakList peaks;
        for (int i = 0; i < 3; ++i)
            peaks.AddPeak(TPeak(float(i), 0, 5));
        // All three heights are 5, so the range to be divided into bins is empty.
        ShowHistogram(peaks); // of equal heights
        const TRef<TImage> histogram(WindowList.last()->ShownImage());
        QCOMPARE(histogram->name, QString("Histogram of Peaks"));
        QCOMPARE(histogram->width, 3); // two bins and the end of the last

        TListArray<TPeak3D> voxels;
        for (int i = 0; i < 20; ++i) {
            voxels.Append(new TPeak3D);
            // Only value1 differs between the voxels, from 0 to 19.
            voxels.ItemAt(i)->value1 = float(i);
        }
        CancelDialog();
        CreatePeak3DHistograms(voxels);
        // Still just the histogram of the peaks from above.
        QCOMPARE(WindowList.size(), 1);
        AcceptDialog({{"numBins", "1"}}); // refused
        CreatePeak3DHistograms(voxels);
        QCOMPARE(WindowList.size(), 1);
        AcceptDialog({{"numBins", "5"}});
        CreatePeak3DHistograms(voxels);
        QCOMPARE(WindowList.size(), 2); // all phases are the same
        QCOMPARE(WindowList.last()->ShownImage()->name, QString("Histogram of Modulus"));
    }

    void graphs()
    {
        const auto profile = NewImage(200, 1, "Profile", [](int x, int) {
            return 10 + Bell(x, 0, 60.3, 0, 50, 5) + Bell(x, 0, 120.6, 0, 45, 4);
        });
        // One pixel is 0.5 eV along x. This is what adds the two columns in eV to the fit results
        // below.
        profile->SetCalibration(0.5, 1, kElectronVolt);
        auto *const window = new TGraphWindow(profile.Get());
        AcceptDialog();
        RunCommand("doFindPeaks", window);
        // The peak at 121 is the lower of the two and still comes first, being the newer one.
        QCOMPARE(Places(window), QString("121.00,0.00 60.00,0.00"));
        AcceptDialog({{"maxChiSquare", "1e-30"}});
        RunCommand("doFitPeaksAsSingleGaussians", window);
        QCOMPARE(Recorded().messages, QStringList("No peaks were properly fitted"));
        const QTemporaryDir folder;
        Recorded().paths << folder.filePath("Peaks.txt");
        AcceptDialog({{"estimateNumPixelsAcross", "no"}, {"maxChiSquare", "10"}, {"outputToFile", {}}}); // it's grey
        RunCommand("doFitPeaksAsSingleGaussians", window);
        QFile file(folder.filePath("Peaks.txt"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QList<QByteArray> lines = file.readAll().split('\n');
        QVERIFY2(lines[0].endsWith("\tChi-Square\tX (eV)\tFWHM (eV)"), lines[0]);
        // This is the peak at pixel 120.6, not the one at 60.3: 120.6 · 0.5 eV = 60.3 eV. Its
        // width of 4 pixels gives 1.665 · 4 · 0.5 ≈ 3.3302 eV at half height.
        QVERIFY2(lines[1].endsWith("\t60.3000\t3.3302"), lines[1]);
        QCOMPARE(Places(window), QString("120.60,0.00 60.30,0.00"));
        FitParabolas(*PeaksOf(*window));
        // A graph is one pixel high, so there is nothing to fit across it, but the peaks must not
        // get lost.
        QCOMPARE(PeaksOf(*window)->Count(), 2);
        FitToGaussians(*PeaksOf(*window), TFitTable::kShown);
        QCOMPARE(Places(window), QString("120.60,0.00 60.30,0.00"));
    }

    void complexImages()
    {
        const TRef<TImage> real = TwoPeaks();
        // The real part has the two peaks and the other part comes from a new image. The fit of
        // both parts must therefore give the same places and heights as the real image alone.
        const auto wave = TRef<TImage>::Adopt(new TImage(*real, TImage(256, 256)));
        wave->complexDisplayMode = kShowReal;
        wave->modified = false;
        TImageWindow *const window = Open(wave);
        AcceptDialog({{"lowerThreshold", "130"}});
        window->RunCommand("doFindPeaks");
        FitToEllipticalGaussians(*PeaksOf(*window), TEllipses::kOfBothParts, TFitTable::kNone);
        QCOMPARE(Places(window), QString("150.25,80.50 60.30,80.70"));
        QCOMPARE(Heights(window), QString("180.0 150.0"));
    }

    void volumes()
    {
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(40, 40, 40, TArray::kReal));
        // A single bell at (20, 15, 12) with a top of 100. The divisor of 4 is the width of 2
        // squared, so it is equally wide in all three directions.
        for (int z = 0; z < 40; ++z)
            for (int y = 0; y < 40; ++y)
                for (int x = 0; x < 40; ++x)
                    volume->SetVoxel(x, y, z, float(Bell(x, y, 20, 15, 100, 2) * std::exp(-std::pow(z - 12, 2) / 4.0)));
        volume->Show();
        // The volume is worked on through the window of its section, which has to be waited for
        // after Show().
        TImageWindow *const window = WaitFor(volume->SectionImage()->widget);
        AcceptDialog({{"lowerThreshold", "30"}});
        window->RunCommand("doFindPeaks");
        // Peaks found from the section's window belong to the volume, not to the section.
        QVERIFY(volume->peakList);
        QCOMPARE(volume->peakList->Count(), 1);
        // Both thresholds lie above the top of 100, so nothing is found, and the earlier peak has
        // to stay.
        AcceptDialog({{"lowerThreshold", "300"}, {"upperThreshold", "400"}});
        window->RunCommand("doFindPeaks");
        QCOMPARE(volume->peakList->Count(), 1);
        volume->modified = false;
    }
};

TAVRO_TEST(TPeakCommandsTest)
#include "peakcommandstest.moc"
