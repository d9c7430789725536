#pragma once

#include "frame/gestures.h"
#include "view3d/isosurface.h"

#include <QBasicTimer>
#include <QColor>
#include <QOpenGLBuffer>
#include <QOpenGLWidget>
#include <QVector3D>

class TImage3D;

/// What the windows with surfaces do differently.
struct TSurfaceLook {
    QColor color = Qt::gray;
    bool showsDirections = false; ///< by colours, in place of the one above
    float brightest = 0.9f;       ///< part of that colour
    float opacity = 1;
    bool isBlended = false;
    float reach = 1.5f;  ///< of the scene at its sides; the longest axis of the volume has 2 at first
    bool pulses = false; ///< while it spins
};

/// A lit surface that the mouse turns and the wheel enlarges; a double click makes it spin.
class TSurfaceView : public QOpenGLWidget {
    Q_OBJECT

public:
    /// The proportions are those of the volume. It isn't used afterwards.
    explicit TSurfaceView(const TImage3D &volume);
    ~TSurfaceView() override;

    void SetSurface(std::vector<TSurfacePoint> points, const TSurfaceLook &look);
    void SetBackground(const QColor &color);

    bool showsAxes = false;

protected:
    void initializeGL() override;
    void paintGL() override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void timerEvent(QTimerEvent *event) override;

private:
    void SetProjection();
    void SendPoints();
    void SortTriangles();
    void DrawSurface();

    std::vector<TSurfacePoint> mPoints; ///< until they are with OpenGL
    int mSentPoints = 0;
    bool mIsSent = true;
    QOpenGLBuffer mBuffer;
    std::vector<QVector3D> mPlaces; ///< of the triangles, when they are transparent
    QOpenGLBuffer mOrder{QOpenGLBuffer::IndexBuffer}; ///< in which these are drawn
    TSurfaceLook mLook;
    QColor mBackground = Qt::black;

    float mSides[3];                             ///< of the volume; about 1
    float mAngleX = 0, mAngleY = 0, mAngleZ = 0; ///< degrees
    double mZoom = 2;
    float mSpin = 0; ///< degrees about the diagonal
    QBasicTimer mSpinTimer;
    QPoint mLastPoint;
    TWheelSteps mWheel{6};
};
