#pragma once

#include "core/programstate.h"
#include "imagewindow/imagewindow.h"
#include "support/test.h"

#include <QAbstractButton>
#include <QDialog>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

// For tests that use image windows as a user does.

/// A saved image with values by position.
template<typename TValue>
TRef<TImage> NewImage(int width, int height, const QString &name, TValue value)
{
    auto image = TRef<TImage>::Adopt(new TImage(width, height));
    float *pixel = image->array.Write();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            *pixel++ = float(value(x, y));
    image->name = name;
    image->modified = false;
    return image;
}

/// Waits until the window takes input; none when it doesn't.
inline TImageWindow *WaitFor(TView *view)
{
    auto *const window = dynamic_cast<TImageWindow *>(view);
    return window && QTest::qWaitForWindowActive(window) ? window : nullptr;
}

inline TImageWindow *Open(const TRef<TImage> &image)
{
    image->Show();
    return WaitFor(image->widget);
}

inline void CloseAll()
{
    while (!WindowList.isEmpty())
        WindowList.first()->close();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

/// Runs a command and gives the image that it has opened in a window, or none.
inline TImage *Result(TImageWindow *window, const char *command)
{
    const int before = WindowList.size();
    if (!window->RunCommand(command) || WindowList.size() == before)
        return nullptr;
    return WindowList.last()->ShownImage();
}

inline void Drag(TImageWindow *window, const QPoint &from, const QPoint &to,
                 Qt::KeyboardModifiers modifiers = {})
{
    QWidget *const canvas = window->Widget();
    QTest::mousePress(canvas, Qt::LeftButton, modifiers, from);
    for (const QPoint &point : {(from + to) / 2, to}) {
        QMouseEvent move(QEvent::MouseMove, point, canvas->mapToGlobal(point), Qt::NoButton, Qt::LeftButton,
                         modifiers);
        QApplication::sendEvent(canvas, &move);
    }
    QTest::mouseRelease(canvas, Qt::LeftButton, modifiers, to);
}

/// For the next dialog: names of its controls, and what is typed into them.
using TAnswers = QList<QPair<QString, QString>>;

/// Answers the next dialog: types texts into named fields, presses named buttons, and OK
/// at the end. A dialog that doesn't take that is cancelled.
inline void AcceptDialog(const TAnswers &answers = {})
{
    QTimer::singleShot(0, [answers] {
        auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (!dialog)
            return;
        for (const auto &[name, text] : answers) {
            if (auto *const edit = dialog->findChild<QLineEdit *>(name)) {
                edit->selectAll();
                QTest::keyClick(edit, Qt::Key_Delete);
                QTest::keyClicks(edit, text);
            } else {
                dialog->findChild<QAbstractButton *>(name)->click();
            }
        }
        dialog->findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->click();
        if (dialog->isVisible())
            dialog->reject();
    });
}

inline void CancelDialog()
{
    QTimer::singleShot(0, [] {
        if (auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
            dialog->reject();
    });
}
