#pragma once

#include "core/array.h"
#include "core/messages.h"
#include "displayobjects/line.h"

#include <QPointer>

#include <memory>

class TGraphWindow;
class TImage;

/// Intensity profile along a line, which its image owns. A graph window can show
/// it; its cursor sets markers on the line. The pen width is the width over which
/// the profile integrates.
class TLineTrace : public TLine, public TListener, public TCommander {
public:
    struct TMarker {
        bool set = false;
        float position = 0; ///< samples
    };

    TLineTrace(const QPoint &point, TImage *image);
    TLineTrace(const TLineTrace &source);
    ~TLineTrace() override; ///< ends the link of the graph, sends 'cMsk'

    /// Samples the image; the graph follows or is opened (graphs/linetracegraph.cpp).
    virtual void ComputeProfile();
    /// The sampling alone: count × 2, positions and values.
    std::unique_ptr<TArray> SampleProfile();
    bool IsValid(); ///< orders the ends; needs more than 4 pixels
    void AskIntegrationWidth();
    void SetMarkers(float position1, float position2); ///< −1: not that one; sends 'cMrk'
    void ClearMarkers();

    bool RespondToMessage(TMessage *message) override; ///< 'chIM', 'chCM': new profile
    void ListenToMessage(TMessage *message, bool &handled) override;

    void Draw(QPainter *painter) override;
    void MoveBy(int dx, int dy) override;
    bool MouseDoubleClick(QMouseEvent *event, int tool) override;
    bool MouseMove(QMouseEvent *event, int tool) override;
    bool ContextMenu(QContextMenuEvent *event) override;
    QString GetInfoText() override;
    TObject *Clone() override;
    float GetAngle() override;

    std::unique_ptr<TArray> profile;
    TImage *image;
    TMarker marker1, marker2;
    float profileMin = 0, profileMax = 0;
    QPointer<TGraphWindow> graphWindow;
};
