#pragma once

#include "core/array.h"
#include "core/messages.h"
#include "displayobjects/line.h"

#include <QPointer>

#include <memory>

class TGraphWindow;

/// Intensity profile along a line over an image. A graph window can show it; its
/// cursor sets markers on the line. The pen width is the width over which the profile
/// integrates. The profile exists from the moment that the trace was found valid, and
/// then follows the line and the image.
class TLineTrace : public TLine, public TListener, public TCommander {
public:
    struct TMarker {
        bool set = false;
        float position = 0; ///< samples
    };

    TLineTrace(const QPoint &point, TImage *image);
    TLineTrace(const TLineTrace &source);
    ~TLineTrace() override; ///< sends 'cMsk'

    /// Samples the image; the graph follows or is opened. This and RespondToMessage stand with
    /// the windows of graphs.
    virtual void ComputeProfile();
    /// The sampling alone: count × 2, positions and values. Brings the ends into the
    /// image and into order. None for a line without a length.
    std::unique_ptr<TArray> SampleProfile();
    bool IsValid(); ///< orders the ends; needs more than 4 pixels
    void AskIntegrationWidth();
    void SetMarkers(float position1, float position2); ///< −1: leaves the second; sends 'cMrk'
    void ClearMarkers();

    void RespondToMessage(TMessage *message) override; ///< 'chIM': new profile

    /// Samples the image of its new view, and none without a view.
    void SetWidget(TView *window) override;
    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override;
    bool MouseDoubleClick(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    bool ContextMenu(QContextMenuEvent *event) override;
    QString GetInfoText() override;
    TObject *Clone() override;

    std::unique_ptr<TArray> profile;
    TImage *image; ///< not owned
    TMarker marker1, marker2;
    float profileMin = 0, profileMax = 0;
    QPointer<TGraphWindow> graphWindow;
    bool opensGraph = true; ///< not once the user has closed it, until he drags the line again

protected:
    const TImage *MeasuredImage() const override { return image; }
    float ShownWidth() override; ///< of the band that is averaged
    DRect Limits() override;     ///< the image
    DRect EndLimits() override;  ///< none: the profile brings the end back

private:
    void PlaceEnds();
    void TakeImage();
    void DrawMarker(QPainter *painter, const TMarker &marker);
};
