#pragma once

#include "frame/floatingwindow.h"

class QLabel;

/// What is under the mouse, and below it the description of the current object;
/// one for the program. It is written through the functions ShowInfo… of
/// core/host.h.
class TInfoWindow : public TFloatingWindow {
    Q_OBJECT

public:
    explicit TInfoWindow(QWidget *parent = nullptr);
    ~TInfoWindow() override;

    void SetReadout(const QString &text);
    void SetDescription(const QString &text);

private:
    QLabel *mReadout, *mDescription;
    QString mDescribed;
    double mReadoutFont; ///< doesn't grow over the same object, where it would flicker
};
