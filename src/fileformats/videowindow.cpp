/*
 * Plays a movie in a window of its own with a play button, a position slider and a loop box. The
 * controls act on QMediaPlayer, and its signals bring icon, slider and range up to date, so the
 * widgets follow the player's real state. PlayMovie reads the size of an mpg file beforehand; for
 * other kinds the window starts with a default size and is fitted once the player reports one.
 */
#include "fileformats/videowindow.h"

#include "core/filenames.h"
#include "core/report.h"
#include "fileformats/videoencoder.h"
#include "frame/screen.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QMediaMetaData>
#include <QPushButton>
#include <QSlider>
#include <QStyle>
#include <QUrl>
#include <QVideoWidget>

static constexpr QSize kAroundMovie{40, 60}; // for the controls

// --- the player

TVideoPlayer::TVideoPlayer(const QString &path)
    : mPlay(new QPushButton), mPosition(new QSlider(Qt::Horizontal)), mLoop(new QCheckBox("Loop"))
{
    // The widgets are made without a parent; the layouts hand them to this player, which then
    // deletes them.
    auto *const picture = new QVideoWidget;
    auto *const controls = new QHBoxLayout;
    controls->setContentsMargins(0, 0, 0, 0);
    controls->addWidget(mPlay);
    controls->addWidget(mPosition);
    controls->addWidget(mLoop);
    auto *const layout = new QVBoxLayout(this);
    layout->setContentsMargins(kAroundMovie.width() / 2, 10, kAroundMovie.width() / 2, 10);
    layout->addWidget(picture, 1);
    layout->addLayout(controls);

    // Called by hand, since no signal has come yet to give the button its first icon.
    mediaStateChanged(QMediaPlayer::StoppedState);
    connect(mPlay, &QPushButton::clicked, this, &TVideoPlayer::play);
    // sliderMoved comes only from the user's dragging, not from setValue, so positionChanged
    // doesn't send the position back to the player.
    connect(mPosition, &QSlider::sliderMoved, this, &TVideoPlayer::setPosition);
    connect(mPosition, &QSlider::sliderReleased, this, &TVideoPlayer::sliderClicked);
    connect(&mPlayer, &QMediaPlayer::stateChanged, this, &TVideoPlayer::mediaStateChanged);
    connect(&mPlayer, &QMediaPlayer::positionChanged, this, &TVideoPlayer::positionChanged);
    connect(&mPlayer, &QMediaPlayer::durationChanged, this, &TVideoPlayer::durationChanged);
    connect(&mPlayer, &QMediaPlayer::mediaStatusChanged, this, &TVideoPlayer::StatusChanged);
    // The name error stands for a getter as well as the signal, so the overload has to be picked.
    connect(&mPlayer, qOverload<QMediaPlayer::Error>(&QMediaPlayer::error), this, &TVideoPlayer::handleError);
    connect(&mPlayer, qOverload<>(&QMediaObject::metaDataChanged), this, [this] {
        const QSize size = mPlayer.metaData(QMediaMetaData::Resolution).toSize();
        // The metadata can change before the resolution is known; the size is then empty and isn't
        // passed on.
        if (!size.isEmpty())
            emit sizeFound(size);
    });

    // The slider moves on with each picture of a movie with 25 in a second: 1000 / 40 = 25.
    constexpr int kPictureDuration = 40; // milliseconds
    mPlayer.setNotifyInterval(kPictureDuration);
    mPlayer.setVideoOutput(picture);
    mPlayer.setMedia(QUrl::fromLocalFile(path));
    if (!mPlayer.isAvailable())
        handleError();
}

void TVideoPlayer::play()
{
    if (mPlayer.state() == QMediaPlayer::PlayingState)
        mPlayer.pause();
    else
        mPlayer.play();
}

void TVideoPlayer::mediaStateChanged(QMediaPlayer::State state)
{
    mPlay->setIcon(style()->standardIcon(state == QMediaPlayer::PlayingState ? QStyle::SP_MediaPause
                                                                             : QStyle::SP_MediaPlay));
}

void TVideoPlayer::durationChanged(qint64 duration)
{
    // The slider counts in the player's milliseconds, so values pass between them without
    // conversion.
    mPosition->setRange(0, int(duration));
}

void TVideoPlayer::positionChanged(qint64 position)
{
    // While the user holds the slider, playback must not pull it away from him.
    if (!mPosition->isSliderDown())
        mPosition->setValue(int(position));
}

void TVideoPlayer::setPosition(int position)
{
    mPlayer.setPosition(position);
}

/// The movie rests where the slider was let go. At its end it goes back to the start, which
/// also ends the loop.
void TVideoPlayer::sliderClicked()
{
    // Read before the pause and the jump: the slider is no longer held down, so positionChanged
    // may move it.
    const int position = mPosition->value();
    mPlayer.pause();
    const bool atEnd = mLoop->isChecked() && position == mPosition->maximum();
    if (atEnd)
        mLoop->setChecked(false);
    setPosition(atEnd ? 0 : position);
}

void TVideoPlayer::StatusChanged(QMediaPlayer::MediaStatus status)
{
    // Without the loop the player simply stays stopped at the end.
    if (status != QMediaPlayer::EndOfMedia || !mLoop->isChecked())
        return;
    mPlayer.setPosition(0);
    mPlayer.play();
}

void TVideoPlayer::handleError()
{
    // Nothing turns the button on again: after an error this player stays unusable from its
    // controls.
    mPlay->setEnabled(false);
    PrintToLog("Error: " + mPlayer.errorString());
}

// --- its window

TVideoWindow::TVideoWindow(const QString &path, const QSize &movieSize) : player(new TVideoPlayer(path))
{
    setCentralWidget(player);
    SetTitle(QFileInfo(path).completeBaseName());
    SetupMenuCallBacks();
    // With the 40 and 60 pixels around it, the default makes a window of 680 by 540.
    Fit(movieSize.isEmpty() ? QSize(640, 480) : movieSize);
    // Connected only if the size is unknown, so that a window which already fits isn't resized
    // later.
    if (movieSize.isEmpty())
        connect(player, &TVideoPlayer::sizeFound, this, &TVideoWindow::Fit);
}

void TVideoWindow::Fit(const QSize &movieSize)
{
    const QSize size = movieSize + kAroundMovie;
    ResizeCanvas(size.width(), size.height());
    MoveIntoRoom(this);
}

bool PlayMovie(const QString &path)
{
    QSize size;
    QString error;
    // Only this kind is checked before the window opens. For the others the size stays empty,
    // which tells TVideoWindow to wait for the player.
    if (KindToOpen(path) == "mpg" && !ProbeMovieSize(path, size, error)) {
        ShowMessage("Failure to import video file:\n" + error);
        return false;
    }
    auto *const window = new TVideoWindow(path, size);
    window->show();
    window->player->play();
    return true;
}
