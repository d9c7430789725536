#include "frame/window.h"

#include "core/filereader.h"
#include "core/host.h"
#include "core/job.h"
#include "core/lists.h"
#include "core/programstate.h"
#include "core/report.h"
#include "displayobjects/annotations.h"
#include "frame/focuswatch.h"
#include "frame/imagecontrolwindow.h"
#include "frame/imagewidget.h"
#include "frame/look.h"
#include "frame/menuform.h"
#include "frame/screen.h"
#include "frame/toolcursor.h"
#include "frame/windowlist.h"

#include <QCloseEvent>
#include <QFile>
#include <QMenuBar>
#include <QPainter>
#include <QScopedValueRollback>
#include <QWindow>

#include <algorithm>
#include <utility>

namespace {

constexpr int kLargestTag = 499;

/// Where the next window opens, beside the tool windows. Each axis starts again at a place
/// of its own.
QPoint NextCascadePosition()
{
    QPoint position = OnMainScreen(CascadePosition.x(), CascadePosition.y());
    position.setX(std::max(position.x(), RoomForWindows().left()));
    CascadePosition += QPoint(20, 20);
    if (CascadePosition.x() > 960)
        CascadePosition.setX(180);
    if (CascadePosition.y() > 700)
        CascadePosition.setY(90);
    return position;
}

bool IsTagInUse(int tag, const TWindow *except = nullptr)
{
    return std::any_of(WindowList.begin(), WindowList.end(), [=](const TWindow *window) {
        return window != except && window->WindowTag() == tag;
    });
}

int LowestFreeTag()
{
    for (int tag = 0; tag <= kLargestTag; ++tag)
        if (!IsTagInUse(tag))
            return tag;
    return -1;
}

} // namespace

TWindow::TWindow()
{
    setCentralWidget(new TCanvas(this));
    mForm = std::make_unique<TMenuForm>(this);
    setObjectName("TWindow");
    setWindowTitle("Window");
    setMouseTracking(true);
    setFocusPolicy(Qt::ClickFocus);
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_QuitOnClose, false);
    setGeometry({NextCascadePosition(), QSize(750, 620)});

    // Queued, since the change of the look must not come in the middle of a paint event.
    connect(this, &TWindow::backgroundModeChanged, this, &TWindow::handleBackgroundChanged,
            Qt::QueuedConnection);
    WindowList.append(this);
    setFocus();
    FrontWindow = this;
}

TWindow::~TWindow()
{
    DropObjects();
    Leave();
}

/// A window gives up its tag, its place in the lists and its menu entries when it
/// is closed, though it is deleted later: its successor may have the same tag.
void TWindow::Leave()
{
    if (std::exchange(mLeft, true))
        return;
    WindowList.removeOne(this);
    if (FrontWindow == this)
        FrontWindow = nullptr;
    if (fullScreen)
        ShowToolWindows();
}

void TWindow::Redraw()
{
    if (TImage *const image = ShownImage())
        RefreshImageControl(image);
    RefreshReadOut();
    Widget()->update();
}

void TWindow::CloseWindow()
{
    close();
}

bool TWindow::MaybeSave()
{
    return true;
}

bool TWindow::LoadFile(const QString &path)
{
    QFile file(path);
    if (file.open(QIODevice::ReadOnly))
        return true;
    ShowOpenFailure(path, file.errorString());
    return false;
}

void TWindow::AssignWindowTag(int n)
{
    if (n > kLargestTag) {
        ShowNotice("Please use a window tag in the range 0-499");
        n = kLargestTag;
    }
    if (n < 0 || (!SharesTags() && IsTagInUse(n, this)))
        n = LowestFreeTag();
    if (n < 0)
        return;
    mTag = n;
    tagText = TagLetter() + QString::number(n);
}

void TWindow::SetWindowTag(int n)
{
    AssignWindowTag(n);
    SetTitle(tagText + " : " + DocumentName());
}

QPoint TWindow::GetWindowPosition() const
{
    return pos();
}

TCanvas *TWindow::Canvas() const
{
    return qobject_cast<TCanvas *>(centralWidget());
}

QWidget *TWindow::Widget() const
{
    if (QWidget *const canvas = Canvas())
        return canvas;
    return const_cast<TWindow *>(this);
}

QSize TWindow::CanvasSize() const
{
    // Asked before the first layout too, when the canvas has no size yet.
    const QSize content = contentsRect().size();
    return {content.width(), content.height() - mForm->BarHeight(content.width())};
}

void TWindow::ResizeCanvas(int width, int height)
{
    resize(width, height + mForm->BarHeight(width));
}

QRect TWindow::GetViewRect() const
{
    return {QPoint(0, 0), CanvasSize()};
}

void TWindow::GetViewSize(float &width, float &height) const
{
    const QSize size = CanvasSize();
    width = float(size.width());
    height = float(size.height());
}

TAnnotation *TWindow::FindAnnotation(int number) const
{
    if (!displayObjects)
        return nullptr;
    for (auto object = displayObjects->rbegin(); object != displayObjects->rend(); ++object) {
        auto *const annotation = dynamic_cast<TAnnotation *>(*object);
        if (annotation && annotation->number == number)
            return annotation;
    }
    return nullptr;
}

void TWindow::setVisible(bool visible)
{
    setAttribute(Qt::WA_ShowWithoutActivating, TFocusWatch::IsElsewhere());
    QMainWindow::setVisible(visible);
}

void TWindow::bringToFront()
{
    if (isMinimized())
        setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    FrontWindow = this;
    if (testAttribute(Qt::WA_ShowWithoutActivating))
        return;
    if (QWindow *const handle = windowHandle())
        handle->setFlag(Qt::WindowDoesNotAcceptFocus, false); // perhaps just raised quietly
    activateWindow();
    raise();
}

void TWindow::handleBackgroundChanged(int mode)
{
    if (mode != backgroundMode) {
        if (mode == 0)
            ClearDarkLook();
        else if (DarkThemeSupported() && SystemUsesDarkTheme())
            ApplyDarkLook();
    }
    backgroundMode = mode;
}

void TWindow::closeEvent(QCloseEvent *event)
{
    event->ignore(); // memory may run out while the user is asked
    bool closes;
    {
        const QScopedValueRollback<bool> closedBy(mClosedBySystem, event->spontaneous());
        closes = MaybeSave();
    }
    // The job on the stack may work on this window. A job that closes windows itself, as
    // scripts do, knows what it does.
    const bool waits = closes && TJobGuard::IsInterrupted();
    event->setAccepted(closes && !waits);
    if (waits)
        HideUntilJobEnds();
    else if (closes)
        Leave();
}

/// For the user it is closed now, unless the job shows it again.
void TWindow::HideUntilJobEnds()
{
    hide();
    if (std::exchange(mWaitsForJob, true))
        return;
    TJobGuard::WhenIdle(this, [this] {
        mWaitsForJob = false;
        // Asks again when the job has changed something since.
        if (isHidden() && !close())
            show();
    });
}

void TWindow::changeEvent(QEvent *event)
{
    if (event->type() == QEvent::ActivationChange) {
        if (isActiveWindow()) {
            FrontWindow = this;
            UpdateMenus();
            ShowToolCursorInAllViews();
            RestoreToolWindows();
            if (mUsedPane)
                UsePane(*mUsedPane);
        } else {
            // The release of a key that is held now goes to another window.
            ReadModifiers(Qt::NoModifier);
        }
    } else if (event->type() == QEvent::WindowStateChange && !isMinimized()) {
        maximized = isMaximized();
        if (fullScreen != isFullScreen()) {
            fullScreen = isFullScreen();
            if (fullScreen)
                HideToolWindows();
            else
                ShowToolWindows();
        }
    }
    QMainWindow::changeEvent(event);
}
