#pragma once

#include "frame/floatingwindow.h"

class QButtonGroup;

/// The palette with a button for each mouse tool, one for the program. The
/// current tool itself is kept by the host (CurrentTool in core/host.h).
class TToolWindow : public TFloatingWindow {
    Q_OBJECT

public:
    explicit TToolWindow(QWidget *parent = nullptr);
    ~TToolWindow() override;

    static TToolWindow *Instance(); ///< none before start-up and in most tests
    static bool HasTool(int tool);

    void ShowTool(int tool); ///< presses its button

private:
    QButtonGroup *mButtons;
};
