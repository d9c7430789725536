// Draws every picture in resources/Images, so that they stay one family. The
// build doesn't need it; after a change, in this folder:
//
//     c++ -std=c++20 -fPIC drawimages.cpp -o /tmp/drawimages $(pkg-config --cflags --libs Qt5Gui)
//     /tmp/drawimages Images
//
// Icons are drawn on a square of 32 units, in two colours that are readable on a
// light and on a dark ground. The pressed form of a tool, whose name ends in "2",
// has a ground of its own. Files that end in "@2x" are for fine screens.

#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>

#include <cmath>
#include <functional>

namespace {

// Paints icons, cursors and a splash picture with QPainter and saves them under the folder given
// as argument. Each icon is a function that draws on a square of 32 units through a TPen; SaveIcon
// scales the painter to the size wanted, so one drawing serves all sizes. The tables kTools and
// kIcons pair these functions with file names, and main walks through them. Cursors go another
// way: SaveCursor derives a picture and a mask of one bit per pixel from a single drawing. An
// application object has to exist first, as the splash picture contains text.
const QColor kInk("#3c87c8"), kAccent("#e5812b"), kPressedGround("#2c6ca8"), kPressedAccent("#ffc98a");

/// Draws with the two colours of the icon at hand.
struct TPen {
    // Only a reference: the painter has to outlive the pen and is shared with drawings that call
    // it directly.
    QPainter &painter;
    QColor ink, accent;

    void Line(double x1, double y1, double x2, double y2) { painter.drawLine(QPointF(x1, y1), QPointF(x2, y2)); }
    // Clears the brush, so shapes drawn after it are outlines. Stroke, Dashed and Fill each set
    // both pen and brush, and the last one called decides how Dot and Polygon look.
    void Stroke(const QColor &colour, double width, Qt::PenStyle style = Qt::SolidLine)
    {
        painter.setPen(QPen(colour, width, style, Qt::RoundCap, Qt::RoundJoin));
        painter.setBrush(Qt::NoBrush);
    }
    void Dashed(const QColor &colour, double width)
    {
        // Qt counts dashes in widths of the pen: at 2.2 a dash is 4.4 units long and a gap about
        // 3.1. Flat caps keep the dashes from growing into the gaps.
        QPen pen(colour, width, Qt::CustomDashLine, Qt::FlatCap, Qt::RoundJoin);
        pen.setDashPattern({2, 1.4});
        painter.setPen(pen);
        painter.setBrush(Qt::NoBrush);
    }
    void Fill(const QColor &colour)
    {
        // Without a pen a shape keeps its exact size; an outline would add half its width all
        // round.
        painter.setPen(Qt::NoPen);
        painter.setBrush(colour);
    }
    void Dot(double x, double y, double radius) { painter.drawEllipse(QPointF(x, y), radius, radius); }
    void Polygon(const QVector<QPointF> &points) { painter.drawPolygon(points.data(), points.size()); }
};

using TDrawing = std::function<void(TPen &)>;

// ---- tools

void DrawPointer(TPen &pen)
{
    pen.Fill(pen.ink);
    // Set after Fill, which removes the pen. The outline rounds the corners and widens the arrow
    // by 0.75 units on each side.
    pen.painter.setPen(QPen(pen.ink, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    pen.Polygon({{10, 5.5}, {10, 23}, {14.2, 19.3}, {17, 26}, {20, 24.7}, {17.2, 18.2}, {22.6, 17.8}});
}

void DrawHand(TPen &pen)
{
    // Fingers are thick lines with round ends. They stand about 4.2 units apart and are 3.4 wide,
    // which leaves a narrow gap between them.
    pen.Stroke(pen.ink, 3.4);
    pen.Line(11.5, 16, 11.5, 9);
    pen.Line(15.7, 15, 15.7, 6.8);
    pen.Line(19.9, 15, 19.9, 8);
    pen.Line(24, 17, 24, 11.5);
    pen.Line(7.2, 16.4, 11.4, 21.8);
    pen.Fill(pen.ink);
    // The palm gets an outline as thick as the fingers, so that it merges with their lower ends.
    pen.painter.setPen(QPen(pen.ink, 3.4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    pen.Polygon({{11.5, 17}, {24, 17}, {22.8, 22}, {20.4, 25}, {14.6, 25}, {11, 21}});
}

void DrawRectangleSelection(TPen &pen)
{
    pen.Dashed(pen.ink, 2.2);
    pen.painter.drawRect(QRectF(6.5, 8.5, 19, 15));
}

void DrawOvalSelection(TPen &pen)
{
    pen.Dashed(pen.ink, 2.2);
    pen.painter.drawEllipse(QRectF(6, 8, 20, 16));
}

void DrawPolygonSelection(TPen &pen)
{
    const QVector<QPointF> corners{{8, 12}, {17, 6.5}, {25.5, 14}, {21, 25}, {9.5, 23}};
    pen.Dashed(pen.ink, 2.2);
    pen.Polygon(corners);
    // The corners come after the dashes and cover them where they meet.
    pen.Fill(pen.accent);
    for (const QPointF &corner : corners)
        pen.Dot(corner.x(), corner.y(), 2);
}

void DrawMagnifier(TPen &pen)
{
    pen.Stroke(pen.ink, 2.4);
    pen.Dot(14, 13.5, 7.3);
    // The handle begins just outside the ring, and its round end of radius 2 reaches back into it,
    // so no gap shows.
    pen.Stroke(pen.ink, 4);
    pen.Line(20.5, 20, 25, 24.7);
    pen.Stroke(pen.accent, 2);
    pen.Line(10.8, 13.5, 17.2, 13.5);
    pen.Line(14, 10.3, 14, 16.7);
}

void DrawLineTool(TPen &pen)
{
    pen.Stroke(pen.ink, 2.4);
    pen.Line(8, 24, 24, 8);
    pen.Fill(pen.accent);
    pen.Dot(8, 24, 2.8);
    pen.Dot(24, 8, 2.8);
}

void DrawRuler(TPen &pen)
{
    // With the origin in the middle, the ruler is drawn lying flat and turned as a whole; -45
    // degrees lifts its right end. Nothing is drawn after it, so the turn isn't undone.
    pen.painter.translate(16, 16);
    pen.painter.rotate(-45);
    pen.Stroke(pen.ink, 2.2);
    pen.painter.drawRoundedRect(QRectF(-13, -4.5, 26, 9), 1, 1);
    pen.Stroke(pen.accent, 1.8);
    // Even ticks are long and odd ones short. tick % 2 is -1 for tick = -1, which also counts as
    // true, so both sides match.
    for (int tick = -2; tick <= 2; ++tick)
        pen.Line(tick * 4.3, -3.4, tick * 4.3, tick % 2 ? -0.5 : 1.2);
}

void DrawLattice(TPen &pen)
{
    const QPointF origin(6.5, 23.5), u(8.2, 0), v(2.8, -7.8);
    pen.Stroke(pen.ink, 1.6);
    // Three lines along v and three along u, each two steps long, make a grid of 2 x 2 cells.
    for (int i = 0; i < 3; ++i) {
        pen.painter.drawLine(origin + i * u, origin + i * u + 2 * v);
        pen.painter.drawLine(origin + i * v, origin + i * v + 2 * u);
    }
    pen.Fill(pen.accent);
    for (int i = 0; i < 9; ++i) {
        // The quotient counts steps along u, the remainder steps along v: i = 5 is one u and two
        // v, at 20.3, 7.9.
        const QPointF node = origin + i / 3 * u + i % 3 * v;
        pen.Dot(node.x(), node.y(), 2.2);
    }
}

void DrawLineTrace(TPen &pen)
{
    pen.Stroke(pen.ink, 2.2);
    pen.Line(6, 25, 26, 25);
    // y grows downwards, so the peaks are at 7 and 11 and the ground at 20. The control points
    // beside each joint share its height, which keeps the curve smooth there.
    QPainterPath profile(QPointF(6, 20));
    profile.cubicTo(9.5, 20, 9, 7, 12, 7);
    profile.cubicTo(15, 7, 14, 18, 17, 18);
    profile.cubicTo(19.5, 18, 19, 11, 21.5, 11);
    profile.cubicTo(24, 11, 23.5, 20, 26, 20);
    pen.Stroke(pen.accent, 2);
    pen.painter.drawPath(profile);
}

// The masks as they lie in a Fourier transform, whose centre is the small dot.

void DrawMaskCentre(TPen &pen)
{
    // Replaces the colour that the mask was using, so the masks call this last.
    pen.Fill(pen.accent);
    pen.Dot(16, 16, 2);
}

void DrawSpotMask(TPen &pen)
{
    pen.Fill(pen.ink);
    // The two spots lie 6.2 units to either side of 16, 16, opposite each other through the
    // centre.
    pen.Dot(22.2, 9.8, 4.3);
    pen.Dot(9.8, 22.2, 4.3);
    DrawMaskCentre(pen);
}

void DrawLatticeMask(TPen &pen)
{
    pen.Fill(pen.ink);
    // The steps 8.3, -1.5 and 1.5, 8.3 are equally long and at right angles, a square lattice
    // turned a little. The middle point is left out for the centre dot.
    for (int i = -1; i <= 1; ++i)
        for (int j = -1; j <= 1; ++j)
            if (i || j)
                pen.Dot(16 + 8.3 * i + 1.5 * j, 16 + 8.3 * j - 1.5 * i, 2.7);
    DrawMaskCentre(pen);
}

void DrawAnnularMask(TPen &pen)
{
    pen.Stroke(pen.ink, 4.4);
    pen.Dot(16, 16, 8.3);
    DrawMaskCentre(pen);
}

void DrawWedgeMask(TPen &pen)
{
    pen.Fill(pen.ink);
    const QRectF circle(5, 5, 22, 22);
    // drawPie counts in sixteenths of a degree, anticlockwise from the right. The wedges span 20
    // to 70 and 200 to 250 degrees, half a turn apart.
    pen.painter.drawPie(circle, 20 * 16, 50 * 16);
    pen.painter.drawPie(circle, 200 * 16, 50 * 16);
    DrawMaskCentre(pen);
}

void DrawLineMask(TPen &pen)
{
    // The state is saved because DrawMaskCentre uses untransformed coordinates; with the shift
    // still in force its dot would land away from the middle.
    pen.painter.save();
    pen.painter.translate(16, 16);
    pen.painter.rotate(-35);
    pen.Fill(pen.ink);
    pen.painter.drawRoundedRect(QRectF(4.4, -3, 9, 6), 1, 1);
    pen.painter.drawRoundedRect(QRectF(-13.4, -3, 9, 6), 1, 1);
    pen.painter.restore();
    DrawMaskCentre(pen);
}

void DrawRangeSelection(TPen &pen)
{
    pen.Stroke(pen.ink, 2.4);
    pen.Line(6, 7, 6, 25);
    pen.Line(26, 7, 26, 25);
    // The points of the arrow, at 10.2 and 21.8, lie as far from the middle as from each other's
    // mirror image, so both bars keep the same distance.
    pen.Stroke(pen.accent, 2.2);
    pen.Line(10.5, 16, 21.5, 16);
    pen.Line(13.5, 12.6, 10.2, 16);
    pen.Line(13.5, 19.4, 10.2, 16);
    pen.Line(18.5, 12.6, 21.8, 16);
    pen.Line(18.5, 19.4, 21.8, 16);
}

// ---- other icons

void DrawRun(TPen &pen)
{
    // A colour of its own: the ink and accent passed in have no effect here.
    const QColor green("#38a35a");
    pen.Fill(green);
    pen.painter.setPen(QPen(green, 2.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    pen.Polygon({{10, 7}, {25, 16}, {10, 25}});
}

void DrawStop(TPen &pen)
{
    pen.Fill(QColor("#d9483b"));
    pen.painter.drawRoundedRect(QRectF(7.5, 7.5, 17, 17), 2.5, 2.5);
}

void DrawLock(TPen &pen, bool locked)
{
    QPainterPath shackle(QPointF(11, 15));
    shackle.lineTo(11, 11);
    // The arc starts at the left and sweeps clockwise over the top to 21, 11, because negative
    // angles run clockwise.
    shackle.arcTo(QRectF(11, 6, 10, 10), 180, -180);
    // A closed lock gets its right leg down to 15, behind the body that begins at 14.5. An open
    // one ends at 11 and leaves a gap.
    if (locked)
        shackle.lineTo(21, 15);
    pen.Stroke(pen.ink, 2.6);
    pen.painter.drawPath(shackle);
    // Drawn after the shackle, so that the body hides the ends of its legs.
    pen.Fill(pen.ink);
    pen.painter.drawRoundedRect(QRectF(7.5, 14.5, 17, 12), 2, 2);
}

void DrawFolder(TPen &pen)
{
    pen.Fill(pen.accent);
    // The tab reaches down to 14.5, into the body that starts at 9.5. In one colour the two merge,
    // and the lower corners of the tab disappear.
    pen.painter.drawRoundedRect(QRectF(4, 6.5, 12, 8), 2, 2);
    pen.painter.drawRoundedRect(QRectF(4, 9.5, 24, 16), 2, 2);
}

void DrawDataSet(TPen &pen)
{
    pen.Stroke(pen.ink, 2.6);
    pen.painter.drawRoundedRect(QRectF(5, 6, 22, 20), 1.5, 1.5);
    // The lines at 12.7 and 19.3 divide the height of 20 into three rows.
    pen.Line(5, 12.7, 27, 12.7);
    pen.Line(5, 19.3, 27, 19.3);
    pen.Line(16, 6, 16, 26);
}

void DrawDataType(TPen &pen)
{
    pen.Stroke(pen.ink, 2.8);
    // side mirrors one shape about x = 16: the left brace starts at 11.5 with its tip at 4.5, the
    // right one at 20.5 with its tip at 27.5.
    for (const int side : {-1, 1}) {
        QPainterPath brace(QPointF(16 + side * 4.5, 5.5));
        brace.cubicTo(16 + side * 11, 5.5, 16 + side * 5, 16, 16 + side * 11.5, 16);
        brace.cubicTo(16 + side * 5, 16, 16 + side * 11, 26.5, 16 + side * 4.5, 26.5);
        pen.painter.drawPath(brace);
    }
    pen.Fill(pen.accent);
    pen.Dot(16, 16, 2.6);
}

void DrawAttribute(TPen &pen)
{
    QPainterPath label;
    label.addPolygon(QVector<QPointF>{{5, 15}, {14, 6}, {26.5, 6}, {26.5, 18.5}, {17.5, 27.5}, {5, 15}});
    QPainterPath hole;
    hole.addEllipse(QPointF(21.8, 10.7), 2.4, 2.4);
    pen.Fill(pen.ink);
    // Subtracting the hole leaves it transparent, so it shows whatever ground the icon is on.
    pen.painter.drawPath(label - hole);
}

// ---- the program: a T among the atoms of a lattice

void DrawProgramIcon(TPen &pen)
{
    // The gradient is given in the 32 units of the drawing and therefore scales with the icon.
    QLinearGradient ground(0, 0, 0, 32);
    ground.setColorAt(0, QColor("#26527e"));
    ground.setColorAt(1, QColor("#122a45"));
    pen.painter.setPen(Qt::NoPen);
    pen.painter.setBrush(ground);
    pen.painter.drawRoundedRect(QRectF(0.5, 0.5, 31, 31), 6.5, 6.5);
    for (int row = 0; row < 5; ++row) {
        for (int column = 0; column < 5; ++column) {
            // The top row and the middle column form the T: 5 + 5 - 1 = 9 bright dots of 25.
            const bool bright = row == 0 || column == 2;
            pen.Fill(bright ? QColor("#ffb45c") : QColor("#4d86b8"));
            pen.Dot(5.6 + 5.2 * column, 5.6 + 5.2 * row, bright ? 2.2 : 1.2);
        }
    }
}

/// A simulated lattice image under the name of the program.
QImage SplashImage(int scale)
{
    const int width = 480, height = 280;
    QImage picture(width * scale, height * scale, QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(picture.scanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            // u and v are in unscaled units, so scale 2 gives the same picture with finer pixels,
            // not a larger lattice.
            const double u = double(x) / scale, v = double(y) / scale;
            double wave = 0;
            // Three waves with directions 60 degrees apart add up to a hexagonal lattice. Each has
            // a period of 17 units.
            for (const double degrees : {12.0, 72.0, 132.0}) {
                const double angle = degrees * M_PI / 180;
                wave += std::cos((u * std::cos(angle) + v * std::sin(angle)) * 2 * M_PI / 17);
            }
            // Fades to the left, where the text stands.
            const double visible = std::pow(std::clamp((u - 190) / 290, 0.0, 1.0), 1.2);
            // The sum of the waves lies between -1.5 and 3, so the fraction runs from 0 to 1 and
            // the mixed colours stay between their two ends.
            const double light = visible * std::pow((wave + 1.5) / 4.5, 2);
            const auto mixed = [&](int dark, int bright) { return int(dark + (bright - dark) * light); };
            line[x] = qRgb(mixed(18, 255), mixed(42, 190), mixed(69, 120));
        }
    }
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    // From here on positions and font sizes are in units of the 480 x 280 picture at either scale.
    painter.scale(scale, scale);
    QFont font("DejaVu Sans");
    font.setPixelSize(54);
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(QPointF(34, 138), "Tavro");
    // The painter holds its own copy of the font, so these changes need the second setFont()
    // below.
    font.setPixelSize(13);
    font.setBold(false);
    painter.setFont(font);
    painter.setPen(QColor("#c5d8ea"));
    painter.drawText(QPointF(37, 168), "Image analysis for");
    painter.drawText(QPointF(37, 186), "high-resolution electron microscopy");
    return picture;
}

// ---- cursors: black and white, with a mask that is black where they cover

void DrawZoomCursor(QPainter &painter, bool plus)
{
    // Plain black and white without antialiasing, because the result is stored with one bit per
    // pixel.
    painter.setPen(QPen(Qt::black, 2));
    painter.setBrush(Qt::white);
    painter.drawEllipse(QRect(8, 8, 16, 16));
    painter.drawLine(12, 16, 20, 16);
    if (plus)
        painter.drawLine(16, 12, 16, 20);
    // The handle comes last and overlaps the rim of the glass; flat caps end it squarely.
    painter.setPen(QPen(Qt::black, 4, Qt::SolidLine, Qt::FlatCap));
    painter.drawLine(22, 22, 29, 29);
}

void DrawPickerCursor(QPainter &painter)
{
    // The tip lies at 8, 23.
    painter.setPen(QPen(Qt::black, 1));
    painter.setBrush(Qt::white);
    const QPoint glass[] = {{8, 23}, {9, 19}, {17, 11}, {20, 14}, {12, 22}};
    painter.drawPolygon(glass, 5);
    // The brush matters for the bulb below; the two lines use the pen alone and lie side by side
    // to make a thicker collar.
    painter.setBrush(Qt::black);
    painter.drawLine(14, 9, 22, 17);
    painter.drawLine(15, 9, 22, 16);
    const QPoint bulb[] = {{17, 10}, {21, 6}, {24, 6}, {25, 7}, {25, 10}, {21, 14}};
    painter.drawPolygon(bulb, 6);
}

void SaveCursor(const QString &folder, const QString &name, const QString &mask,
                const std::function<void(QPainter &)> &draw)
{
    // The drawing goes onto a transparent picture first, so that its alpha tells which pixels it
    // covers, even white ones.
    QImage picture(32, 32, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    draw(painter);
    // Painting has to be finished before the pixels are read.
    painter.end();

    QImage cursor(32, 32, QImage::Format_RGB32), cover(32, 32, QImage::Format_RGB32);
    cursor.fill(Qt::white);
    cover.fill(Qt::white);
    for (int y = 0; y < 32; ++y) {
        for (int x = 0; x < 32; ++x) {
            // An untouched pixel stays white in both pictures. A covered one at 10, 10 is copied
            // to the cursor and blackens 9 to 11 each way in the mask; the bounds 0 and 31 stop
            // this at the border.
            if (qAlpha(picture.pixel(x, y)) == 0)
                continue;
            cursor.setPixel(x, y, picture.pixel(x, y));
            // A white rim keeps the cursor visible on black.
            for (int v = std::max(y - 1, 0); v <= std::min(y + 1, 31); ++v)
                for (int u = std::max(x - 1, 0); u <= std::min(x + 1, 31); ++u)
                    cover.setPixel(u, v, qRgb(0, 0, 0));
        }
    }
    // folder already ends in a slash, so the name is simply appended.
    cursor.convertToFormat(QImage::Format_Mono).save(folder + name);
    cover.convertToFormat(QImage::Format_Mono).save(folder + mask);
}

void SaveIcon(const QString &path, int size, const TDrawing &draw, const QColor &ink, const QColor &accent,
              bool pressed = false)
{
    QImage picture(size, size, QImage::Format_ARGB32_Premultiplied);
    // A new QImage has undefined contents, so it has to be cleared before drawing.
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    // Maps the 32 units of a drawing onto the picture: at size 64 each unit takes two pixels.
    painter.scale(size / 32.0, size / 32.0);
    TPen pen{painter, ink, accent};
    // The ground is painted before the drawing, which would otherwise be hidden beneath it.
    if (pressed) {
        pen.Fill(kPressedGround);
        painter.drawRoundedRect(QRectF(1, 1, 30, 30), 5, 5);
    }
    draw(pen);
    painter.end();
    picture.save(path);
}

void SaveBothSizes(const QString &path, const TDrawing &draw, const QColor &ink, const QColor &accent,
                   bool pressed = false)
{
    // The 64-pixel version is drawn anew rather than enlarged, so its edges stay sharp.
    SaveIcon(path + ".png", 32, draw, ink, accent, pressed);
    SaveIcon(path + "@2x.png", 64, draw, ink, accent, pressed);
}

struct TIcon {
    // The file name without folder, suffix or the endings "2" and "@2x", which are added when
    // saving.
    const char *name;
    TDrawing draw;
};

// Each entry gives four files: normal and pressed, both at two sizes.
const TIcon kTools[] = {
    {"pointer", DrawPointer},
    {"HandTool", DrawHand},
    {"rectselection", DrawRectangleSelection},
    {"ovalselection", DrawOvalSelection},
    {"polyselection", DrawPolygonSelection},
    {"magnifyingGlass", DrawMagnifier},
    {"LineTool", DrawLineTool},
    {"ruler", DrawRuler},
    {"LatticeTool", DrawLattice},
    {"LineTrace", DrawLineTrace},
    {"SpotMaskTool", DrawSpotMask},
    {"LatticeMaskTool", DrawLatticeMask},
    {"CircularMaskTool", DrawAnnularMask},
    {"WedgeTool", DrawWedgeMask},
    {"WedgeMask", DrawLineMask},
    {"rangeSelect", DrawRangeSelection},
};

// These have no pressed form and give two files each.
const TIcon kIcons[] = {
    {"runScript", DrawRun},   {"stopScript", DrawStop},   {"folder", DrawFolder},
    {"dataset", DrawDataSet}, {"datatype", DrawDataType}, {"attribute", DrawAttribute},
};

} // namespace

int main(int argc, char **argv)
{
    // Has to be set before the application object, which picks its platform on construction. Thus
    // no display is needed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    // Without an argument the pictures go to Images below the current folder. QImage::save()
    // doesn't create folders, so it has to exist.
    const QString folder = application.arguments().value(1, "Images") + '/';

    for (const TIcon &tool : kTools) {
        SaveBothSizes(folder + tool.name, tool.draw, kInk, kAccent);
        // White replaces the ink here, because the pressed ground is itself a blue close to it.
        SaveBothSizes(folder + tool.name + '2', tool.draw, Qt::white, kPressedAccent, true);
    }
    for (const TIcon &icon : kIcons)
        SaveBothSizes(folder + icon.name, icon.draw, kInk, kAccent);
    // "Black" and "White" name the ground that the lock stands on.
    for (const bool locked : {true, false}) {
        const QString name = folder + (locked ? "lockIconLocked" : "lockIconUnlocked");
        const auto draw = [locked](TPen &pen) { DrawLock(pen, locked); };
        SaveBothSizes(name + "Black", draw, QColor("#e8e8e8"), kAccent);
        SaveBothSizes(name + "White", draw, QColor("#404040"), kAccent);
    }

    // Each size is drawn by itself from the same units, not scaled down from a larger picture.
    for (const int size : {16, 24, 32, 48, 64, 128, 256})
        SaveIcon(folder + QString("tavro%1.png").arg(size), size, DrawProgramIcon, kInk, kAccent);
    SaveIcon(folder + "Morvik48.png", 48, DrawProgramIcon, kInk, kAccent);
    SplashImage(1).save(folder + "splash.png");
    SplashImage(2).save(folder + "splash@2x.png");

    // Both zoom cursors write the same mask file. That works because their bars lie inside the
    // filled glass, so plus and minus cover the same pixels.
    SaveCursor(folder, "zoomUpCursor.png", "zoomCursorMask.png", [](QPainter &p) { DrawZoomCursor(p, true); });
    SaveCursor(folder, "zoomDownCursor.png", "zoomCursorMask.png", [](QPainter &p) { DrawZoomCursor(p, false); });
    SaveCursor(folder, "pickerCursor.png", "pickerCursorMask.png", DrawPickerCursor);
    return 0;
}
