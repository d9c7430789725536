#include "core/lists.h"
#include "core/openers.h"
#include "core/programstate.h"
#include "displayobjects/selection.h"
#include "documents/image3d.h"
#include "documents/imagestack.h"
#include "fileformats/mrc.h"
#include "imagewindow/commands.h"
#include "imagewindow/imagewindow.h"
#include "support/recordinghost.h"
#include "support/test.h"

#include <QDialog>
#include <QRadioButton>
#include <QSettings>
#include <QTemporaryDir>
#include <QTimer>

#include <cmath>

namespace {

TRef<TImage> NewImage(int width, int height, const std::function<float(int x, int y)> &value)
{
    auto image = TRef<TImage>::Adopt(new TImage(width, height));
    float *pixel = image->array.Write();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *pixel++ = value(x, y);
    image->name = "Source";
    return image;
}

TImageWindow *Open(const TRef<TImage> &image)
{
    image->Show();
    return dynamic_cast<TImageWindow *>(image->widget);
}

void CloseAll()
{
    while (WindowList.Count() > 0)
        static_cast<TWindow *>(WindowList.ItemAt(0))->close();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

/// Answers the next dialog: presses the named buttons, then OK; without any, Cancel.
void Answer(const QStringList &buttons)
{
    QTimer::singleShot(0, [buttons] {
        auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (!dialog)
            return;
        for (const QString &name : buttons)
            dialog->findChild<QAbstractButton *>(name)->click();
        dialog->done(buttons.isEmpty() ? QDialog::Rejected : QDialog::Accepted);
    });
}

/// Runs a command and gives the image that it has opened, or none.
TImage *Result(TImageWindow *window, const char *command)
{
    const int before = WindowList.Count();
    if (!window->RunCommand(command) || WindowList.Count() == before)
        return nullptr;
    return FrontImageWindow->image.Get();
}

} // namespace

/// What the commands of an image window make of each kind of image.
class TImageCommandsTest : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { SetWindowOpener(kPicture, OpenImageWindow); }
    void init() { Recorded().Clear(); }
    void cleanup() { CloseAll(); }

    void transformsAWaveAndBack()
    {
        const auto wave = NewImage(
            512, 512, [](int x, int) { return float(10 + 3 * std::cos(2 * M_PI * 16 * x / 512)); });
        TImage *const transform = Result(Open(wave), "doCommandFFT");
        QVERIFY(transform);
        QCOMPARE(transform->name, QString("Fourier Transform of Source"));
        QCOMPARE(transform->unitX, QString("1/Pixels"));
        for (int y = 0; y < 512; ++y) {
            for (int x = 0; x < 512; ++x) {
                const int u = std::abs(x - 256);
                const double expected = y != 256 ? 0 : u == 0 ? 2'621'440 : u == 16 ? 393'216 : 0;
                QVERIFY(std::abs(transform->GetModulusAt(x, y) - expected) < 0.5);
            }
        }

        const TImage *const back = Result(dynamic_cast<TImageWindow *>(transform->widget), "doCommandIFFT");
        QVERIFY(back && !back->isComplex && back->realSpace);
        for (int x = 0; x < 512; ++x)
            QVERIFY(std::abs(back->GetModulusAt(x, 300) - wave->GetModulusAt(x, 300)) < 1e-5);
    }
};

TAVRO_TEST(TImageCommandsTest)
#include "commandstest.moc"
