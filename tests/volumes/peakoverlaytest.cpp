/*
 * Draws a section of a volume with two peaks over it and looks for the colours of their markers.
 * The same section image is drawn again after each change of a setting, so the checks build on one
 * another and their order matters.
 */
#include "displayobjects/peak.h"
#include "documents/image3d.h"
#include "support/test.h"

#include <QImage>
#include <QPainter>

#include <cmath>

/// The peaks of a volume over the picture of its current section.
class TPeakOverlayTest : public QObject {
    Q_OBJECT
private slots:
    void marks();
};

void TPeakOverlayTest::marks()
{
    const auto volume = TRef<TImage3D>::Adopt(new TImage3D(40, 40, 4, TArray::kReal));
    auto *const peaks = new TListArray<TPeak3D>;
    peaks->Append(new TPeak3D(10, 10, 2.49f));
    peaks->Append(new TPeak3D(30, 10, 2.5f));
    peaks->ItemAt(1)->selected = true;
    volume->SetPeakList(peaks);
    TSectionImage *const section = volume->SectionImage();
    volume->SetSection(3);

    const auto colourAt = [&](int x, int y) {
        // The 40 voxels fill 80 pixels, so the peak at (10, 10) has its middle at 21.
        QImage picture(80, 80, QImage::Format_RGB32);
        picture.fill(Qt::white);
        QPainter painter(&picture);
        section->DrawImageAt(&painter, {0, 0, 80, 80}, false);
        return picture.pixelColor(x, y);
    };
    QCOMPARE(colourAt(20, 20), QColor(Qt::red));
    QCOMPARE(colourAt(60, 20), QColor(Qt::red));
    // Green shows around the second peak only because it is selected.
    QCOMPARE(colourAt(54, 14), QColor(Qt::green));

    // At any zoom a marker has its middle in that of its pixel.
    for (const double zoom : {1.0, 15.0, 16.0}) {
        QImage picture(int(40 * zoom), int(40 * zoom), QImage::Format_RGB32);
        QPainter painter(&picture);
        section->DrawImageAt(&painter, picture.rect(), false);
        QRect marker;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width() / 2; ++x)
                if (picture.pixelColor(x, y) == QColor(Qt::red))
                    marker |= QRect(x, y, 1, 1);
        // QRectF keeps the half pixel that QRect::center() would round away.
        const QPointF off = QRectF(marker).center() - QPointF(10.5, 10.5) * zoom;
        QVERIFY(std::abs(off.x()) <= 0.5 && std::abs(off.y()) <= 0.5);
    }

    // 2.49 rounds to 2 and 2.5 to 3, so section 3 keeps only the second peak.
    volume->peaksAtCurrentDepth = true; // halves round away from zero
    QVERIFY(colourAt(20, 20) != QColor(Qt::red));
    QCOMPARE(colourAt(60, 20), QColor(Qt::red));
    volume->voxels.ConvertToReciprocalSpaceStorage();
    volume->ContentChanged();
    volume->SetSection(1); // which stands where 3 stood
    QCOMPARE(colourAt(60, 20), QColor(Qt::red));
    volume->showPeaks = false;
    QVERIFY(colourAt(60, 20) != QColor(Qt::red));
}

TAVRO_TEST(TPeakOverlayTest)
#include "peakoverlaytest.moc"
