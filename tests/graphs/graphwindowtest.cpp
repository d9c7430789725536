/*
 * Opens graphs of lines, spectra, profiles and x/y data and checks what they draw, how they read
 * values and what their commands make of them. The helpers build an image, open a graph on it and
 * run commands by name; a command puts its result into a new window at the end of WindowList, from
 * where GraphFrom fetches it. Most checks then read the curves, axes and units in the plot of that
 * graph, or the messages, log and descriptions that Recorded() has collected. Answers to dialogs,
 * file names and numbers have to be supplied before the command that asks for them.
 */
#include "support/imagewindows.h"
#include "support/recordinghost.h"

#include "core/clipboard.h"
#include "core/lists.h"
#include "core/numbers.h"
#include "core/openers.h"
#include "core/report.h"
#include "displayobjects/lattice.h"
#include "displayobjects/linetrace.h"
#include "displayobjects/mask.h"
#include "displayobjects/peaklist.h"
#include "displayobjects/peak.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagefunctions.h"
#include "documents/imagestack.h"
#include "fileformats/peaktext.h"
#include "frame/commands.h"
#include "frame/complexparts.h"
#include "frame/imagecontrolwindow.h"
#include "frame/screen.h"
#include "graphs/graphruler.h"
#include "graphs/graphwindow.h"
#include "graphs/runningchisquarewindow.h"
#include "imagewindow/imageproperties.h"
#include "peaks/markerfits.h"
#include "peaks/table.h"
#include "processing/correlation.h"

#include <QAction>
#include <QComboBox>
#include <QLabel>
#include <QPainter>
#include <QTemporaryDir>

#include <cmath>
#include <functional>

namespace {

// Callers often pass an image made on the spot, so the graph relies on the window holding the
// image after the reference here has gone.
TGraphWindow *OpenGraph(const TRef<TImage> &image)
{
    return static_cast<TGraphWindow *>(OpenGraphWindow(image.Get()));
}

/// The graph that a command opens.
TGraphWindow *GraphFrom(TGraphWindow *window, const char *command)
{
    // Null stands for a command that failed, that opened no window or several, or whose window is
    // no graph. Callers have to check for it before they use the result.
    const int before = WindowList.size();
    if (!window->RunCommand(command) || WindowList.size() != before + 1)
        return nullptr;
    return dynamic_cast<TGraphWindow *>(WindowList.last());
}

// Makes an image with a single row, in which value(x) is called with the number of the sample. The
// sampling is the distance between two samples in the given unit.
template<typename TValue>
TRef<TImage> NewLine(int width, TValue value, float sampling = 1, int unit = kPixels)
{
    const auto line = NewImage(width, 1, "Line", [&](int x, int) { return value(x); });
    line->SetCalibration(sampling, sampling, unit);
    return line;
}

// Drags with the left button in three moves, to a third, two thirds and the whole of the way. A
// move has no button of its own, so the held one is told as the state of the buttons.
void DragOver(QWidget *canvas, const QPoint &from, const QPoint &to, Qt::KeyboardModifiers modifiers = {})
{
    QTest::mousePress(canvas, Qt::LeftButton, modifiers, from);
    for (const QPoint &point : {(2 * from + to) / 3, (from + 2 * to) / 3, to}) {
        QMouseEvent move(QEvent::MouseMove, point, canvas->mapToGlobal(point), Qt::NoButton, Qt::LeftButton, modifiers);
        QApplication::sendEvent(canvas, &move);
    }
    QTest::mouseRelease(canvas, Qt::LeftButton, modifiers, to);
}

} // namespace

class TGraphWindowTest : public QObject {
    Q_OBJECT

private slots:
    // Registered once for all tests: Show() on an image of one of these display types relies on an
    // opener to get its window.
    void initTestCase()
    {
        SetWindowOpener(kPicture, OpenImageWindow);
        for (const int type : {kLines, kArgand, kComplexLines})
            SetWindowOpener(type, OpenGraphWindow);
    }
    // Puts back what the tests share. Closing comes first, so that whatever it records is cleared
    // as well and the next test begins with empty lists.
    void cleanup()
    {
        CloseAll();
        Recorded().Clear();
        SetCurrentTool(kPointerTool);
        ResetClipboard();
    }

    void pixelsAndDataAgree()
    {
        TGraphWindow *const graph = OpenGraph(NewLine(11, [](int x) { return x; }));
        graph->ResizeCanvas(700, 400);
        QCOMPARE(graph->GetViewRect(), QRect(QPoint(69, 39), QPoint(630, 360)));
        double x = 69, y = 39;
        // The 11 values go from 0 to 10. The x axis ends exactly at the first and last sample,
        // while the y axis has 5 % of the span to spare on both sides, from -0.5 to 10.5. Pixels
        // count downwards, so the upper edge of the frame is the greatest y.
        graph->PixelToData(x, y);
        QCOMPARE(x, 0.0);
        QCOMPARE(y, 10.5);
        x = 10, y = -0.5;
        graph->DataToPixel(x, y);
        QCOMPARE(QPointF(x, y), QPointF(630, 360));
    }

    /// Every column of pixels has its part of the curve, also of one with far more samples.
    void curvesAreSeen_data()
    {
        QTest::addColumn<int>("samples");
        QTest::newRow("few") << 7;
        QTest::newRow("many") << 100'003;
    }
    void curvesAreSeen()
    {
        QFETCH(const int, samples);
        // A single sample of 100 over a wave that stays below 30. With 100'003 samples it is
        // number 33334 and shares its column of pixels with many others; drawing just a choice of
        // the samples could lose it.
        const int peak = samples / 3;
        const auto line = NewLine(samples, [&](int x) { return x == peak ? 100 : 20 + 10 * std::sin(9.0 * x / samples); });
        TGraphWindow *const graph = OpenGraph(line);
        graph->plot.curves[0].style.showGrid = false;
        for (const int style : {TGraphStyle::kFilled, TGraphStyle::kLine}) {
            graph->plot.curves[0].style.drawStyle = style;
            const QImage picture = graph->Widget()->grab().toImage();
            // Three pixels inside the frame, so that its own line is not taken for the curve.
            const QRect frame = graph->GetViewRect().adjusted(3, 3, -3, -3);
            const QRgb blue = RGBToColor(TGraphStyle().color).rgb();
            int top = frame.bottom(), columns = 0;
            for (int x = frame.left(); x <= frame.right(); ++x) {
                // Looks down each column for the first pixel in the colour of the curve. A column
                // without one ends at the bottom and isn't counted.
                int y = frame.top();
                while (y < frame.bottom() && picture.pixel(x, y) != blue)
                    ++y;
                columns += y < frame.bottom();
                top = std::min(top, y);
            }
            double x = 0, highest = 100;
            graph->DataToPixel(x, highest);
            // The highest pixel found must be within 2 pixels of where 100 belongs, and more than
            // 90 % of the columns must show the curve.
            QVERIFY(std::abs(top - highest) <= 2);
            QVERIFY(columns > 0.9 * frame.width());
        }
    }

    /// A curve that lies over itself is no denser there.
    /// What takes long is drawn once, until it looks otherwise.
    void manySamplesAreUpToDate()
    {
        const auto line = NewLine(60'000, [](int x) { return std::sin(x / 5000.0); });
        TGraphWindow *const graph = OpenGraph(line);
        const auto picture = [graph] { return graph->Widget()->grab().toImage(); };
        // Turns the values over and tells the plot itself, not the image. Done twice, it gives the
        // old values back, so it can serve as its own way back below.
        const auto turn = [&] {
            line->array *= -1.0f;
            graph->plot.ImageChanged(line.Get(), false);
        };
        TGraphStyle &style = graph->plot.curves[0].style;
        const TAxisRange axis = graph->plot.xAxis;
        const QImage before = picture();
        // Nothing has changed between the two, so a picture that was kept must equal one drawn
        // anew.
        QCOMPARE(picture(), before);
        // Pairs of a change and its way back. Colour, axis and count are written straight into the
        // plot without telling it, so the drawing has to notice by itself that its kept picture is
        // out of date.
        const std::pair<std::function<void()>, std::function<void()>> kChanges[] = {
            {turn, turn},
            {[&] { style.color.red = 1; }, [&] { style.color.red = 0; }},
            {[&] { graph->plot.xAxis.max = 30'000; }, [&] { graph->plot.xAxis = axis; }},
            {[&] { graph->plot.curves[0].count = 40'000; }, [&] { graph->plot.curves[0].count = 60'000; }},
        };
        // A picture kept too long would fail at one of the two checks: after the change it must
        // differ, after the way back it must be the same to the last pixel.
        for (const auto &[change, back] : kChanges) {
            change();
            QVERIFY(picture() != before);
            back();
            QCOMPARE(picture(), before);
        }
    }

    void opacityIsThatOfTheCurve()
    {
        // Samples that jump between 0 and 1 make a line that crosses its own filling in many
        // places, where paint could be laid on twice.
        TGraphWindow *const graph = OpenGraph(NewLine(400, [](int x) { return x % 2; }));
        TGraphStyle &style = graph->plot.curves[0].style;
        style.showGrid = false;
        style.drawStyle = TGraphStyle::kFilledAndLine;
        style.color = {0, 0, 0, 0.4f};
        const QImage picture = graph->Widget()->grab().toImage();
        // Well inside the frame, so that neither the frame nor the ticks count as the darkest
        // place.
        const QRect frame = graph->GetViewRect().adjusted(20, 20, -20, -20);
        int darkest = 255;
        for (int y = frame.top(); y < frame.bottom(); ++y)
            for (int x = frame.left(); x < frame.right(); ++x)
                darkest = std::min(darkest, qGray(picture.pixel(x, y)));
        // Black at 40 % over white leaves 0.6 * 255 = 153. Painted twice in one place it would be
        // 0.36 * 255, about 92.
        QVERIFY(std::abs(darkest - 0.6 * 255) <= 2);
    }

    /// A printer has more dots to an inch, and a painter that enlarges all.
    void textsHaveTheirSizeOnPaper()
    {
        TGraphWindow *const graph = OpenGraph(NewLine(400, [](int x) { return x; }));
        auto *const ruler = new TGraphRuler({100, 100}, graph, {1, 0, 0, 1});
        graph->AddDisplayObject(ruler);
        ruler->secondX = 300;
        // Paints the same number of pixels but claims a finer resolution for them. Fonts with a
        // size in points would grow with it, so the two pictures are equal only if the plot allows
        // for that.
        const auto painted = [graph](double finer) {
            QImage picture(graph->Widget()->size(), QImage::Format_RGB32);
            picture.setDotsPerMeterX(RoundToInt(picture.dotsPerMeterX() * finer));
            picture.setDotsPerMeterY(RoundToInt(picture.dotsPerMeterY() * finer));
            QPainter painter(&picture);
            graph->plot.Paint(&painter);
            // The painter has to be finished with the picture before it is converted.
            painter.end();
            return picture.convertToFormat(QImage::Format_Grayscale8);
        };
        const QImage onScreen = painted(1), onPaper = painted(6);
        // Grey pictures have one byte for each pixel, so comparing width() bytes covers a row
        // without the padding that may follow it.
        for (int y = 0; y < onScreen.height(); ++y)
            QVERIFY(std::equal(onScreen.scanLine(y), onScreen.scanLine(y) + onScreen.width(), onPaper.scanLine(y)));
    }

    void aTransformShowsItsFrequencies()
    {
        // 20 periods in 512 samples of 0.5 nm, which is 256 nm, make a frequency of 20 / 256 =
        // 0.078125 per nm.
        const auto wave = NewLine(512, [](int i) { return 3 * std::cos(TwoPi * 20 * i / 512); }, 0.5f, kNanometre);
        TGraphWindow *const transform = GraphFrom(OpenGraph(wave), "doCommandFFT");
        QVERIFY(transform);
        QCOMPARE(transform->plot.XUnit(), QString("1/nm"));
        QVERIFY(transform->HasCommand("displayImageRealPart"));
        const auto &curve = transform->plot.curves[0];
        for (int i = 0; i < 512; ++i) {
            // The wave stands at its positive and its negative frequency, each with 3 * 512 / 2 =
            // 768. Everywhere else the modulus must be 0.
            const bool isPeak = std::abs(std::abs(curve.x[i]) - 0.078125) < 1e-6;
            QVERIFY(std::abs(curve.y[i] - (isPeak ? 768 : 0)) < 0.01);
        }
        TGraphWindow *const back = GraphFrom(transform, "doCommandIFFT");
        QVERIFY(back);
        QCOMPARE(back->plot.XUnit(), QString("nm"));
        // The way back has to restore the places as well as the values: the graph starts at 0
        // again in steps of 0.5 nm.
        for (int i = 0; i < 512; ++i) {
            QCOMPARE(back->plot.curves[0].x[i], 0.5f * float(i));
            QVERIFY(std::abs(back->plot.curves[0].y[i] - wave->array.Read()[i]) < 1e-4);
        }
    }

    /// Also when a part of the transform is selected, which only limits transforms.
    void spectraHaveTheirFrequencies()
    {
        const auto wave = NewLine(64, [](int i) { return std::cos(TwoPi * 10 * i / 64); }, 1, kPixels);
        TGraphWindow *const graph = OpenGraph(wave), *const transform = GraphFrom(graph, "doCommandFFT");
        QVERIFY(transform);
        // Samples 30 to 49 of the transform. They contain the peak at sample 42, so a modulus cut
        // to this part would have the peak at another index and fewer places.
        transform->SetSelectionRect({30, 0, 50, 1});
        for (TGraphWindow *const spectrum :
             {GraphFrom(graph, "doPowerSpectrum"), GraphFrom(transform, "extractImageModulus")}) {
            QVERIFY(spectrum);
            const auto &curve = spectrum->plot.curves[0];
            // The zero frequency is sample 32 of 64. The search begins behind it, because the
            // negative frequency has a peak of the same height.
            const auto highest = std::max_element(curve.y.begin() + 33, curve.y.end()) - curve.y.begin();
            QCOMPARE(curve.x[highest], 10 / 64.0f);
        }
    }

    /// The first and the last sample and a peak between them, after one command or several.
    void curvesStayInPlace()
    {
        // A narrow peak at sample 12. The second parameter is unused and has a default, so that
        // the same function fills a single line and an image with several rows.
        const auto peak = [](int x, int = 0) { return 10 * std::exp(-0.5 * (x - 12) * (x - 12)); };
        const auto spectrum = NewLine(40, peak, 0.5f, kElectronVolt);
        const auto pair = NewImage(40, 2, "Pair", peak);
        pair->SetCalibration(0.5, 0.5, kElectronVolt);
        pair->displayType = kLines;
        // With steps of 0.5 eV from -20 the 40 samples end at -0.5 and the peak lies at -20 + 6 =
        // -14.
        spectrum->xOrigin = pair->xOrigin = -20;
        // The x of the falling curve runs from 10 down to -9.5 with the peak at 4. That of the
        // uneven one is the square of the index, so it ends at 1521 in a last step of 77 and has
        // the peak at 144.
        const auto x = NewLine(40, [](int i) { return 10 - 0.5 * i; }), uneven = NewLine(40, [](int i) { return i * i; });
        // Indices into graphs, in the same order.
        enum { kSpectrum, kPair, kFalling, kUneven };
        TGraphWindow *const graphs[] = {OpenGraph(spectrum), OpenGraph(pair),
                                        new TGraphWindow("Falling", &x->array, spectrum->array, "eV", "Counts"),
                                        new TGraphWindow("Uneven", &uneven->array, spectrum->array, "mrad", "nm")};
        // The commands of a case run one after another, each on the graph from the one before.
        // Padding to 60 adds 10 samples on each side, for the spectrum 5 eV: -25 to 4.5. Its
        // transform has steps of 1 / 20 eV = 0.05, from -1 to 0.95. Uneven x go on with their
        // first and last step: -10 before and 10 * 77 behind. A transform needs even steps, here
        // 1521 / 39 = 39, and of the places 0, 39, 78, 117, 156 the last is nearest to the peak at
        // 144.
        static const struct {
            int graph;
            QList<const char *> commands;
            double first, last, peak;
            const char *unit;
        } kCases[] = {
            {kSpectrum, {"doSmooth"}, -20, -0.5, -14, "eV"},
            {kSpectrum, {"doOversample"}, -20, -0.25, -14, "eV"},
            {kSpectrum, {"doPad"}, -25, 4.5, -14, "eV"},
            {kSpectrum, {"doAutoCorrelate"}, -10, 9.5, 0, "eV"},
            {kSpectrum, {"doCommandFFT"}, -1, 0.95, 0, "1/eV"},
            {kSpectrum, {"doPowerSpectrum"}, -1, 0.95, 0, "1/eV"},
            {kSpectrum, {"doCommandFFT", "extractImageRealPart"}, -1, 0.95, 0, "1/eV"},
            {kSpectrum, {"doCommandFFT", "doCommandIFFT"}, -20, -0.5, -14, "eV"},
            {kPair, {"doOversample"}, -20, -0.25, -14, "eV"},
            {kPair, {"doPad"}, -25, 4.5, -14, "eV"},
            {kPair, {"doAutoCorrelate"}, -10, 9.5, 0, "eV"},
            {kPair, {"doCommandFFT", "doCommandIFFT"}, -20, -0.5, -14, "eV"},
            {kFalling, {"doSmooth"}, 10, -9.5, 4, "eV"},
            {kFalling, {"doOversample"}, 10, -9.75, 4, "eV"},
            {kFalling, {"doPad"}, 15, -14.5, 4, "eV"},
            {kFalling, {"doAutoCorrelate"}, -10, 9.5, 0, "eV"},
            {kFalling, {"doCommandFFT", "doCommandIFFT"}, -9.5, 10, 4, "eV"},
            {kUneven, {"doOversample"}, 0, 1521 + 77 / 2.0, 144, "mrad"},
            {kUneven, {"doPad"}, -10, 1521 + 10 * 77, 144, "mrad"},
            {kUneven, {"doPowerSpectrum"}, -20 / 1560.0, 19 / 1560.0, 0, "1/mrad"},
            {kUneven, {"doCommandFFT", "doCommandIFFT"}, 0, 1521, 156, "mrad"}, // in steps of 39
        };
        for (const auto &[graph, commands, first, last, place, unit] : kCases) {
            TGraphWindow *window = graphs[graph];
            const int height = graph == kPair ? 2 : 1;
            for (const char *command : commands) {
                // The answer has to be ready before the command runs, since the command opens the
                // dialog and goes on with what it gets. The height keeps the number of rows: 2 for
                // the pair, 1 for the others.
                if (command == QString("doPad"))
                    AcceptDialog({{"width", "60"}, {"height", QString::number(height)}});
                else if (command == QString("doOversample"))
                    AcceptDialog();
                window = GraphFrom(window, command);
                QVERIFY(window);
            }
            // One curve for each row of the source; the two of the pair must not be mixed or
            // joined.
            QCOMPARE(int(window->plot.curves.size()), height);
            for (const auto &curve : window->plot.curves) {
                const double highest = curve.x[std::max_element(curve.y.begin(), curve.y.end()) - curve.y.begin()];
                // The worst of three distances: at the first sample, at the last one and at the
                // peak.
                const double off = std::max({std::abs(curve.x.front() - first), std::abs(curve.x.back() - last),
                                             std::abs(highest - place)});
                // Prints the numbers found before the check below stops the test, since it could
                // tell nothing but that it failed.
                if (!(off < 1e-6 * std::abs(last - first)))
                    qWarning("%d %s: %g ... %g, peak at %g", graph, commands.last(), curve.x.front(), curve.x.back(), highest);
                QVERIFY(off < 1e-6 * std::abs(last - first));
            }
            QCOMPARE(window->plot.XUnit(), QString(unit));
        }
        // The x axis has taken part in the commands above, while the unit of y is still the one
        // given to the window.
        QCOMPARE(graphs[kUneven]->plot.YUnit(), QString("nm"));
        // With 40 samples the shift 0 belongs to index 20, the middle, and must be exactly 0
        // there.
        QCOMPARE(CurveOf(*CrossCorrelate(*spectrum, *spectrum), 0).x[20], 0.0f);
    }

    /// Each by itself; x/y data stay so, and statistics mean y.
    void commandsTakeCurves()
    {
        // A single value at the start of each row, 1, 2 and 3. The transform of such a row has
        // that same modulus at every frequency; a transform over the whole image would mix the
        // rows.
        const TRef<TImage> lines = NewImage(8, 3, "Lines", [](int x, int y) { return x == 0 ? y + 1 : 0; });
        lines->displayType = kLines;
        TGraphWindow *const transform = GraphFrom(OpenGraph(lines), "doCommandFFT");
        QVERIFY(transform);
        QCOMPARE(int(transform->plot.curves.size()), 3);
        TGraphWindow *const back = GraphFrom(transform, "doCommandIFFT");
        QVERIFY(back);
        for (int c = 0; c < 3; ++c) {
            for (const float y : transform->plot.curves[c].y)
                QCOMPARE(y, float(c + 1));
            // The image behind the graph is read here, at one place in each row, and must agree
            // with the curve.
            QCOMPARE(transform->ShownImage()->ValueAt(5, c), float(c + 1)); // what files hold
            QCOMPARE(back->plot.curves[c].y[0], float(c + 1));
        }

        // The x are far from the y, so that a command which takes the wrong column shows at once.
        // The y have the sum 12 and the mean 3.
        const float x[] = {100, 101, 102, 103}, y[] = {1, 2, 3, 6};
        const TArray xs(4, TArray::kReal, x), ys(4, TArray::kReal, y);
        auto *const points = new TGraphWindow("Points", &xs, ys, "eV", "Counts");
        QCOMPARE(points->windowTitle(), points->tagText + " : Points");
        QCOMPARE(points->plot.XUnit(), QString("eV"));
        // Real x/y data have no real part to extract, so the command must not be offered.
        QVERIFY(!points->HasCommand("extractImageRealPart"));
        points->RunCommand("doReportAllStatistics");
        QVERIFY(Recorded().log.contains("Mean = 3.000000") && Recorded().log.contains("Sum = 12.00"));
        QTemporaryDir folder;
        // Answers the question for a file name that the export asks next.
        Recorded().paths << folder.filePath("values.raw");
        points->RunCommand("doExportAs4ByteReal");
        QFile file(folder.filePath("values.raw"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        // The file holds the four y as they lie in memory, without the x and without a header.
        QCOMPARE(file.readAll(), QByteArray(reinterpret_cast<const char *>(y), sizeof y));
        // From 4 to 6 samples one is added on each side. Filled with the mean, the new first
        // sample is 3.
        AcceptDialog({{"width", "6"}, {"padWithMean", ""}});
        TGraphWindow *const padded = GraphFrom(points, "doPad");
        QVERIFY(padded);
        QCOMPARE(padded->plot.curves[0].y[0], 3.0f);
        TGraphWindow *const inverse = GraphFrom(points, "doInvert");
        QVERIFY(inverse);
        // Inverting touches the y alone. The x come through unchanged, and the smallest value, at
        // the start, is now above the greatest, at the end.
        QCOMPARE(inverse->plot.curves[0].x, std::vector<float>(x, x + 4));
        QCOMPARE(inverse->plot.XUnit(), QString("eV"));
        QVERIFY(inverse->plot.curves[0].y[0] > inverse->plot.curves[0].y[3]);

        TGraphWindow *const correlation = GraphFrom(points, "doAutoCorrelate");
        QVERIFY(correlation);
        const auto &shifts = correlation->plot.curves[0];
        // A curve matches itself best without any shift, so the greatest value stands at 0
        // although the x of the points begin at 100.
        QCOMPARE(shifts.x[std::max_element(shifts.y.begin(), shifts.y.end()) - shifts.y.begin()], 0.0f);

        TGraphWindow *const spectrum = GraphFrom(points, "doCommandFFT");
        QVERIFY(spectrum);
        QCOMPARE(spectrum->plot.XUnit(), QString("1/eV"));
        // Index 2 of 4 is the zero frequency, whose value is the sum of the y, 1 + 2 + 3 + 6.
        QCOMPARE(spectrum->plot.curves[0].y[2], 12.0f);
    }

    void aSelectionMeansSamples()
    {
        TGraphWindow *const graph = OpenGraph(NewLine(100, [](int x) { return x; }, 0.5f, kNanometre));
        graph->ResizeCanvas(700, 400);
        // Finds the pixel above a place on the x axis, at the height of y = 20, which lies within
        // the frame.
        const auto pixel = [graph](double x) {
            double y = 20;
            graph->DataToPixel(x, y);
            return QPoint(int(x), int(y));
        };
        SetCurrentTool(kRectangleSelectionTool);
        // Both ends lie midway between two samples, which are 0.5 apart. So 10 is the first sample
        // inside and 19.5 the last, 20 in all. The 50 pixels downwards must not matter.
        DragOver(graph->Widget(), pixel(9.75), pixel(19.75) + QPoint(0, 50));
        QVERIFY(graph->selection);
        QCOMPARE(graph->selection->GetInfoText(), QString("Selection:\n20 samples\nfrom 10\nto 19.5"));
        TGraphWindow *const part = GraphFrom(graph, "doSmooth");
        QVERIFY(part);
        // The command works on the selected samples and keeps their x; the part does not start
        // again at 0.
        QCOMPARE(part->plot.curves[0].x.front(), 10.0f);
        QCOMPARE(part->plot.curves[0].x.back(), 19.5f);

        // The command has brought its own window to the front, so the graph has to come back
        // before it is clicked.
        graph->bringToFront();
        SetCurrentTool(kRectangleSelectionTool);
        // A click without a drag selects nothing and takes the old selection away.
        QTest::mouseClick(graph->Widget(), Qt::LeftButton, {}, pixel(40));
        QVERIFY(!graph->selection);
    }

    void aTraceIsFollowed()
    {
        // The value tells the place: x in the ones and 10 for each row. Along row 50 the profile
        // therefore rises from 510 by 1 for each pixel.
        const auto image = NewImage(200, 100, "Ramp", [](int x, int y) { return x + 10 * y; });
        image->SetCalibration(0.05, 0.05, kNanometre);
        TImageWindow *const window = Open(image);
        auto *const trace = new TLineTrace(QPoint(), image.Get());
        window->AddDisplayObject(trace);
        // Five rows, 48 to 52, are averaged. Their mean is that of row 50, so the expected values
        // are the same as for a thin line.
        trace->penWidth = 5;
        trace->imageStart = {10, 50};
        trace->imageEnd = {110, 50};
        // Besides telling whether the trace can be used, the call brings up its graph: the window
        // is there right afterwards.
        QVERIFY(trace->IsValid());
        const QPointer<TGraphWindow> graph = trace->graphWindow;
        QVERIFY(graph);
        QCOMPARE(graph->windowTitle(), graph->tagText + " : LineTrace Ramp");
        const QStringList text = QString(graph->plot.Text()).split('\n');
        // A heading, 100 samples and the two empty pieces behind the last line breaks.
        QCOMPARE(text.size(), 103);
        QCOMPARE(text[0], QString("X\tY"));
        QCOMPARE(text[1], QString("0.000000\t510.000000"));
        QCOMPARE(text[100], QString("4.950000\t609.000000"));

        // The cursor of the graph marks its place on the image.
        graph->bringToFront();
        // 2.5 nm at 0.05 nm for each pixel is 50 pixels along the trace.
        double x = 2.5, y = 560;
        graph->DataToPixel(x, y);
        QTest::mouseClick(graph->Widget(), Qt::LeftButton, {}, QPoint(int(x), int(y)));
        QVERIFY(trace->marker1.set);
        QVERIFY(std::abs(trace->marker1.position - 50) <= 1);

        const double last = graph->plot.xAxis.max;
        // Half as long, the profile has 50 samples. The axis must shrink with it, and the marker
        // at the old place is taken off.
        trace->imageEnd = {60, 50};
        trace->ComputeProfile();
        QCOMPARE(int(graph->plot.curves[0].x.size()), 50);
        QVERIFY(graph->plot.xAxis.max < last && !trace->marker1.set);

        // Closing the graph is a wish of the user: computing the profile again must not open
        // another. Dragging the trace does, as he is then working with it.
        graph->close();
        QVERIFY(!trace->graphWindow);
        trace->ComputeProfile(); // as after changes of the image
        QVERIFY(!trace->graphWindow);
        QMouseEvent drag(QEvent::MouseMove, {60, 60}, Qt::NoButton, Qt::LeftButton, {});
        trace->MouseMove(&drag, kPointerTool);
        QVERIFY(trace->graphWindow);
        const QPointer<TGraphWindow> second = trace->graphWindow;
        // The trace goes and its graph stays. The graph must forget the trace at once, since
        // placing the cursor would otherwise mark a place on an object that has been removed.
        window->RemoveDisplayObject(trace);
        QVERIFY(second && !second->plot.Trace());
        second->plot.PlaceCursor({200, 200});
    }

    void aProfileLeavesItsLineFree()
    {
        TImageWindow *const window = Open(NewImage(600, 300, "Ramp", [](int x, int y) { return x + 10 * y; }));
        const QRect screen = RoomForWindows();
        // In the middle of the screen, with room for a graph on several sides. One line is nearly
        // level and the other runs straight down, so the free places differ.
        window->move((screen.width() - 600) / 2, screen.height() / 3);
        for (const QPoint &end : {QPoint(550, 120), QPoint(50, 290)}) {
            auto *const trace = new TLineTrace(QPoint(), window->image.Get());
            window->AddDisplayObject(trace);
            trace->imageStart = {50, 100};
            trace->imageEnd = DPoint(end);
            QVERIFY(trace->IsValid());
            // Built from two corners, so that even the upright line is a rectangle one pixel wide
            // that can be intersected.
            const QRect line(window->Widget()->mapToGlobal({50, 100}), window->Widget()->mapToGlobal(end));
            // The frame of the window counts too: a title bar over the line would hide it as well.
            const QRect graph = trace->graphWindow->frameGeometry();
            QVERIFY(screen.contains(graph) && !graph.intersects(line));
        }
    }

    void profilesDontHideEachOther()
    {
        TImageWindow *const window = Open(NewImage(300, 300, "Ramp", [](int x, int y) { return x + 10 * y; }));
        window->move(RoomForWindows().topLeft());
        // Makes a level trace at the given height and returns its graph. IsValid() is called for
        // its effect, which is to open that graph.
        const auto newProfile = [window](double y) {
            auto *const trace = new TLineTrace(QPoint(), window->image.Get());
            window->AddDisplayObject(trace);
            trace->imageStart = {50, y};
            trace->imageEnd = {250, y};
            trace->IsValid();
            return trace->graphWindow;
        };
        TGraphWindow *const first = newProfile(50);
        TGraphWindow *const second = newProfile(100); // has too little room below the first
        // The two may overlap here, but the second must lie at least 20 pixels lower, so that the
        // upper edge of the first can be seen.
        QVERIFY(second->y() >= first->y() + 20);
        // With the second closed and the first only 200 pixels high there is free room again, and
        // the next graph must use it without touching the first.
        second->close();
        first->resize(first->width(), 200);
        QVERIFY(!newProfile(200)->frameGeometry().intersects(first->frameGeometry()));
    }

    /// Steps through stacks and volumes change what lies under the line.
    void aTraceShowsTheShownImage()
    {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        const auto volume = TRef<TImage3D>::Adopt(new TImage3D(32, 32, 3, TArray::kReal));
        for (int i = 0; i < 3; ++i) {
            // Every pixel of an image in the stack has the value of its position, 1 to 3. In the
            // volume the row y = 8, along which the trace runs, has the same values, so one step
            // raises either profile by exactly 1.
            stack->AddImage(new TStackImage(*NewImage(32, 32, "", [i](int, int) { return i + 1; }), stack.Get()));
            for (int x = 0; x < 32; ++x)
                volume->SetVoxel(x, 8, i, float(i + 1));
        }
        stack->Show();
        volume->SetSection(0);
        volume->Show();
        // Stack and volume keep their window under different names; both go through the same
        // steps.
        for (TView *const view : {stack->window, volume->widget}) {
            auto *const window = dynamic_cast<TImageWindow *>(view);
            auto *const trace = new TLineTrace(QPoint(), window->image.Get());
            window->AddDisplayObject(trace);
            LinkListeners(window, trace, Code("chIM"));
            trace->imageStart = {4, 8};
            trace->imageEnd = {24, 8};
            QVERIFY(trace->IsValid());
            // The arrow key is meant to step to the next image here, not to act on a selected
            // trace.
            trace->SetSelected(false);
            const float before = trace->graphWindow->plot.curves[0].y[3];
            QTest::keyClick(window, Qt::Key_Right);
            // Waits for the profile, which may follow the step a little later.
            QTRY_COMPARE(trace->graphWindow->plot.curves[0].y[3], before + 1);
        }
    }

    /// The zero frequency of a spectrum hides nothing, and Image Control offers no scale that the
    /// axes don't have.
    void frequenciesAreSeen()
    {
        // The first sample is the zero frequency and a hundred thousand times as high as the
        // others, which reach 99. Scaled to it, they would be a flat line.
        const auto spectrum = NewLine(100, [](int x) { return x ? x : 1e7; }, 0.01f, kPerPixel);
        spectrum->displayType = kLines;
        spectrum->Show();
        auto *const graph = dynamic_cast<TGraphWindow *>(spectrum->widget);
        // The axis ends a little above 99, the greatest of the other values, until all data are
        // asked for.
        QVERIFY(graph->plot.yAxis.max > 99 && graph->plot.yAxis.max < 110);
        graph->plot.ShowAllData();
        QCOMPARE(graph->plot.yAxis.max, 1e7);
        // With a length as its unit the curve is no spectrum any more. A high first sample is then
        // an ordinary value and has to be on the axis.
        spectrum->SetCalibration(1, 1, kNanometre); // other curves may have a peak there
        spectrum->ShowNews();
        QVERIFY(graph->plot.yAxis.max > 1e7);

        // The control gets the image of the graph. It shows the true maximum of the data, also
        // when the axis leaves it out, and its box for a logarithmic scale can't be used.
        TImageControlWindow control;
        control.SetImage(spectrum.Get(), true);
        const auto *const logScale = control.findChild<QAbstractButton *>("LogScale");
        QVERIFY(!logScale->isEnabled() && !logScale->isChecked());
        QCOMPARE(control.findChild<QLabel *>("maxValue")->text(), QString("1e+07"));
    }

    /// What is drawn over a curve is still there where it goes on far beyond the window.
    void objectsReachFarOutside()
    {
        const auto line = NewLine(4000, [](int x) { return x % 7; });
        TGraphWindow *const graph = OpenGraph(line);
        graph->SetSelectionRect({0, 0, 3000, 1});
        graph->selection->SetSelected(true);
        graph->AddDisplayObject(new TGraphRuler({100, 100}, graph, {}));
        graph->AddDisplayObject(new TLattice({3, 0}, graph, line.Get()));
        // At a span of 1e-12 the end of the selection, 3000 samples away, lies some 1e15 widths of
        // the frame to the right. Such a place fits into no int, so it has to be limited before it
        // becomes a pixel.
        for (const double span : {1e-3, 1e-6, 1e-12}) {
            QVERIFY(graph->plot.xAxis.Take(0, span) && graph->plot.yAxis.Take(0, span));
            const QPoint middle = graph->GetViewRect().center();
            graph->selection->SyncScreenRect();
            // The selection covers the whole view at each span; with an overflow its rectangle
            // could end up beside the middle or turned round.
            QVERIFY(graph->selection->bounds.contains(middle));
            // The picture belongs to the caller. Painting the ruler, the lattice and the selection
            // has only to come to an end here.
            delete graph->RenderToPixmap();
        }
    }

    /// What measures samples stays at them when these get another scale: those of a profile with its
    /// image, or those of a spectrum.
    void rulersFollowTheScale_data()
    {
        QTest::addColumn<bool>("isProfile");
        QTest::newRow("profile") << true;
        QTest::newRow("spectrum") << false;
    }
    void rulersFollowTheScale()
    {
        QFETCH(bool, isProfile);
        const auto image = isProfile ? NewImage(200, 100, "Ramp", [](int x, int y) { return x + 10 * y; })
                                     : NewLine(100, [](int x) { return x * x; });
        image->displayType = isProfile ? kPicture : kLines;
        image->SetCalibration(0.5, 0.5, kAngstrom);
        image->Show();
        // Null for the picture, whose window is no graph. In that case the graph is the one of the
        // trace made below.
        auto *graph = dynamic_cast<TGraphWindow *>(image->widget);
        if (isProfile) {
            auto *const trace = new TLineTrace(QPoint(), image.Get());
            image->widget->AddDisplayObject(trace);
            trace->imageStart = {10, 50};
            trace->imageEnd = {110, 50};
            QVERIFY(trace->IsValid());
            graph = trace->graphWindow;
        }
        auto *const ruler = new TGraphRuler({100, 100}, graph, {});
        graph->AddDisplayObject(ruler);
        // Ruler and lattice store places in the unit of the axis. At 0.5 for each sample, 10 and
        // 25 are the samples 20 and 50, the origin 5 is sample 10, and the vector of 3 spans 6
        // samples.
        ruler->firstX = 10; // sample 20
        ruler->secondX = 25;
        auto *const lattice = new TLattice(QPoint(100, 100), graph, graph->ShownImage());
        graph->AddDisplayObject(lattice);
        lattice->origin.x = 5; // sample 10
        lattice->U.x = 3;
        // The origin and the vector were written directly, so the lattice has to be told before it
        // is used.
        lattice->VectorsChanged();
        graph->plot.MoveCursor(20);
        // At 0.2 nm for each sample the same samples lie elsewhere: the origin at 10 * 0.2 = 2,
        // the vector at 6 * 0.2 = 1.2, the start of the ruler at 20 * 0.2 = 4 and its length at 30
        // * 0.2 = 6. Profile and spectrum both have 100 samples, so the axis ends at 99 * 0.2 =
        // 19.8.
        image->SetCalibration(0.2, 0.2, kNanometre);
        image->ShowNews();
        QCOMPARE(float(lattice->origin.x), 2.0f);
        QCOMPARE(float(lattice->spanU.x), 1.2f);
        QCOMPARE(float(ruler->firstX), 4.0f);
        QCOMPARE(float(ruler->Length()), 6.0f);
        QCOMPARE(ruler->GetInfoText(), QString("Ruler:\nL=6.000 nm(30.0 Px)"));
        QVERIFY(std::abs(graph->plot.xAxis.max - 19.8) < 1e-3);
        // Another unit alone, with the numbers as they are, has to reach the axis too.
        image->TakeScale(WithUnit(*image, "mrad"));
        image->ShowNews();
        QCOMPARE(graph->plot.XUnit(), QString("mrad"));
    }

    /// Also when masks over its transform filter the image, or a command changes it in place.
    void aProfileFollowsTheValues()
    {
        const auto image = NewImage(128, 128, "Wave", [](int x, int y) { return 10 * std::cos(x) + (y == 7); });
        // One pixel far above the rest, right on the line of the trace. It sets the first scale of
        // the graph, which must not remain when the pixel is gone.
        image->SetPixel(60, 50, 1e6f);
        TImageWindow *const window = Open(image);
        auto *const trace = new TLineTrace(QPoint(), image.Get());
        window->AddDisplayObject(trace);
        trace->imageStart = {10, 50};
        trace->imageEnd = {110, 50};
        QVERIFY(trace->IsValid());
        const TPlot &plot = trace->graphWindow->plot;
        // Three conditions: the values are within the limits, the axis covers them, and it is less
        // than twice as long as they need. The last one catches an axis left over from earlier
        // values.
        const auto shows = [&plot](double least, double greatest) {
            return plot.yExtent.min > least && plot.yExtent.max < greatest && plot.yAxis.min <= plot.yExtent.min
                   && plot.yAxis.max >= plot.yExtent.max && plot.yAxis.Span() < 2 * plot.yExtent.Span();
        };
        window->bringToFront();
        // Takes out the single high pixel in place. What is left is the wave between -10 and 10,
        // so the profile fits between -11 and 11.
        window->RunCommand("doRemoveCCDDefects");
        QTRY_VERIFY(shows(-11, 11));

        window->RunCommand("doCommandLinked_Fourier_Transform");
        // The command has brought the transform to the front, and this is how the test gets hold
        // of it.
        TImageWindow *const transform = FrontImageWindow;
        transform->AddDisplayObject(new TSpotMask(transform));
        transform->displayObjects->NewestItem()->SetSelected(true);
        // A mask added by hand has told nobody yet. The notice makes the linked image follow, and
        // with it the profile that lies on that image.
        static_cast<TMask *>(transform->displayObjects->NewestItem())->NotifyChange();
        QVERIFY(shows(-11, 11));
        // The spot was selected above, so this removes it, and the image goes back to its
        // unfiltered state.
        transform->DeleteSelectedObjects();
        QVERIFY(shows(-11, 11));

        *image += 1000;
        // The wave is now between 990 and 1010. The axis has to move there with the values and not
        // just grow to take them in.
        QTRY_VERIFY(shows(980, 1020));
    }

    /// Until it shows another part or scale.
    void aProfileKeepsChosenAxes()
    {
        const auto image = NewImage(128, 128, "Wave", [](int x, int y) { return 2 + std::cos(x * y); });
        TImageWindow *const window = Open(image);
        window->SetSelectionRect({0, 0, 64, 64});
        window->RunCommand("doCommandLinked_Fourier_Transform");
        TImageWindow *const transform = FrontImageWindow;
        // Starts from fresh axes, chooses the lower half of y as a user would, makes the change
        // and lets waiting events run before it compares. Without the events a late reset of the
        // axis would go unnoticed.
        const auto keepsAxes = [](TLineTrace *trace, const std::function<void()> &change) {
            TPlot &plot = trace->graphWindow->plot;
            plot.ResetAxes();
            plot.yAxis.Take(0, plot.yExtent.max / 2);
            const TAxisRange chosen = plot.yAxis;
            change();
            QCoreApplication::processEvents();
            return plot.yAxis == chosen;
        };
        std::vector<TLineTrace *> traces;
        // One trace on the image and one on its transform, in this order: traces[1] is the one on
        // the transform below.
        for (TImageWindow *const under : {window, transform}) {
            auto *const trace = new TLineTrace(QPoint(), under->ShownImage());
            under->AddDisplayObject(trace);
            trace->imageStart = {4, 30};
            trace->imageEnd = {60, 30};
            QVERIFY(trace->IsValid());
            traces.push_back(trace);
        }
        for (TLineTrace *const trace : traces)
            QVERIFY(keepsAxes(trace, [&] { *image *= 1.1f; }));
        // Moving the selection gives the linked transform other values, but the trace on it still
        // shows the same part in the same scale.
        QVERIFY(keepsAxes(traces[1], [&] {
            window->SetSelectionRect({30, 30, 94, 94});
            window->NotifySelectionChange();
        }));
        TPlot &ofTransform = traces[1]->graphWindow->plot;
        // Axes that nobody has chosen follow the values. Ten times the image makes a modulus ten
        // times as high; more than 50 times means that the transform is shown by its square, which
        // grows a hundredfold.
        ofTransform.ResetAxes(); // nobody has chosen these
        const double highest = ofTransform.yAxis.max;
        *image *= 10;
        QCoreApplication::processEvents();
        QVERIFY(ofTransform.yAxis.max > 50 * highest);
        // The phase has a scale of its own, for which limits chosen for another part mean nothing.
        // The same holds for the new sampling and unit given to the image afterwards.
        QVERIFY(!keepsAxes(traces[1], [&] { ShowComplexPart(transform->ShownImage(), kShowPhase); }));
        for (TLineTrace *const trace : traces)
            QVERIFY(!keepsAxes(trace, [&] { image->SetCalibration(0.5 * double(image->samplingX), 1, kAngstrom); }));
    }

    void stacksOfCurves()
    {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        for (int i = 0; i < 3; ++i)
            stack->AddImage(new TStackImage(*NewLine(32, [i](int x) { return x * i; }), stack.Get()));
        stack->Show();
        auto *const graph = dynamic_cast<TGraphWindow *>(stack->window);
        // The description counts positions from 1, while currentIndex counts from 0.
        QVERIFY(graph && Recorded().description.startsWith("ImageStack Position 1\n"));
        QTest::keyClick(graph, Qt::Key_Right);
        QCOMPARE(stack->currentIndex, 1);
        QVERIFY(Recorded().description.startsWith("ImageStack Position 2\n"));
        QCOMPARE(Recorded().changedImage, stack->currentImage);

        // Image Control and Info follow the graph that comes to the front.
        TGraphWindow *const other = OpenGraph(NewLine(32, [](int x) { return x; }));
        // The other graph is in front when the loop begins, so activating the stack first is a
        // real change, and so is going back to the other one. What was recorded is cleared each
        // time, to make sure that the activation has told it.
        for (TGraphWindow *const window : {graph, other}) {
            Recorded().changedImage = nullptr;
            Recorded().description.clear();
            window->activateWindow();
            QTRY_COMPARE(Recorded().changedImage, window->ShownImage());
            QVERIFY(Recorded().description.startsWith(window == graph ? "ImageStack" : "Image:"));
        }

        // It was made, and has no file: one of the two ways to save is there.
        for (const bool isModified : {true, false}) {
            graph->SetModified(isModified);
            // Brings the menu entries up to date as opening the File menu would. Called directly,
            // because no menu is opened here.
            graph->on_actionFileMenuAboutToShow();
            QCOMPARE(graph->MenuAction("actionSave")->isEnabled(), isModified);
            QCOMPARE(graph->MenuAction("actionSave_As")->isEnabled(), !isModified);
        }
    }

    void zoomingAndRulers()
    {
        TGraphWindow *const graph = OpenGraph(NewLine(101, [](int x) { return x; }, 1, kElectronVolt));
        QWidget *const canvas = graph->Widget();
        const TAxisRange all = graph->plot.xAxis;
        SetCurrentTool(kZoomTool);
        // With the zoom tool neither a release without a press nor the right button may change the
        // axis.
        QTest::mouseRelease(canvas, Qt::LeftButton, {}, {200, 200}); // of a press elsewhere
        QTest::mouseClick(canvas, Qt::RightButton, {}, {200, 200});
        QCOMPARE(graph->plot.xAxis.max, all.max);
        const QRect frame = graph->GetViewRect();
        // Drags from the middle of the frame, where x is 50, to the right and down. The dragged
        // part becomes the whole view.
        DragOver(canvas, frame.center(), frame.center() + QPoint(100, 100));
        QVERIFY(std::abs(graph->plot.xAxis.min - 50) < 1 && graph->plot.xAxis.max < 80);
        // A double click leads back to the full range.
        QTest::mouseDClick(canvas, Qt::LeftButton, {}, frame.center());
        QCOMPARE(graph->plot.xAxis.max, all.max);

        SetCurrentTool(kRulerTool);
        const auto pixel = [graph](double x) {
            double y = 50;
            graph->DataToPixel(x, y);
            return QPoint(int(x), int(y));
        };
        // Both ends are given as places on the axis and come back as a length in its unit: from 20
        // to 40 eV.
        DragOver(canvas, pixel(20), pixel(40));
        auto *const ruler = static_cast<TGraphRuler *>(graph->displayObjects->NewestItem());
        QCOMPARE(ruler->GetInfoText(), QString("Ruler:\nL=20 eV"));
        SetCurrentTool(kRulerTool);
        // A click makes no ruler, not even one of length 0.
        QTest::mouseClick(canvas, Qt::LeftButton, {}, pixel(60));
        QCOMPARE(graph->displayObjects->Count(), 1);

        // Of two that overlap, the selected one has its handles at hand.
        SetCurrentTool(kRulerTool);
        // Ends at 40 like the first one, so two handles lie on each other. With the longer one
        // deselected, the drag from there has to take the end of the first.
        DragOver(canvas, pixel(10), pixel(40));
        auto *const longer = static_cast<TGraphRuler *>(graph->displayObjects->NewestItem());
        longer->SetSelected(false);
        ruler->SetSelected(true);
        // The handles are taken hold of a tenth of the frame below its upper edge.
        const QPoint end(pixel(40).x(), frame.top() + frame.height() / 10);
        DragOver(canvas, end, end + pixel(55) - pixel(40));
        // The end went from 40 to 55: the selected ruler now reaches from 20 to 55, and the other
        // still from 10 to 40.
        QCOMPARE(ruler->GetInfoText(), QString("Ruler:\nL=35 eV"));
        QCOMPARE(longer->GetInfoText(), QString("Ruler:\nL=30 eV"));
    }

    /// Whatever part of the curve is seen, and wherever its samples lie.
    /// Neither rulers nor axes follow a click with a shaking hand; a drag loses no pixel.
    void onlyDragsMove()
    {
        // 562 samples on the 562 columns of the frame, 69 to 630, so that ways in pixels and ways
        // on the axis are the same number.
        TGraphWindow *const graph = OpenGraph(NewLine(562, [](int x) { return x; }));
        graph->ResizeCanvas(700, 400); // a sample for each pixel
        QVERIFY(QTest::qWaitForWindowActive(graph));
        QWidget *const canvas = graph->Widget();
        // Drags along y = 71, which is a tenth of the frame's 322 pixels below its upper edge at
        // 39.
        const auto drag = [&](int tool, int from, int to) {
            SetCurrentTool(tool);
            DragOver(canvas, {from, 71}, {to, 71}); // where rulers are
        };
        // A way of 3 pixels is still a click, so neither a ruler nor a selection may come of it.
        drag(kRulerTool, 100, 103);
        QVERIFY(!graph->DisplayObjects() || !graph->DisplayObjects()->Count());
        drag(kRectangleSelectionTool, 100, 103);
        QVERIFY(!graph->CurrentSelection());
        drag(kRulerTool, 100, 200);
        const auto *const ruler = dynamic_cast<TGraphRuler *>(graph->DisplayObjects()->NewestItem());
        // 3 pixels move nothing, 5 and 40 move by their full length. The pixels that were needed
        // to recognise the drag have to be made up for, or 5 would move by less.
        for (const int way : {3, 5, 40}) {
            const double first = ruler->firstX, left = graph->plot.xAxis.min;
            drag(kPointerTool, 150, 150 + way);
            drag(kHandTool, 400, 400 + way);
            QCOMPARE(ruler->firstX, first + (way > 3 ? way : 0));
            // The hand pulls the curve to the right, so the axis starts at a smaller value.
            QCOMPARE(graph->plot.xAxis.min, left - (way > 3 ? way : 0));
        }
    }

    void readingsAreThoseOfSamples()
    {
        const auto line = NewLine(3000, [](int x) { return x; });
        for (const double origin : {0.0, 0.4}) {
            line->xOrigin = float(origin);
            TGraphWindow *const graph = OpenGraph(line);
            // With an origin of 0 and steps of 1 the x are the numbers of the samples; with 0.4
            // they are not.
            QCOMPARE(graph->plot.CountsSamples(), origin == 0);
            auto *const ruler = new TGraphRuler({100, 100}, graph, {1, 0, 0, 1});
            graph->AddDisplayObject(ruler);
            ruler->firstX = 1000.6;
            ruler->secondX = 1201.3;
            const double length = ruler->Length();
            // The ends are read at the nearest samples. With the origin at 0 these are 1001 and
            // 1201, which makes 200; with 0.4 they are 1000.4 and 1201.4, which makes 201.
            QVERIFY(std::abs(length - (origin == 0 ? 200 : 201)) < 1e-3);
            // The length must be the same when just a part of the curve is shown.
            graph->plot.xAxis.Take(995, 1205);
            QCOMPARE(ruler->Length(), length);

            Recorded().description = "Another image"; // the read-out is of this one
            QMouseEvent move(QEvent::MouseMove, {200, 200}, Qt::NoButton, Qt::NoButton, {});
            QApplication::sendEvent(graph->Widget(), &move);
            QVERIFY(Recorded().description.contains(line->name));
            // Takes the display away from the line, so that the next round opens a graph of its
            // own with the other origin.
            line->InvalidateDisplay();
        }
    }

    /// It comes back with another graph of the image.
    void rulersOutliveTheirGraph()
    {
        TGraphWindow *const graph = OpenGraph(NewLine(100, [](int x) { return x; }));
        auto *const ruler = new TGraphRuler({100, 100}, graph, {1, 0, 0, 1});
        graph->AddDisplayObject(ruler);
        // The table takes the place of the graph, and a new graph then that of the table. The
        // ruler has to go with the image both times.
        QVERIFY(graph->RunCommand("doCommandViewAsTable"));
        QVERIFY(WindowList.last()->RunCommand("doCommandViewAsLinePlot"));
        // The closed windows are deleted just here. If the ruler still belonged to its first graph
        // it would go with it, or keep a pointer to it.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        auto *const next = dynamic_cast<TGraphWindow *>(WindowList.last());
        QVERIFY(next && next->NewestOfType(Code("RulR")) == ruler);
        ruler->firstX = 20;
        ruler->secondX = 50;
        QCOMPARE(ruler->Length(), 30.0);
        // Painting makes the ruler use its new graph for the places.
        next->Widget()->grab();
    }

    /// Real parts are no places along the samples.
    void selectionsStayWithTheirPlot()
    {
        const auto wave = NewLine(100, [](int x) { return x; });
        wave->MakeComplex();
        wave->SetCalibration(2, 2, kNanometre);
        wave->xOrigin = 100;
        wave->SetDisplayType(kComplexLines);
        wave->Show();
        auto *const lines = dynamic_cast<TGraphWindow *>(wave->widget);
        QVERIFY(lines);
        // Selects samples 10 to 19 of this plot, where a place on the axis means a sample.
        lines->SetSelectionRect({0, 10, 1, 20});
        QVERIFY(lines->HasCommand("doFindPeaks"));
        QVERIFY(lines->RunCommand("doCommandViewAsArgandPlot"));
        TWindow *const argandPlot = WindowList.last();
        QVERIFY(!argandPlot->HasCommand("doFindPeaks"));
        // In the Argand plot the axis shows real parts, so a selection of samples has no place
        // there. It must be neither shown nor applied to commands.
        QVERIFY(IsShownAsArgandPlot(*wave) && !argandPlot->CurrentSelection());
        // Cutting still counts samples, even while the image is shown this way: 5 samples of 2 nm
        // behind the origin at 100 are 110.
        QCOMPARE(CutCurves(*wave, {5, 0, 20, 1})->xOrigin, 110.0f);
        QVERIFY(argandPlot->RunCommand("doCommandViewAsLinePlot"));
        // The selection was put aside with the line plot and is back with the next one.
        QVERIFY(WindowList.last()->CurrentSelection());
    }

    void theCursorStaysWhenTheCurveChanges()
    {
        const auto line = NewLine(400, [](int x) { return x; });
        TGraphWindow *const graph = OpenGraph(line);
        // Looks along the row through the middle for the first pixel in pure red, the colour of
        // the cursor, and turns it into a place on the axis. Without a cursor the search ends at
        // the right edge of the picture, far from the expected place.
        const auto cursorPlace = [graph] {
            const QImage picture = graph->Widget()->grab().toImage();
            double x = 0, y = graph->GetViewRect().center().y();
            while (x < picture.width() && picture.pixel(int(x), int(y)) != QColor(Qt::red).rgb())
                ++x;
            graph->PixelToData(x, y);
            return x;
        };
        graph->plot.xAxis.Take(100, 200);
        double x = 120, y = 0;
        graph->DataToPixel(x, y);
        graph->plot.PlaceCursor({int(x), 0});
        QVERIFY(std::abs(cursorPlace() - 120) < 0.5);
        line->ShowNewValues(); // shows all of it
        // The whole curve is now shown, so a pixel covers about four times as much of x as before.
        // That is why more error is allowed.
        QVERIFY(std::abs(cursorPlace() - 120) < 1);
    }

    /// Also where the samples of the curves lie unevenly.
    void shiftReadsTheCurveUnderTheMouse()
    {
        // Two level lines at 1 and 3 whose samples lie at 0, 1 and 100. As complex values they
        // carry x in the real and y in the imaginary part.
        const float points[2][6] = {{0, 1, 1, 1, 100, 1}, {0, 3, 1, 3, 100, 3}}; // x and y in turn
        const auto curves = TRef<TImage>::Adopt(new TImage(3, 2, points, 90, kComplex64));
        curves->SetDisplayType(kLines);
        TGraphWindow *const graph = OpenGraph(curves);
        QCOMPARE(int(graph->plot.curves.size()), 2);
        // Around 30 there is no sample near. The curve must be found by the line drawn between
        // samples, not by the closest of them.
        for (const double place : {0.0, 30.0, 90.0})
            for (const int curve : {1, 0}) {
                // Curve 1 comes first at each place, so that every click has to change the active
                // curve and can't succeed by chance.
                double x = place, y = curve ? 3 : 1;
                graph->DataToPixel(x, y);
                QTest::mouseClick(graph->Widget(), Qt::LeftButton, Qt::ShiftModifier, QPoint(int(x), int(y)));
                QCOMPARE(graph->plot.activeCurve, curve);
            }
    }

    void pastedCurvesJoin()
    {
        const auto longer = NewLine(200, [](int x) { return -x; });
        const auto shorter = NewLine(100, [](int x) { return x; }, 0.5f, kNanometre);
        shorter->xOrigin = 7;
        TGraphWindow *const graph = OpenGraph(shorter);
        // The pasted curve has plain pixels for x and so takes over the axis of the graph: sample
        // 2 is at 7 + 2 * 0.5 = 8. It is longer than the first one, and either keeps its own
        // number of samples.
        QVERIFY(graph->plot.Paste(*longer));
        graph->Redraw(); // nothing is lost on the way
        QCOMPARE(int(graph->plot.curves.size()), 2);
        QCOMPARE(graph->plot.curves[0].count, 100);
        QCOMPARE(graph->plot.curves[1].count, 200);
        QCOMPARE(graph->plot.curves[1].x[2], 8.0f);
        QCOMPARE(graph->ShownImage()->name, QString("Line"));
        QCOMPARE(graph->plot.XUnit(), QString("nm"));

        // The tool windows go on with the joined curves.
        longer->Show();
        // The same through the clipboard commands, which also have to tell the tool windows about
        // the joined image.
        dynamic_cast<TGraphWindow *>(longer->widget)->doCommandCopy();
        graph->doCommandPasteInto();
        QCOMPARE(int(graph->plot.curves.size()), 3);
        QVERIFY(Recorded().changedImage == graph->ShownImage() && Recorded().description.startsWith("Image:"));

        auto wave = TRef<TImage>::Adopt(new TImage(100, 1, nullptr, 90, kComplex64));
        // Complex values don't fit among real curves. They are refused with one message, and the
        // graph is left alone.
        QVERIFY(!graph->plot.Paste(*wave));
        QCOMPARE(Recorded().messages.size(), 1);

        const float x[] = {0, 1, 4}, y[] = {1, 2, 3};
        const TArray xs(3, TArray::kReal, x), ys(3, TArray::kReal, y);
        auto *const points = new TGraphWindow("Points", &xs, ys);
        // Next to points with x of their own, the pasted curve keeps its x, 7 + 3 * 0.5 = 8.5, and
        // the points keep theirs.
        QVERIFY(points->plot.Paste(*shorter));
        QCOMPARE(points->plot.curves[1].x[3], 8.5f);
        QCOMPARE(points->plot.curves[0].x[2], 4.0f);
    }

    /// Spectra that were taken with other energies for each sample, and profiles in other units.
    void pastedCurvesKeepTheirX()
    {
        // 50 samples of 0.2 from 300 end at 309.8 in the same unit. From Ångström to nanometres
        // all is divided by 10, which gives 30 to 30.98. Plain pixels take the steps of the graph:
        // -20 + 49 * 0.5 = 4.5.
        static const struct {
            int unit, otherUnit;
            float first, last;
        } kCases[] = {{kElectronVolt, kElectronVolt, 300, 309.8f}, {kNanometre, kAngstrom, 30, 30.98f},
                      {kNanometre, kPixels, -20, 4.5f}}; // which has no x of its own
        for (const auto &[unit, otherUnit, first, last] : kCases) {
            const auto line = NewLine(40, [](int x) { return x; }, 0.5f, unit);
            const auto other = NewLine(50, [](int x) { return -x; }, 0.2f, otherUnit);
            line->xOrigin = -20;
            other->xOrigin = 300;
            TGraphWindow *const graph = OpenGraph(line);
            // The first curve becomes white, and the pasted one must not take this colour over.
            graph->plot.curves[0].style.color = {1, 1, 1, 1};
            const QString unitY = graph->plot.YUnit();
            QVERIFY(graph->plot.Paste(*other));
            QCOMPARE(graph->plot.YUnit(), unitY);
            const auto &old = graph->plot.curves[0], &pasted = graph->plot.curves[1];
            QCOMPARE(old.x[39], -0.5f);
            QCOMPARE(old.count, 40);
            QCOMPARE(pasted.x[0], first);
            QCOMPARE(pasted.x[49], last);
            QCOMPARE(pasted.y[49], -49.0f);
            QVERIFY(pasted.style.color.blue < 0.5); // and can be seen
            // Each curve is written for itself, with its samples, a heading and an empty line.
            QCOMPARE(graph->plot.Text().count('\n'), 2 * 2 + 40 + 50);
            if (otherUnit == kPixels)
                continue;
            // The first curve has samples 0 to 39 and is the chosen one, so nothing of it lies in
            // 40 to 49. The command has to say so instead of opening an empty graph.
            graph->SetSelection(new TSelection(IRect(40, 0, 50, 1), graph)); // where only the other one is
            QVERIFY(!GraphFrom(graph, "doSmooth"));
            QCOMPARE(Recorded().messages, QStringList("The chosen curve has no samples in the selection"));
            Recorded().messages.clear();
        }
        // A profile along a shorter line ends where it does, also for what is made of it.
        TGraphWindow *const profiles = OpenGraph(NewLine(100, [](int) { return 50; }));
        // Joined in one image, the shorter row has places behind its end that hold no measured
        // values.
        QVERIFY(profiles->plot.Paste(*NewLine(60, [](int) { return 70; })));
        Recorded().log.clear();
        QVERIFY(profiles->RunCommand("doReportAllStatistics"));
        // The mean over the samples that exist is (100 * 50 + 60 * 70) / 160 = 57.5. With 40 zeros
        // counted in, it would be 46.
        QVERIFY2(Recorded().log.contains("Mean = 57.5"), qPrintable(Recorded().log));
        const TGraphWindow *const smooth = GraphFrom(profiles, "doSmooth");
        QVERIFY(smooth);
        // Had the filling been smoothed in, values below 50 would appear at the end of the second
        // curve.
        QCOMPARE(smooth->plot.yExtent.min, 50.0);
        QCOMPARE(smooth->plot.curves[1].count, 60);
        const TGraphWindow *const frequencies = GraphFrom(profiles, "doCommandFFT");
        QVERIFY(frequencies);
        // Index 50 is the zero frequency, which holds the sum of the 60 real samples.
        QCOMPARE(frequencies->plot.curves[1].y[50], 60 * 70.0f);
        // Its image goes on as rows of values, with 0 beyond the end.
        TImage &rows = *profiles->ShownImage();
        QVERIFY(!rows.isComplex);
        QCOMPARE(rows.ValueAt(60, 1), 0.0f);
        QVERIFY(!rows.ShownPicture().isNull());
        // The minimum leaves out the places behind the end, which would make it 0.
        QCOMPARE(rows.dataMin, 50.0f);
        // Arithmetic on the whole image must not turn the filling into samples: the first curve
        // still ends at 99, and the least value is 25.
        rows /= 2;
        profiles->Redraw();
        QCOMPARE(profiles->plot.xExtent.max, 99.0);
        QCOMPARE(profiles->plot.yExtent.min, 25.0);
        // A value written behind the end makes the row a full one, because it would otherwise be
        // in the image but not in the graph.
        rows.SetPixel(80, 1, 3); // which nobody would see behind an end
        profiles->Redraw();
        QCOMPARE(profiles->plot.curves[1].count, 100);

        const auto transform = [](int width) {
            const auto line = NewLine(width, [](int x) { return x; });
            line->FFT();
            return line;
        };
        TGraphWindow *const graph = OpenGraph(transform(64));
        QVERIFY(graph->plot.Paste(*transform(64)));
        // Transforms of 64 and 32 samples have different steps of frequency, so they can't share
        // an axis. The one of equal width is taken.
        QVERIFY(!graph->plot.Paste(*transform(32)));
        QCOMPARE(Recorded().messages.size(), 1);
    }

    void aTransformIsReadByItsModulus()
    {
        const auto line = NewLine(8, [](int) { return 2; });
        line->FFT();
        line->Show();
        auto *const graph = dynamic_cast<TGraphWindow *>(line->widget);
        QVERIFY(graph);
        // 8 samples of 2 add up to 16 at the zero frequency, which is index 4.
        QCOMPARE(graph->plot.curves[0].y[4], 16.0f);
        QVERIFY(graph->HasCommand("displayImagePhase") && !graph->HasCommand("doCommandViewAsArgandPlot"));
        // Transformed back in place, the image holds complex samples and no frequencies. The open
        // graph has to offer other commands at once, without being opened again.
        line->IFFT(true);
        QVERIFY(graph->HasCommand("doCommandViewAsArgandPlot"));
        line->SetDisplayType(kArgand);
        // An Argand plot already shows both parts, so there is no phase to choose.
        QVERIFY(!graph->HasCommand("displayImagePhase"));
        // The command opens a new graph of frequencies, which is no Argand plot although its
        // source was shown as one.
        TGraphWindow *const transform = GraphFrom(graph, "doCommandFFT"); // is none any more
        QVERIFY(transform && transform->HasCommand("displayImagePhase"));
    }

    /// In the place of an image window a graph asks and saves as that does.
    void viewAsKeepsChanges()
    {
        const auto image = NewImage(8, 3, "Changed", [](int x, int y) { return x * y; });
        TImageWindow *const window = Open(image);
        // Marks the window as changed. The graph that takes its place must take over this mark, or
        // the change could be lost without a question.
        window->SetModified(true);
        QVERIFY(window->RunCommand("doCommandViewAsLinePlot"));
        QCOMPARE(WindowList.size(), 1);
        auto *const graph = dynamic_cast<TGraphWindow *>(WindowList.first());
        QVERIFY(graph && graph->plot.curves.size() == 3);
        // The answers are used in this order: the first close is cancelled and leaves the graph
        // open, the second one discards the change and goes through.
        Recorded().saveAnswers = {TSaveAnswer::kCancel, TSaveAnswer::kDiscard};
        QVERIFY(!graph->close());
        QVERIFY(graph->close());
        QCOMPARE(Recorded().questions.size(), 2);

        const float x[] = {0, 1}, y[] = {1, 2};
        const TArray xs(2, TArray::kReal, x), ys(2, TArray::kReal, y);
        auto *const points = new TGraphWindow("Points", &xs, ys);
        // Real points have no complex plane to be shown in.
        QVERIFY(!points->HasCommand("doCommandViewAsArgandPlot"));
        points->RunCommand("doCommandCreateLinePlot");
        QCOMPARE(static_cast<TGraphWindow *>(WindowList.last())->plot.curves[0].y[1], 2.0f);
        QVERIFY(points->close());
        // Points that nobody has changed close without a further question, so the number is the
        // same as before.
        QCOMPARE(Recorded().questions.size(), 2);
    }

    void savingTellsWhatWentWrong()
    {
        QTemporaryDir folder;
        TGraphWindow *const graph = OpenGraph(NewLine(2, [](int x) { return x; }));
        // A name with a letter outside ASCII, which has to reach the file system unharmed.
        Recorded().paths << folder.filePath("Kurve ä.txt");
        graph->doCommandSave();
        QFile file(folder.filePath("Kurve ä.txt"));
        QVERIFY(file.open(QIODevice::ReadOnly));
        QCOMPARE(file.readAll(), QByteArray("X\tY\n0.000000\t0.000000\n1.000000\t1.000000\n\n"));
        // A file stands where a folder would have to be, so opening must fail, whatever rights the
        // user has.
        Recorded().paths << file.fileName() + "/below.txt";
        graph->doCommandSave();
        // value() returns an empty text for an index out of range. If no message came at all, the
        // check fails and the program goes on.
        QVERIFY(Recorded().messages.value(Recorded().messages.size() - 1).startsWith("Unable to open file"));
    }

    /// An image may get another size, strange values or no window at any time.
    void survivesItsImage()
    {
        const auto line = NewLine(50, [](int) { return 3; });
        TGraphWindow *const graph = OpenGraph(line);
        // Paints the graph and checks that both axes can still be used. Called after each single
        // step, as a repaint may come between any two of them.
        const auto paints = [graph] {
            const QPixmap picture = graph->Widget()->grab();
            return !picture.isNull() && graph->plot.xAxis.IsUsable() && graph->plot.yAxis.IsUsable();
        };
        QVERIFY(paints());
        // Nothing but undefined, infinite, zero or hugely negative values: from such data alone no
        // sensible range can be taken.
        for (const float value : {NAN, HUGE_VALF, 0.0f, -3e38f}) {
            line->array = value;
            line->ValuesChanged();
            QVERIFY(paints());
            line->ShowNewValues();
            QVERIFY(paints());
            // One ordinary value among the strange ones, so that the range has a single finite
            // value to go by or a very wide span.
            line->array.Write()[7] = 5;
            line->ValuesChanged();
            line->ShowNewValues();
            QVERIFY(paints());
        }
        // The button stays down while the image changes its size and loses its window. The release
        // comes at the very end.
        QTest::mousePress(graph->Widget(), Qt::LeftButton, {}, graph->GetViewRect().center());
        for (const int size : {1, 300}) {
            // The array is replaced by one of 1 or 300 samples in 4 rows. Until ShowNewValues()
            // the plot may still count by the old size, and painting in between must not read
            // beyond the new array.
            line->array = TArray(size, 4, TArray::kReal);
            line->ValuesChanged();
            QVERIFY(paints());
            line->ShowNewValues();
            QCOMPARE(int(graph->plot.curves.size()), 4);
            QVERIFY(paints());
        }
        // Cuts the tie between image and graph. The window still exists, and gets the release
        // without an image behind it.
        line->InvalidateDisplay();
        QVERIFY(!line->widget);
        QTest::mouseRelease(graph->Widget(), Qt::LeftButton, {}, {100, 100});
    }

    /// Peaks lie at the x of their sample.
    void peaksFindTheirPlace()
    {
        const auto line = NewLine(50, [](int x) { return x; }, 0.5f, kElectronVolt);
        line->xOrigin = 100;
        // Sample 10 at 0.5 eV each from 100 is 105.
        QCOMPARE(PeakPlace(OpenGraph(line), 10), 105.0);
        const float x[] = {0, 1, 4}, y[] = {1, 2, 3};
        const TArray xs(3, TArray::kReal, x), ys(3, TArray::kReal, y);
        auto *const points = new TGraphWindow("Points", &xs, ys);
        // With x of their own, sample 2 is read from the column as 4, and sample 0.5 lies midway
        // between 0 and 1.
        QCOMPARE(PeakPlace(points, 2), 4.0);
        QCOMPARE(PeakPlace(points, 0.5), 0.5);

        // The other way round too, where x falls, stays or is missing, and beyond the ends.
        const float none = NAN;
        // Falling places, places with gaps, repeated ones and a column that stands still. Looking
        // up the sample must not rely on rising or different x.
        for (const auto &places :
             {std::vector<float>{9, 7, 5, 3, 1}, {none, 1, none, 5, 7}, {1, 1, 3, 5, 5}, {4, 4, 4}}) {
            const TArray column(int(places.size()), TArray::kReal, places.data());
            const TImage &image =
                *(new TGraphWindow("Places", &column, TArray(column.width, 1, TArray::kReal)))->ShownImage();
            // From x to the sample and back has to give the same x, also at -20 and 20, which lie
            // outside each column.
            for (const double x : {-20.0, 6.0, 20.0})
                QCOMPARE(PlaceOfSample(image, 0, SampleAt(image, 0, x)), x);
        }
    }

    /// Which may have steps of its own, and reach further than the first.
    void peaksAreThoseOfTheActiveCurve()
    {
        // A Gaussian of height 90 on a ground of 10, so its top is at 100. The 12 is the distance
        // at which it has fallen to 1/e.
        const auto spectrum = [](int width, float first, float step, double energy) {
            const auto line = NewLine(
                width, [=](int i) { return 10 + 90 * std::exp(-std::pow((first + i * step - energy) / 12, 2)); }, step,
                kElectronVolt);
            line->xOrigin = first;
            return line;
        };
        // The first curve covers 6200 to 6599 in steps of 1 and the second 6100 to 6997 in steps
        // of 3. The peak at 6930.4 is thus beyond the end of the first curve, and a sample number
        // means another energy on either.
        TGraphWindow *graph = OpenGraph(spectrum(400, 6200, 1, 6404.3));
        QVERIFY(graph->plot.Paste(*spectrum(300, 6100, 3, 6930.4)));
        // Takes graph by reference, because the variable is given another window further down.
        const auto energy = [&graph] { return PeakPlace(graph, PeaksOf(*graph)->GetPeak(0)->x); };
        for (const int curve : {1, 0}) {
            const double expected = curve == 0 ? 6404.3 : 6930.4;
            graph->plot.SetActiveCurve(curve);
            AcceptDialog();
            graph->RunCommand("doFindPeaks");
            QCOMPARE(PeaksOf(*graph)->Count(), 1);
            // Finding gives the place to about a sample, at most 1.5 off in steps of 3. The fit
            // has to come within 0.01.
            QVERIFY2(std::abs(energy() - expected) < 1.5, qPrintable(QString::number(energy())));
            FitToGaussians(*PeaksOf(*graph), TFitTable::kShown);
            QVERIFY2(std::abs(energy() - expected) < 0.01, qPrintable(QString::number(energy())));
            // Full width at half maximum of this shape: 2 * sqrt(ln 2) * 12, about 19.98 in the
            // unit of the axis and not in samples.
            QVERIFY(std::abs(WindowList.last()->ShownImage()->ValueAt(3, 0) - 2 * std::sqrt(std::log(2)) * 12) < 0.01);

            // The markers stay where they are while another curve is read.
            const TPeak before = *PeaksOf(*graph)->GetPeak(0);
            // Peaks are stored in samples of the active curve. When another one becomes active
            // they are converted, so that the energy stays. Three steps of the first curve are one
            // of the second, so a width gets a third or three times the number.
            graph->plot.SetActiveCurve(1 - curve);
            QVERIFY(std::abs(energy() - expected) < 0.01);
            QVERIFY(std::abs(PeaksOf(*graph)->GetPeak(0)->width / before.width - (curve == 0 ? 1 / 3.0 : 3)) < 0.01);
            graph->plot.SetActiveCurve(curve);
            // Going there and back must return the old number and not let errors add up.
            QVERIFY(std::abs(PeaksOf(*graph)->GetPeak(0)->x - before.x) < 1e-6);
            PeaksOf(*graph)->SnapToPixelMaxima();
            // After snapping to the samples the height is read from the active curve and must be
            // close to its top of 100.
            QVERIFY(PeaksOf(*graph)->GetPeak(0)->height > 95);
        }

        // A selection reaches wherever a curve does, and stays there with others.
        graph->plot.SetActiveCurve(1);
        const double left = 6900, right = 6960;
        // Makes a selection first and then writes its edges as fractions of a sample. The 0.5 is
        // there because a sample reaches half a step to either side of its place.
        const auto select = [&] {
            const TSampleAxis axis = SelectionAxis(*graph->ShownImage());
            graph->SetSelectionRect({0, 0, 1, 1});
            graph->selection->imageRect.left = (left - axis.first) / axis.step + 0.5;
            graph->selection->imageRect.right = (right - axis.first) / axis.step + 0.5;
        };
        select();
        for (int i = 0; i < 2; ++i) {
            const IRect samples = *SelectedRect(*graph);
            // On the second curve sample 267 is at 6100 + 3 * 267 = 6901, the first one above
            // 6900. The right edge is exclusive: 286, at 6958, is the last one inside.
            QCOMPARE(samples.left, 267);
            QCOMPARE(samples.right, 287);
            QVERIFY2(graph->selection->GetInfoText().contains("from 6901\nto 6958"),
                     qPrintable(graph->selection->GetInfoText()));
            const TGraphWindow *const part = GraphFrom(graph, "doSmooth"); // without the first curve
            // The first curve ends at 6599 and has nothing in the selection, so the first round
            // gives one curve. The one pasted at the end of that round reaches from 5000 to 7495,
            // so the second round gives two.
            QCOMPARE(part->plot.curves.size(), size_t(1 + i));
            QCOMPARE(part->plot.curves[0].x.front(), 6901.0f);
            QVERIFY(part->plot.xExtent.min >= left && part->plot.xExtent.max <= right);
            // Pasting a curve with other steps and another start must not shift the selection,
            // which the next round checks again.
            graph->plot.Paste(*spectrum(500, 5000, 5, 6000));
        }

        // Another window for the same curves begins with the first one.
        const double before = energy();
        QVERIFY(graph->RunCommand("doCommandViewAsTable"));
        QVERIFY(WindowList.last()->RunCommand("doCommandViewAsLinePlot"));
        graph = static_cast<TGraphWindow *>(WindowList.last());
        // The new window makes the first curve the active one. The markers were counted on the
        // second curve, so they have to be converted on the way.
        QVERIFY(std::abs(energy() - before) < 0.01);

        // So does an image without the active one.
        graph->plot.SetActiveCurve(1);
        // The new image has a single curve, so the active one no longer exists. The markers must
        // go over to the curve that is left, at the same energy.
        graph->SetShownImage(spectrum(400, 6200, 1, 6404.3).Get());
        QVERIFY(std::abs(energy() - before) < 0.01);
    }

    void stepsThroughAStackOfLines()
    {
        const auto stack = TRef<TImageStack>::Adopt(new TImageStack);
        // The values are the index times the position, so sample 7 of the second image is 14.
        for (int i = 1; i <= 3; ++i)
            stack->AddImage(new TStackImage(*NewLine(8, [i](int x) { return i * x; }), stack.Get()));
        stack->SetName("Series");
        stack->Show();
        auto *const graph = dynamic_cast<TGraphWindow *>(stack->window);
        QVERIFY(graph);
        QTest::keyClick(graph->Widget(), Qt::Key_Right);
        QCOMPARE(stack->currentIndex, 1);
        QCOMPARE(graph->plot.curves[0].y[7], 14.0f);
        QCOMPARE(graph->windowTitle(), graph->tagText + " : Series");
        TGraphWindow *const inverse = GraphFrom(graph, "doInvert");
        QVERIFY(inverse);
        // The command takes the whole stack and not just the shown line: the new graph shows a
        // member of another stack with three images.
        const auto *const member = dynamic_cast<TStackImage *>(inverse->ShownImage());
        QVERIFY(member && member->stack->Count() == 3);
        graph->close();
        // The stack has to forget its window when this closes, as it outlives it here.
        QVERIFY(!stack->window);
    }

    /// Both dialogs write each change at once.
    void stylesChangeAtOnce()
    {
        const auto lines = NewImage(20, 3, "Lines", [](int x, int y) { return x * y; });
        TGraphWindow *const graph = OpenGraph(lines);
        graph->plot.SetActiveCurve(2);
        QContextMenuEvent menu(QContextMenuEvent::Mouse, {200, 200}, graph->Widget()->mapToGlobal({200, 200}));
        QApplication::sendEvent(graph->Widget(), &menu);
        auto *const dialog = graph->findChild<QDialog *>("TGraphOptionsWindow");
        QVERIFY(dialog && dialog->isVisible());
        // The dialog edits the active curve 2. The style of curve 1 must stay as it was.
        dialog->findChild<QAbstractButton *>("drawPoints")->click();
        QCOMPARE(graph->plot.curves[2].style.drawStyle, int(TGraphStyle::kPoints));
        QCOMPARE(graph->plot.curves[1].style.drawStyle, int(TGraphStyle::kLine));
        // Replaces the text key by key, since the dialog acts on each change and not on a button
        // at the end.
        const auto type = [dialog](const char *name, const QString &text) {
            auto *const edit = dialog->findChild<QLineEdit *>(name);
            edit->selectAll();
            QTest::keyClicks(edit, text);
        };
        // A comma is read as the decimal sign, which gives the 5.5 checked below.
        type("xMin", "5,5");
        type("yMax", "-200"); // below the minimum
        // Set past the dialog, with more digits than a field would show. Typing into another field
        // must not write the rounded text of this one back.
        const double last = graph->plot.xAxis.max = 19.123456789;
        type("yMin", "-7");
        QCOMPARE(graph->plot.yAxis.min, -7.0);
        QCOMPARE(graph->plot.xAxis.max, last);
        type("opacityValue", "50");
        QCOMPARE(graph->plot.xAxis.min, 5.5);
        // The refused -200 must not be taken later either, although the minimum has become -7. The
        // greatest value is 19 * 2 = 38.
        QVERIFY(graph->plot.yAxis.max > 38);
        type("xMin", "30"); // beyond the old maximum
        QCOMPARE(graph->plot.xAxis.min, 5.5);
        // 30 had to wait, as it lies beyond the old maximum of about 19.1. With 50 as the new
        // maximum the two make a range and are taken together.
        type("xMax", "50");
        QCOMPARE(graph->plot.xAxis, (TAxisRange{30, 50}));
        type("opacityValue", "500"); // of which 50 was allowed
        type("opacityValue", "50");
        QCOMPARE(graph->plot.curves[2].style.color.alpha, 0.5f);
        // The slider beside a field that is being typed changes it too.
        dialog->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(dialog));
        auto *const opacity = dialog->findChild<QLineEdit *>("opacityValue");
        opacity->setFocus();
        // The field needs the real focus, because what counts is how the dialog treats a field in
        // which the user is typing.
        QTRY_VERIFY(opacity->hasFocus());
        type("opacityValue", "40");
        dialog->findChild<QSlider *>("opacitySlider")->setValue(70);
        QCOMPARE(opacity->text(), QString("70"));
        QVERIFY(graph->plot.Paste(*lines)); // under the open dialog
        // Three curves more. The list for choosing a curve has to grow while the dialog is open.
        QCOMPARE(dialog->findChild<QComboBox *>("switchGraph")->count(), 6);

        TGraphWidget pane;
        TGraphStyle style;
        pane.SetImage(lines.Get());
        // Here a style is edited for a graph that is no window of its own: the choice goes to all
        // its curves and also into the variable passed in.
        EditGraphStyle(pane, style);
        pane.findChild<QAbstractButton *>("graphStyleCrosses")->click();
        for (const auto &curve : pane.plot.curves)
            QCOMPARE(curve.style.markerKind, int(TGraphStyle::kCrosses));
        QCOMPARE(style.markerKind, int(TGraphStyle::kCrosses));
        // A graph built from single points without an image. Copying has to make an image from
        // them, 3 wide and 2 high, without giving the graph one.
        TGraphWidget list;
        for (int i = 0; i < 3; ++i)
            list.AddPoint(i, 2 * i);
        list.plot.Copy();
        const auto *const copied = static_cast<TImage *>(InternalClipboard.OldestItem());
        QCOMPARE(QSize(copied->width, copied->height), QSize(3, 2));
        QVERIFY(!list.ShownImage());
        const auto plotted = TRef<TImage>::Adopt(new TImage(*copied));
        // The copied image can be opened as a graph again and gives back the last y, 2 * 2.
        QCOMPARE(OpenGraph(plotted)->plot.curves[0].y[2], 4.0f);

        pane.resize(500, 300);
        QCOMPARE(pane.GetViewRect(), QRect(QPoint(50, 27), QPoint(450, 267)));
        pane.grab();
    }

    void chiSquareGrows()
    {
        const QPointer<TRunningChiSquareWindow> window = new TRunningChiSquareWindow;
        window->show();
        auto *const pane = window->findChild<TChiSquareGraphWidget *>();
        // The limits cut to whole numbers, which is enough to see the axes grow.
        const auto range = [pane] {
            const TPlot &plot = pane->plot;
            return QVector<int>{int(plot.xAxis.min), int(plot.xAxis.max), int(plot.yAxis.min), int(plot.yAxis.max)};
        };
        window->addPoint(1, 5);
        window->addPoint(2, 4);
        // The x axis reaches beyond the last point, to 9, so that it need not grow with each new
        // one. The point at 10 exceeds it and extends it to 14, while y still has room.
        QCOMPARE(range(), QVector<int>({1, 9, 0, 6}));
        window->addPoint(10, 3);
        QCOMPARE(range(), QVector<int>({1, 14, 0, 6}));
        pane->grab();
        // Stopping sets a flag shared by the whole program. It has to be cleared here, or later
        // work would take it for its own.
        window->stop();
        QVERIFY(StopFlag);
        StopFlag = false;
        window->close();
        // A closed window is deleted by a posted event, which has to be delivered before the
        // check.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QVERIFY(!window);
    }

    /// Fitted lines stay in samples for scripts; beside them stands what the axis tells.
    void linesAreReadOffTheAxis()
    {
        // The top lies at sample 123.4, which on the axis is 8000 + 123.4 * 0.5 = 8061.7 eV. The
        // half width is 2 * sqrt(ln 2) * 8 * 0.5 = 6.66 eV.
        const auto spectrum = NewLine(400, [](int x) { return 100 * std::exp(-std::pow((x - 123.4) / 8, 2)); });
        spectrum->unitX = "eV";
        spectrum->samplingX = 0.5f;
        spectrum->xOrigin = 8000;
        TGraphWindow *const graph = OpenGraph(spectrum);
        auto list = std::make_unique<TPeakList>();
        // A first guess at the nearest whole sample, from which the fit has to find the fraction.
        list->AddPeak({123, 0, 100});
        ReplacePeaks(*graph, std::move(list));
        TPeakList &peaks = *PeaksOf(*graph);
        // Sample 123 stands at 8061.5 on the axis. The click on it reports both numbers.
        double x = 8061.5, y = 100;
        graph->DataToPixel(x, y);
        QTest::mouseClick(graph->Widget(), Qt::LeftButton, {}, QPoint(int(x), int(y)));
        QVERIFY2(Recorded().log.contains("Peak at (123.00, 0.00) : 100.00, X (eV) = 8061.50"), qPrintable(Recorded().log));
        FitToGaussians(peaks, TFitTable::kShown);
        auto *const table = dynamic_cast<TTable *>(WindowList.last());
        QVERIFY(table);
        QStringList cells, titles;
        for (int column = 0; column < 4; ++column) {
            cells << table->CellText(0, column);
            titles << table->ColumnTitle(column);
        }
        // The cells mix two scales: the first and third are in samples, the second and fourth in
        // eV.
        QCOMPARE(cells, QStringList({"123.0", "8061.7", "123.4", "6.660"}));
        QCOMPARE(titles, QStringList({"IX", "X (eV)", "X-Pos", "FWHM (eV)"}));

        const QTemporaryDir folder;
        const QString path = folder.filePath("lines.txt");
        QVERIFY(peaks.SaveToFile(path, 0));
        QFile file(path);
        QVERIFY(file.open(QIODevice::ReadOnly));
        // The first columns are in samples and come before those in the unit of the axis, so
        // readers that take the first three are not misled.
        QCOMPARE(file.readLine(), QByteArray("X\tY\tIntensity\tX (eV)\tFWHM (eV)\n"));
        const QList<QByteArray> line = file.readLine().trimmed().split('\t');
        QCOMPARE(line.size(), 5);
        QVERIFY(std::abs(line[3].toDouble() - 8061.7) < 0.01 && std::abs(line[4].toDouble() - 6.66) < 0.01);
        // Reads the file back twice, first as written by the list and then as written by the table
        // over the same path. Both must give samples for x, not energies.
        for (const bool isTable : {false, true}) {
            QVERIFY(!isTable || table->SaveAsText(path));
            const TRef<TImage> read = ReadPeakList(path);
            QVERIFY(read && std::abs(read->PixelValue(0, 0) - 123.4) < 0.01 && read->PixelValue(1, 0) == 0);
            QVERIFY(std::abs(read->PixelValue(2, 0) - peaks.GetPeak(0)->height) < 0.01);
        }

        // Fitted on another curve, a marker moves there.
        TImage half(*spectrum);
        // A copy at half the height. Fitted there, the same marker has to come down from 100 to
        // 50.
        half *= 0.5f;
        QVERIFY(graph->plot.Paste(half));
        graph->plot.SetActiveCurve(1);
        FitToGaussians(peaks, TFitTable::kNone);
        QVERIFY(std::abs(peaks.GetPeak(0)->height - 50) < 0.1);
    }

    /// A lattice on a graph is a row of points along x, in units of the axis.
    void latticeFitsPeaks()
    {
        // A spike at every 20th sample, beginning with 7. In steps of 0.5 this is a lattice with a
        // distance of 10 and its origin at 3.5.
        TGraphWindow *const graph = OpenGraph(NewLine(200, [](int x) { return x % 20 == 7; }, 0.5));
        auto peaks = std::make_unique<TPeakList>();
        for (int i = 0; i < 9; ++i)
            peaks->AddPeak({7 + 20.0f * i, 0, 1});
        ReplacePeaks(*graph, std::move(peaks));
        QVERIFY(graph->RunCommand("doAddLattice"));
        // Starts at sample 20 and so leaves out the first peak, at 7. The origin has to come out
        // right from the others.
        graph->SetSelectionRect({20, 0, 200, 1});
        graph->selection->imageRect.bottom = 0.4; // it selects samples, whatever their values
        // The start is a little wrong on purpose, 10.05 instead of 10, so that there is something
        // to fit.
        AcceptDialog({{"ux", "10.05"}, {"ox", "3.5"}});
        QVERIFY(graph->RunCommand("doFitLattice"));
        const TLattice *const lattice = LatticeOf(*graph);
        QVERIFY(lattice);
        QVERIFY(std::abs(lattice->U.x - 10) < 1e-4);
        QVERIFY(std::abs(lattice->origin.x - 3.5) < 1e-4);
        // Takes the activation away and gives it back, because the description is written when the
        // graph becomes active. It must be that of the selected lattice.
        QApplication::setActiveWindow(nullptr); // as behind the dialog
        Recorded().description.clear();
        QApplication::setActiveWindow(graph);
        QVERIFY2(Recorded().description.startsWith("Lattice"), qPrintable(Recorded().description));
        // The distance that the next command asks for. All peaks lie on the lattice, so none of
        // them is kept.
        Recorded().numbers = {0.1};
        QVERIFY(graph->RunCommand("doKeepPeaksNotAtLattice"));
        QCOMPARE(PeaksOf(*graph)->Count(), 0);
        // A list without peaks must still be shown without trouble.
        ShowPeaksInTable(*PeaksOf(*graph));
        // The lattice is selected, so the key removes it, and the description goes back to that of
        // the image.
        QTest::keyClick(graph, Qt::Key_Delete);
        QVERIFY(!LatticeOf(*graph));
        QVERIFY2(Recorded().description.startsWith("Image:"), qPrintable(Recorded().description));
    }
};

TAVRO_TEST(TGraphWindowTest)
#include "graphwindowtest.moc"
