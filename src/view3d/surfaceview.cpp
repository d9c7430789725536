/*
 * Draws triangles with the fixed pipeline of OpenGL and lets the mouse turn, spin and enlarge
 * them. SetSurface only stores points and look; the next paintGL sends them to a buffer, where
 * they stay for later frames while only the matrices change. The handlers of mouse, wheel and
 * timer change angles, zoom or spin and ask for an update. A blended surface is sorted anew in
 * each frame, from the matrix that paintGL has just built, so all turning and scaling must be done
 * before DrawSurface.
 */
#include "view3d/surfaceview.h"

#include "core/parallel.h"
#include "documents/image3d.h"

#include <QMouseEvent>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

/// As it lies in the memory of the graphics card.
struct TSentPoint {
    // Six floats and four bytes make 28 bytes without gaps. DrawSurface tells OpenGL where each
    // field lies, so a change of type or count here needs one there.
    float place[3], normal[3];
    uchar color[4];
};

/// Where a point of the surface faces before anybody turns the volume, which stands upright.
QVector3D DirectionOf(const TSurfacePoint &point)
{
    // The same half turn about x that paintGL applies, so colours fit what is seen. They don't
    // change when the volume is turned.
    return {point.normalX, -point.normalY, -point.normalZ};
}

/// Each direction has a colour of its own.
void ColorOfDirection(const QVector3D &normal, float (&color)[3])
{
    for (int i = 0; i < 3; ++i) {
        const auto opposite = [&](int axis) { return std::max(-normal[axis] / 2, 0.0f); };
        // A positive part of the normal gives its own colour, a negative one half of both others:
        // (1, 0, 0) is pure red, (-1, 0, 0) is 0, 0.5, 0.5. Sums can pass 1 and are cut off in
        // PointToSend.
        color[i] = std::max(normal[i], 0.0f) + opposite((i + 1) % 3) + opposite((i + 2) % 3);
    }
}

/// Brightest where the surface faces along the diagonal.
float BrightnessOf(const QVector3D &normal)
{
    if (normal.isNull())
        return 0.2f;
    // Along an axis this is (0.8 + 0.2) * 0.65 = 0.65; along the diagonal the sum is 1.73 and the
    // result 1.03, which the look's brightest part limits. Opposite sides are equally bright.
    return (0.8f * std::abs(normal.x() + normal.y() + normal.z()) / normal.length() + 0.2f) * 0.65f;
}

TSentPoint PointToSend(const TSurfacePoint &point, const TSurfaceLook &look)
{
    float color[] = {float(look.color.redF()), float(look.color.greenF()), float(look.color.blueF())};
    if (look.showsDirections)
        ColorOfDirection(DirectionOf(point), color);
    else
        for (float &part : color)
            part *= std::min(BrightnessOf(DirectionOf(point)), look.brightest);
    // Rounds to the nearest step: 0.5 becomes 128.
    const auto byte = [](float part) { return uchar(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f); };
    return {{point.x, point.y, point.z},
            {point.normalX, point.normalY, point.normalZ},
            {byte(color[0]), byte(color[1]), byte(color[2]), byte(look.opacity)}};
}

// Lines through the origin, reaching as far to both sides. Lighting is off meanwhile, as lines
// have no normals and should keep their plain colour; it is on again for the surface.
void DrawAxes(float x, float y, float z)
{
    glDisable(GL_LIGHTING);
    glLineWidth(1);
    glBegin(GL_LINES);
    for (const float sign : {-1.0f, 1.0f})
        glVertex3f(sign * x, 0, 0);
    for (const float sign : {-1.0f, 1.0f})
        glVertex3f(0, sign * y, 0);
    for (const float sign : {-1.0f, 1.0f})
        glVertex3f(0, 0, sign * z);
    glEnd();
    glEnable(GL_LIGHTING);
}

} // namespace

TSurfaceView::TSurfaceView(const TImage3D &volume)
{
    const float longest = float(std::max({volume.nx, volume.ny, volume.nz}));
    const auto relative = [&volume](float sampling) {
        // Only the ratio to x counts: 100 x 100 x 50 voxels, twice as far apart along z, give a
        // cube. A sampling of 0 makes the ratio 0, infinite or no number, and the axis is then
        // taken to be like x.
        const float ratio = sampling / volume.samplingX;
        return ratio > 0 && std::isfinite(ratio) ? ratio : 1;
    };
    mSides[0] = float(volume.nx) / longest;
    mSides[1] = float(volume.ny) / longest * relative(volume.samplingY);
    mSides[2] = float(volume.nz) / longest * relative(volume.samplingZ);

    // What is drawn here needs the calls of OpenGL 2, which a core profile lacks.
    QSurfaceFormat format;
    format.setDepthBufferSize(24);
    format.setStencilBufferSize(8);
    setFormat(format);
    setFocusPolicy(Qt::ClickFocus);
}

TSurfaceView::~TSurfaceView()
{
    // The buffers belong to the context of this widget, which must be current to delete them.
    makeCurrent();
    mBuffer.destroy();
    mOrder.destroy();
    doneCurrent();
}

void TSurfaceView::SetSurface(std::vector<TSurfacePoint> points, const TSurfaceLook &look)
{
    mPoints = std::move(points);
    mLook = look;
    // Sending waits for paintGL, where the context is current. Points and look go together, as the
    // colours are computed from both.
    mIsSent = false;
    update();
}

void TSurfaceView::SetBackground(const QColor &color)
{
    mBackground = color;
    update();
}

// --- drawing

void TSurfaceView::initializeGL()
{
    mBuffer.create();
    mOrder.create();
    // Read once, when OpenGL starts. A later SetSurface with the other kind of look changes the
    // colours of the points but not these lights.
    const bool isPlain = !mLook.showsDirections;
    const float ambient[] = {0.8f, 0.8f, isPlain ? 0.8f : 0, 0.1f};
    const float diffuse[] = {isPlain ? 0.4f : 0.2f, 0.4f, isPlain ? 0.4f : 1, 0.1f};
    const float specular[] = {1, 1, 1, 0.1f}, place[] = {1, 2, 5, 1};
    glLightfv(GL_LIGHT1, GL_AMBIENT, ambient);
    glLightfv(GL_LIGHT1, GL_DIFFUSE, diffuse);
    glLightfv(GL_LIGHT1, GL_SPECULAR, specular);
    // OpenGL places a light by the matrix of this moment, which is still the identity. So the
    // light stays with the viewer while the volume turns.
    glLightfv(GL_LIGHT1, GL_POSITION, place);
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, 120);
    glShadeModel(GL_SMOOTH);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    // GL_COLOR_MATERIAL lets the colours of the points count under lighting, and GL_NORMALIZE
    // mends normals that the scaling in paintGL has stretched.
    for (const GLenum what : {GL_LIGHTING, GL_LIGHT1, GL_COLOR_MATERIAL, GL_NORMALIZE, GL_DEPTH_TEST})
        glEnable(what);
}

void TSurfaceView::SetProjection()
{
    const double reach = double(mLook.reach), shorter = std::max(std::min(width(), height()), 1);
    // The shorter side shows the reach, the longer one more: 800 x 400 with a reach of 1.5 shows 3
    // to each side and 1.5 up and down, so nothing is distorted.
    const double x = reach * width() / shorter, y = reach * height() / shorter;
    // As deep as the volume is, however it is turned.
    const double diagonal = std::hypot(mSides[0], mSides[1], mSides[2]);
    // A corner lies half a diagonal from the centre, times the zoom and a pulse of at most 1.5.
    // That is 0.75 of this depth, so no triangle is cut off.
    const double depth = std::max(2.0, diagonal * mZoom);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glOrtho(-x, x, -y, y, -depth, depth);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
}

void TSurfaceView::paintGL()
{
    glClearColor(float(mBackground.redF()), float(mBackground.greenF()), float(mBackground.blueF()), 1);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    SetProjection();
    if (!mIsSent)
        SendPoints();

    // The call nearest to the drawing acts first on the points: they are centred, stretched to the
    // proportions, put upright, spun, enlarged and at last turned by the mouse. The green axes are
    // drawn before the zoom and spin, so they follow only the mouse; the yellow ones move with the
    // volume.
    glRotatef(mAngleX, 1, 0, 0);
    glRotatef(mAngleY, 0, 1, 0);
    glRotatef(mAngleZ, 0, 0, 1);
    if (showsAxes) {
        glColor3f(0, 1, 0);
        DrawAxes(1.25f, 1.1f, 1.25f);
    }
    // Swings between 0.5 and 1.5, and is 1.5 before the first spin. The cosine takes radians, so
    // one swing lasts about 126 degrees of mSpin.
    const double pulse = mLook.pulses ? std::pow(std::cos(mSpin * 0.025), 2) + 0.5 : 1, scale = mZoom * pulse;
    glScaled(scale, scale, scale);
    glRotatef(mSpin, 1, 1, 1);
    // Rows count downwards and the first section lies in front, as in pictures. A mirrored
    // crystal would be another one.
    glRotatef(180, 1, 0, 0);
    glScalef(mSides[0], mSides[1], mSides[2]);
    if (showsAxes) {
        glColor3f(1, 1, 0);
        DrawAxes(0.7f, 0.7f, 0.7f);
    }
    glTranslatef(-0.5f, -0.5f, -0.5f);
    DrawSurface();
}

void TSurfaceView::SendPoints()
{
    std::vector<TSentPoint> points(mPoints.size());
    ParallelRanges(qint64(points.size()), 1 << 14, [&](qint64 begin, qint64 end) {
        for (size_t i = size_t(begin); i < size_t(end); ++i)
            points[i] = PointToSend(mPoints[i], mLook);
    });
    mBuffer.bind();
    // The size is an int: 15 million points of 28 bytes are 420 million, which fits.
    mBuffer.allocate(points.data(), int(points.size() * sizeof(TSentPoint)));
    mBuffer.release();
    mSentPoints = int(points.size());
    mPlaces.clear();
    // The first corner stands for its triangle, so place i belongs to the points from 3 * i on.
    if (mLook.isBlended)
        for (size_t i = 0; i < mPoints.size(); i += 3)
            mPlaces.emplace_back(mPoints[i].x, mPoints[i].y, mPoints[i].z);
    mPoints = {};
    mIsSent = true;
}

/// What is transparent covers what was drawn before it: from the farthest triangle to the
/// nearest, as the volume is turned now.
void TSurfaceView::SortTriangles()
{
    constexpr int kLevels = 1 << 16;
    float turn[16];
    glGetFloatv(GL_MODELVIEW_MATRIX, turn);
    // The third row of the matrix, which is stored by columns: its product with a place grows
    // towards the viewer. The shift is left out, being the same for all places.
    const QVector3D towardsEye(turn[2], turn[6], turn[10]);
    // The places lie in a cube of side 1.
    const float farthest = std::min(turn[2], 0.0f) + std::min(turn[6], 0.0f) + std::min(turn[10], 0.0f);
    // With a row of (0.5, -1, 0) the products in the cube go from -1 to 0.5, a range of 1.5; the
    // corner (0, 1, 0) gets level 0, the corner (1, 0, 0) the last.
    const float range = std::abs(turn[2]) + std::abs(turn[6]) + std::abs(turn[10]);
    const auto levelOf = [&](const QVector3D &place) {
        const float part = (QVector3D::dotProduct(place, towardsEye) - farthest) / range;
        return size_t(std::clamp(part, 0.0f, 1.0f) * (kLevels - 1));
    };
    // Counts the triangles of each level, then adds up, so that next holds the first free slot of
    // a level. Levels 2, 0, 2 give the slots 1, 0, 2. The time grows with the number of triangles
    // only, which matters as this runs in every blended frame. Counts go in one entry further on,
    // hence the extra one.
    std::vector<GLuint> next(kLevels + 1), order(mPlaces.size() * 3);
    for (const QVector3D &place : mPlaces)
        ++next[levelOf(place) + 1];
    std::partial_sum(next.begin(), next.end(), next.begin());
    for (size_t i = 0; i < mPlaces.size(); ++i) {
        GLuint *const triangle = &order[size_t(next[levelOf(mPlaces[i])]++) * 3];
        std::iota(triangle, triangle + 3, GLuint(i * 3));
    }
    mOrder.bind();
    mOrder.allocate(order.data(), int(order.size() * sizeof(GLuint)));
}

void TSurfaceView::DrawSurface()
{
    // Also keeps SortTriangles from running without triangles.
    if (mSentPoints == 0)
        return;
    mBuffer.bind();
    // While a buffer is bound, OpenGL takes these pointers as distances in bytes from its start.
    const auto offset = [](size_t bytes) { return reinterpret_cast<const void *>(bytes); };
    const GLsizei size = sizeof(TSentPoint);
    glVertexPointer(3, GL_FLOAT, size, offset(offsetof(TSentPoint, place)));
    glNormalPointer(GL_FLOAT, size, offset(offsetof(TSentPoint, normal)));
    glColorPointer(4, GL_UNSIGNED_BYTE, size, offset(offsetof(TSentPoint, color)));
    for (const GLenum what : {GL_VERTEX_ARRAY, GL_NORMAL_ARRAY, GL_COLOR_ARRAY})
        glEnableClientState(what);
    if (mLook.isBlended) {
        // Leaves mOrder bound, from which glDrawElements reads; the null pointer is the start of
        // that buffer.
        SortTriangles();
        glEnable(GL_BLEND);
        glDepthMask(false); // nothing that is transparent hides another
        glDrawElements(GL_TRIANGLES, mSentPoints, GL_UNSIGNED_INT, nullptr);
        glDepthMask(true); // or nothing could clear it
        glDisable(GL_BLEND);
        mOrder.release();
    } else {
        glDrawArrays(GL_TRIANGLES, 0, mSentPoints);
    }
    for (const GLenum what : {GL_VERTEX_ARRAY, GL_NORMAL_ARRAY, GL_COLOR_ARRAY})
        glDisableClientState(what);
    mBuffer.release();
}

// --- the mouse

void TSurfaceView::mousePressEvent(QMouseEvent *event)
{
    mLastPoint = event->pos();
}

void TSurfaceView::mouseMoveEvent(QMouseEvent *event)
{
    const QPoint step = event->pos() - mLastPoint;
    // Stored before the buttons are looked at, so that no move is counted twice or later on.
    mLastPoint = event->pos();
    if (!(event->buttons() & (Qt::LeftButton | Qt::RightButton)))
        return;
    // A drag over the whole height or width is half a turn: 100 pixels of 600 are 30 degrees. With
    // both buttons down the left one decides.
    mAngleX += float(step.y()) / float(height()) * 180;
    (event->buttons() & Qt::LeftButton ? mAngleY : mAngleZ) += float(step.x()) / float(width()) * 180;
    update();
}

void TSurfaceView::mouseDoubleClickEvent(QMouseEvent *event)
{
    // The spin stops where it is, and the next double click goes on from there.
    if (event->button() != Qt::LeftButton)
        return;
    if (mSpinTimer.isActive())
        mSpinTimer.stop();
    else
        mSpinTimer.start(10, this);
}

void TSurfaceView::timerEvent(QTimerEvent *event)
{
    if (event->timerId() != mSpinTimer.timerId())
        return QOpenGLWidget::timerEvent(event);
    // At most 25 degrees in a second. The angle isn't brought back to 0 after a full turn, since
    // the pulse has another period: at 360 it is 1.33, at 0 it is 1.5, and the volume would jump.
    mSpin += 0.25f;
    update();
}

void TSurfaceView::wheelEvent(QWheelEvent *event)
{
    // Otherwise the event would go on to the widgets around the view.
    event->accept();
    // A factor and not a sum, so a step looks alike at each size and the zoom keeps its sign.
    mZoom *= mWheel.Zoom(event->angleDelta().y());
    update();
}
