#pragma once

#include "core/codes.h"
#include "core/mapping.h"

class QWidget;
class TDisplayObjectList;
class TImage;
class TObject;
class TSelection;

/// What a display object knows of the window or drawing area that shows it. Where the
/// picture lies, and the conversions that follow from it, stand in core/mapping.h.
class TView : public TMapped {
public:
    virtual ~TView() = default;

    virtual TCode Kind() const = 0;      ///< 'wind', 'iwnd', 'area' …
    /// An embedded view, as against a document window.
    bool IsDrawingArea() const { return Kind() == Code("area") || Kind() == Code("imgW"); }
    /// Graph windows; panes with graphs say so too.
    virtual bool IsGraph() const { return Kind() == Code("igrf"); }
    /// Of a graph the one that is read, measured and edited. Peaks count its samples.
    virtual int ActiveCurve() const { return 0; }
    virtual QWidget *Widget() const = 0; ///< what is painted into and repainted
    virtual TImage *ShownImage() const { return nullptr; }
    /// Shows another image in place of its own, with a reference of its own.
    virtual void SetShownImage(TImage *image) {}
    virtual void ImageRenamed() {} ///< the title of a window follows the name
    /// Its image has new values, or another one has taken its place: the picture and all who follow it get them, as
    /// profiles, a linked transform, Image Control and Info. The image calls it; see TImage::ShowNewValues.
    virtual void Redraw() {}
    /// The pixels of its image measure something else: a linked transform takes that over, and others, as profiles
    /// and rulers, measure anew. The image calls it; see TImage::TakeScale.
    virtual void CalibrationChanged() { Redraw(); }
    virtual TDisplayObjectList *DisplayObjects() const = 0;
    virtual TSelection *CurrentSelection() const = 0;
    virtual void SetSelection(TSelection *selection) = 0; ///< takes it over; none deletes the old one
    /// When a command has used it up; tells who follows it.
    virtual void DropSelection() { SetSelection(nullptr); }
    /// Pixels of the image, of which those inside count.
    void SetSelectionRect(const IRect &rect);
    /// Whether a transform can follow the view (or the reverse); not a second one.
    virtual bool CanBeLinked() const { return false; }

    /// Takes the object over and puts it on top.
    virtual void AddDisplayObject(TObject *object) = 0;
    /// Removes the object; it is deleted when the list owned it.
    virtual void RemoveDisplayObject(TObject *object) = 0;

    virtual float GetZoom() const = 0; ///< screen pixels for one image pixel
    virtual QRect GetViewRect() const = 0; ///< where the picture lies; limits of drags
    virtual void GetViewSize(float &width, float &height) const = 0;
    virtual void ResetZoom() = 0;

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
