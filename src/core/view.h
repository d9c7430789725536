#pragma once

#include "core/codes.h"
#include "core/geometry.h"

class QWidget;
class TDisplayObjectList;
class TImage;
class TObject;
class TSelection;

/// What a display object knows of the window or drawing area that shows it.
///
/// Screen coordinates count from the upper left corner of the picture area (a
/// document window's canvas lies below its menu bar), image coordinates in
/// pixels of the image. The conversions change their argument in place:
/// DRect, QRectF, DPoint, FPoint and QPointF exactly, IRect and QPoint rounded,
/// QRect cut to whole pixels. The two views of images cut QPoint as well.
class TView {
public:
    virtual ~TView() = default;

    virtual TCode Kind() const = 0;      ///< 'wind', 'iwnd', 'area' …
    /// An embedded view, as against a document window.
    bool IsDrawingArea() const { return Kind() == Code("area") || Kind() == Code("imgW"); }
    /// Graph windows; panes with graphs say so too.
    virtual bool IsGraph() const { return Kind() == Code("igrf"); }
    virtual QWidget *Widget() const = 0; ///< what is painted into and repainted
    virtual TImage *ShownImage() const { return nullptr; }
    /// Shows another image in place of its own, with a reference of its own.
    virtual void SetShownImage(TImage *image) {}
    virtual void ImageRenamed() {} ///< the title of a window follows the name
    virtual TDisplayObjectList *DisplayObjects() const = 0;
    virtual TSelection *CurrentSelection() const = 0;

    /// Takes the object over and puts it on top.
    virtual void AddDisplayObject(TObject *object) = 0;
    /// Removes the object; it is deleted when the list owned it.
    virtual void RemoveDisplayObject(TObject *object) = 0;

    virtual float GetZoom() const = 0; ///< screen pixels for one image pixel
    virtual QRect GetViewRect() const = 0; ///< where the picture lies; limits of drags
    virtual void GetViewSize(float &width, float &height) const = 0;
    virtual void ResetZoom() = 0;

    virtual void ScreenToImage(DRect &rect) const = 0;
    virtual void ScreenToImage(DPoint &point) const = 0;
    virtual void ScreenToImage(FPoint &point) const = 0;
    virtual void ScreenToImage(QRectF &rect) const = 0;
    virtual void ScreenToImage(QRect &rect) const = 0;
    virtual void ScreenToImage(IRect &rect) const = 0;
    virtual void ScreenToImage(QPointF &point) const = 0;
    virtual void ScreenToImage(QPoint &point) const = 0;
    virtual void ImageToScreen(DRect &rect) const = 0;
    virtual void ImageToScreen(DPoint &point) const = 0;
    virtual void ImageToScreen(FPoint &point) const = 0;
    virtual void ImageToScreen(QRectF &rect) const = 0;
    virtual void ImageToScreen(QRect &rect) const = 0;
    virtual void ImageToScreen(IRect &rect) const = 0;
    virtual void ImageToScreen(QPointF &point) const = 0;
    virtual void ImageToScreen(QPoint &point) const = 0;

    virtual int ScreenToImageX(int x) const = 0;
    virtual double ScreenToImageX(double x) const = 0;
    virtual int ScreenToImageY(int y) const = 0;
    virtual double ScreenToImageY(double y) const = 0;
    virtual int ImageToScreenX(int x) const = 0;
    virtual double ImageToScreenX(double x) const = 0;
    virtual int ImageToScreenY(int y) const = 0;
    virtual double ImageToScreenY(double y) const = 0;

    /// Graphs measure along their axes instead of in pixels; in every other
    /// view both are the identity.
    virtual void PixelToData(double &x, double &y) const {}
    virtual void DataToPixel(double &x, double &y) const {}
    virtual void AxisRanges(double &xMin, double &xMax, double &yMin, double &yMax) const
    {
        xMin = yMin = 0;
        xMax = yMax = 0;
    }
};

/// The conversions of a view whose picture is moved by an offset and enlarged
/// by a zoom: screen = image × zoom + offset on each axis. Views inherit it and
/// say where the picture lies.
class TMappedView : public TView {
public:
    void ScreenToImage(DRect &rect) const override;
    void ScreenToImage(DPoint &point) const override;
    void ScreenToImage(FPoint &point) const override;
    void ScreenToImage(QRectF &rect) const override;
    void ScreenToImage(QRect &rect) const override;
    void ScreenToImage(IRect &rect) const override;
    void ScreenToImage(QPointF &point) const override;
    void ScreenToImage(QPoint &point) const override;
    void ImageToScreen(DRect &rect) const override;
    void ImageToScreen(DPoint &point) const override;
    void ImageToScreen(FPoint &point) const override;
    void ImageToScreen(QRectF &rect) const override;
    void ImageToScreen(QRect &rect) const override;
    void ImageToScreen(IRect &rect) const override;
    void ImageToScreen(QPointF &point) const override;
    void ImageToScreen(QPoint &point) const override;
    int ScreenToImageX(int x) const override;
    double ScreenToImageX(double x) const override;
    int ScreenToImageY(int y) const override;
    double ScreenToImageY(double y) const override;
    int ImageToScreenX(int x) const override;
    double ImageToScreenX(double x) const override;
    int ImageToScreenY(int y) const override;
    double ImageToScreenY(double y) const override;

protected:
    /// Offset and zoom of the picture at this moment, for each axis.
    virtual DPoint MappingOffset() const = 0;
    virtual DPoint MappingZoom() const = 0;
    /// Views of images cut a converted QPoint to whole pixels, others round it.
    virtual bool CutsPoints() const { return false; }
};
