#pragma once

#include "core/typednumbers.h"

#include <QString>
#include <QWidget>

#include <functional>
#include <initializer_list>

class QCheckBox;
class QFormLayout;
class QLineEdit;
class TCircleMask;
class TLatticeMask;
class TLineMask;
class TMask;
class TSpotMask;
class TWedgeMask;

/// Small window with the properties of an object, above the window of its view. The object
/// owns it; closing only hides it. Keys that it doesn't use go to the view.
class TPropertyWindow : public QWidget {
    Q_OBJECT

public:
    explicit TPropertyWindow(QWidget *view = nullptr);
    virtual void update(); ///< shows what the mouse can change

protected:
    void keyPressEvent(QKeyEvent *event) override { PassOn(event); }
    void keyReleaseEvent(QKeyEvent *event) override { PassOn(event); }

private:
    void PassOn(QKeyEvent *event);
};

/// What the panels of the masks share: rows that tie a control to a mask. Each edit that
/// the mask takes is told as 'cMsk' at once.
class TMaskPanel : public TPropertyWindow {
public:
    void update() override;

protected:
    /// Begins with the box "Opaque mask", which every mask has.
    TMaskPanel(TMask *mask, const QString &title, const char *name);
    void AddSoftEdge();
    void AddCheck(const char *name, const QString &text, bool &field);
    void AddNumber(const char *name, QWidget *label, const QString &unit, const TTypedNumbers::TGet &get,
                   const TTypedNumbers::TTake &take);
    /// The same for a field of the mask.
    template<typename T>
    void AddField(const char *name, QWidget *label, const QString &unit, T &field,
                  const std::function<bool(double typed)> &allows);
    void OrderTabs(std::initializer_list<const char *> names);

private:
    QCheckBox *NewCheck(const char *name, const QString &text, bool &field);
    QLineEdit *NewEdit(const char *name, const TTypedNumbers::TGet &get, const TTypedNumbers::TTake &take);

    TMask *const mMask;
    QFormLayout *const mRows;
    TTypedNumbers mNumbers;
};

class TEditSpotMaskOptionsWindow : public TMaskPanel {
public:
    explicit TEditSpotMaskOptionsWindow(TSpotMask *mask);
};

class TEditCircleMaskOptionsWindow : public TMaskPanel {
public:
    explicit TEditCircleMaskOptionsWindow(TCircleMask *mask);
};

class TEditLatticeMaskOptionsWindow : public TMaskPanel {
public:
    explicit TEditLatticeMaskOptionsWindow(TLatticeMask *mask);
};

class TEditWedgeMaskOptionsWindow : public TMaskPanel {
public:
    explicit TEditWedgeMaskOptionsWindow(TWedgeMask *mask);
};

class TEditLineMaskOptionsWindow : public TMaskPanel {
public:
    explicit TEditLineMaskOptionsWindow(TLineMask *mask);
};
