#pragma once

#include "core/array.h"
#include "core/messages.h"
#include "core/object.h"

#include <memory>

class TImage;
class TPropertyWindow;

/// Shape over a Fourier transform that becomes weights. Positions are those of
/// the centred picture; the mirror spot through the centre belongs to it. The
/// width of the soft edge counts only while useSoftEdge is set. Every change is
/// told as 'cMsk'.
class TMask : public TObject, public TCommander {
public:
    explicit TMask(TView *view);
    TMask(const TMask &source);
    ~TMask() override;

    virtual std::unique_ptr<TArray> MakeWeightArray(const TImage &image) = 0;
    virtual void ApplyToImage(TImage &image); ///< multiplies in place
    virtual void DrawHighlight(QPainter *painter, int part) {}
    virtual void DrawHandles(QPainter *painter) {}
    virtual bool HitTestMask(const QPoint &point) = 0; ///< handles, then the body
    virtual void StepIndex(QMouseEvent *event) {}      ///< Alt-click steps an order
    virtual void ShowOptions(const QPoint *position = nullptr); ///< the property panel
    void SetSoftEdge(int width); ///< and ticks it
    int SoftEdge() const { return useSoftEdge ? edgeWidth : 0; }
    void TellChange(); ///< 'cMsk'

    bool HitTest(const QPoint &point) override;
    bool MouseDoubleClick(QMouseEvent *event, int tool) override;
    bool ContextMenu(QContextMenuEvent *event) override;
    float GetZoom() override;

    std::unique_ptr<TPropertyWindow> panel;
    float centerX = 0, centerY = 0; ///< image pixels
    bool opaque = false;            ///< stops instead of passing
    bool useSoftEdge = false;
    int edgeWidth = 0;
    int activePart = 0; ///< what a drag moves, each kind's own
};

#define TAVRO_MASK_OVERRIDES                                                                   \
    std::unique_ptr<TArray> MakeWeightArray(const TImage &image) override;                     \
    void DrawHighlight(QPainter *painter, int part) override;                                  \
    void DrawHandles(QPainter *painter) override;                                              \
    bool HitTestMask(const QPoint &point) override;                                            \
    void Draw(QPainter *painter) override;                                                     \
    bool HitTestHandle(const QPoint &point) override;                                          \
    bool MousePress(QMouseEvent *event, int tool) override;                                    \
    bool MouseMove(QMouseEvent *event, int tool) override;                                     \
    QString GetInfoText() override;                                                            \
    TObject *Clone() override;

class TSpotMask : public TMask {
public:
    explicit TSpotMask(TView *view);
    TAVRO_MASK_OVERRIDES

    DPoint spotOffset; ///< from the centre
    float spotRadius = 0;
    bool oneSided = false;
};

class TCircleMask : public TMask {
public:
    explicit TCircleMask(TView *view);
    TAVRO_MASK_OVERRIDES

    float innerRadius = 0, outerRadius = 0;
};

class TLatticeMask : public TMask {
public:
    explicit TLatticeMask(TView *view);
    TAVRO_MASK_OVERRIDES
    void StepIndex(QMouseEvent *event) override;

    int numLatticeVectorsU = 0, numLatticeVectorsV = 0;
    DPoint vectorU, vectorV;
    float spotRadius = 0;
};

class TWedgeMask : public TMask {
public:
    explicit TWedgeMask(TView *view);
    TAVRO_MASK_OVERRIDES

    DPoint edge1, edge2;
};

class TLineMask : public TMask {
public:
    explicit TLineMask(TView *view);
    TAVRO_MASK_OVERRIDES
    void StepIndex(QMouseEvent *event) override;

    DPoint direction, spacingVector;
    int numSpacings = 0;
    float lineDistance = 0, lineWidth = 0;
};
#undef TAVRO_MASK_OVERRIDES

/// The union of all masks of a view by maximum; none without masks.
std::unique_ptr<TArray> UnionOfMaskWeights(const TView &view, const TImage &image);
