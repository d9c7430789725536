#pragma once

#include "frame/window.h"

#include <QMediaPlayer>

class QCheckBox;
class QPushButton;
class QSlider;

/// A movie with a button, a slider for the position and a loop.
class TVideoPlayer : public QWidget {
    Q_OBJECT

public:
    explicit TVideoPlayer(const QString &path);

public slots:
    void play(); ///< or pauses

signals:
    void sizeFound(const QSize &size); ///< of the pictures, once the movie is loaded

private slots:
    void mediaStateChanged(QMediaPlayer::State state);
    void durationChanged(qint64 duration);
    void positionChanged(qint64 position);
    void setPosition(int position);
    void sliderClicked();
    void handleError();

private:
    void StatusChanged(QMediaPlayer::MediaStatus status);

    QMediaPlayer mPlayer;
    QPushButton *mPlay;
    QSlider *mPosition; ///< in milliseconds
    QCheckBox *mLoop;
};

class TVideoWindow : public TWindow {
    Q_OBJECT

public:
    TVideoWindow(const QString &path, const QSize &movieSize);

    TVideoPlayer *const player;

private:
    void Fit(const QSize &movieSize);
};

/// Opens a window for a movie and starts it. False after a message.
bool PlayMovie(const QString &path);
