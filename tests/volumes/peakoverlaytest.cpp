#include "displayobjects/peak.h"
#include "documents/image3d.h"
#include "support/test.h"

#include <QImage>
#include <QPainter>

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
        QImage picture(80, 80, QImage::Format_RGB32);
        picture.fill(Qt::white);
        QPainter painter(&picture);
        section->DrawImageAt(&painter, {0, 0, 80, 80}, false);
        return picture.pixelColor(x, y);
    };
    QCOMPARE(colourAt(20, 20), QColor(Qt::red));
    QCOMPARE(colourAt(60, 20), QColor(Qt::red));
    QCOMPARE(colourAt(54, 14), QColor(Qt::green));

    volume->peaksAtCurrentDepth = true; // halves round away from zero
    QVERIFY(colourAt(20, 20) != QColor(Qt::red));
    QCOMPARE(colourAt(60, 20), QColor(Qt::red));
    volume->showPeaks = false;
    QVERIFY(colourAt(60, 20) != QColor(Qt::red));
}

TAVRO_TEST(TPeakOverlayTest)
#include "peakoverlaytest.moc"
