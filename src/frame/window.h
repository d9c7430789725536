#pragma once

#include "frame/objectview.h"

#include <QMainWindow>
#include <QPointer>

#include <array>
#include <memory>

class QPinchGesture;
class QPrinter;
class TAnnotation;
class TImageWidget;
class TMenuForm;

/// The central widget of a document window: the area below the menu bar that the
/// picture is drawn on. It hands its events to the window's handlers in its own
/// coordinates.
class TCanvas : public QWidget {
    Q_OBJECT

public:
    explicit TCanvas(class TWindow *window);

protected:
    bool event(QEvent *event) override;

private:
    TWindow *mWindow;
};

/// Base of every document window: a picture with objects over it, the shared menu bar,
/// a tag ("W3") and an entry in every Windows menu. It deletes itself when closed;
/// whoever keeps a pointer to one uses QPointer.
///
/// Coordinates are those of the canvas, which begins below the menu bar: the handlers of
/// mouse, wheel and context menu get the canvas's events and no others, so tests send them
/// to Widget(). What input does is up to the kinds. A window that shows a widget of its own
/// (a text, say) makes it the central widget instead of the canvas.
///
/// Commands are found by name. Most are rows of tables (frame/commands.h), which run on
/// the view that the window names. What every kind of document does in its own way, such
/// as Copy and Save, is a slot without arguments.
class TWindow : public QMainWindow, public TObjectView {
    Q_OBJECT

public:
    TWindow();
    ~TWindow() override;

    // --- the document
    virtual void Activate() {}
    virtual bool IsModified() { return modified; }
    virtual void SetModified(bool isModified) { modified = isModified; }
    void Redraw() override; ///< the picture, Image Control and Info; kinds of windows tell others too
    virtual void CloseWindow();
    virtual void Dismiss() { CloseWindow(); } ///< closes without a question
    virtual bool LosesChanges() { return IsModified(); } ///< by closing, which therefore asks
    virtual bool LosesByExit() { return LosesChanges(); } ///< which closes all windows at once
    virtual bool MaybeSave(); ///< whether it may close; asks when something would be lost
    virtual bool LoadFile(const QString &path);
    virtual QPixmap *RenderToPixmap() { return nullptr; } ///< a movie frame, new
    void PrintOn(QPrinter &printer); ///< as large as it fits on the page, in its middle

    // --- tag, title, place
    /// Below 0 the lowest free tag. Kinds choose whether a tag in use is shared.
    virtual void AssignWindowTag(int n);
    virtual void SetWindowTag(int n); ///< changes tag and title
    int WindowTag() const { return mTag; } ///< −1 none
    QPoint GetWindowPosition() const;
    void setVisible(bool visible) override; ///< without the keyboard while people work in another program
    void SetTitle(const QString &title) { setWindowTitle(title); }
    QSize CanvasSize() const;
    /// Gives the canvas this size; the window grows by its menu bar and keeps its
    /// upper left corner.
    void ResizeCanvas(int width, int height);

    TAnnotation *FindAnnotation(int number) const;

    // --- TView
    TCode Kind() const override { return kind; }
    QWidget *Widget() const override; ///< the canvas
    QRect GetViewRect() const override;
    void GetViewSize(float &width, float &height) const override;

    // --- menus
    virtual void SetupMenuCallBacks(); ///< kinds call it while they are built
    void UpdateMenus(); ///< after a change that enables other commands
    /// An entry or a submenu by its object name, none when absent.
    QAction *MenuAction(const QString &name) const;
    void EnableActions(const QStringList &names, bool enable); ///< of slots
    void SetActionText(const QString &name, const QString &text);

    // --- commands by name
    /// What the menus act on: the window itself, or the pane that has been clicked last.
    TView *CommandView();
    /// Gives the pane menus, Image Control and Info. Windows with panes begin with the first.
    void UsePane(TImageWidget &pane);
    bool HasCommand(const QByteArray &name); ///< whether a menu can offer it now
    bool RunCommand(const QByteArray &name); ///< false when there is no such command

    TCode kind = Code("wind");
    /// What lay over the image while a window of another kind showed it. It comes back with one.
    std::map<TCode, std::unique_ptr<TDisplayObjectList>> drawnElsewhere;
    bool modified = false;
    bool maximized = false, fullScreen = false;
    int backgroundMode = 0; ///< 0 light, 1 dark
    std::array<QAction *, 8> recentFileActions{};
    int untitledNumber = -1;
    QString tagText = "W-1";

signals:
    void backgroundModeChanged(int mode);

public slots:
    virtual void bringToFront();
    virtual void handleBackgroundChanged(int mode);
    virtual bool handleCommand(int code); ///< true when the window knows the code

    // --- commands
    virtual void doCommandClose();
    virtual void doCommandSelectAll();
    virtual void doCommandPaste();
    virtual void doCommandPrint();
    virtual void doCommandClear() {}
    virtual void doCommandCut() {}
    virtual void doCommandCopy() {}
    virtual void doCommandPasteInto() {}
    virtual void doCommandDuplicate() {}
    virtual void doCommandSave() {}
    virtual void doCommandSaveAs() {}
    virtual void doCommandUndo() {}
    virtual void doCommandRedo() {}
    virtual void doCommandSaveScreen() {}
    void exit(); ///< quits the application

    // --- menus about to show: enable, check and name their entries
    virtual void on_actionFileMenuAboutToShow();
    virtual void on_actionEditMenuAboutToShow();
    virtual void on_actionCommandMenuAboutToShow(); ///< all that hold rows
    virtual void on_actionWindowsMenuAboutToShow();

protected:
    friend class TCanvas;

    bool event(QEvent *event) override;
    // Events of the canvas, in its coordinates.
    virtual void CanvasPaint(QPaintEvent *event);
    virtual void DrawCanvas(QPainter *painter); ///< all that it shows, for printers too
    virtual void CanvasResize(QResizeEvent *event) {}
    virtual void PinchTriggered(QPinchGesture *gesture) {}
    void contextMenuEvent(QContextMenuEvent *event) override; ///< none, also none that hides docks
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void changeEvent(QEvent *event) override;

    virtual char TagLetter() const { return 'W'; }
    virtual bool SharesTags() const { return true; } ///< a wanted tag is used though another holds it
    virtual QString DocumentName() const { return "untitled"; } ///< in the title, behind the tag
    /// For MaybeSave: held keys may answer for the user, but not when the window
    /// system closes the window, since Alt+F4 holds one.
    bool IsClosedBySystem() const { return mClosedBySystem; }

private:
    bool HasOwn(const char *slot) const;
    TCanvas *Canvas() const; ///< none when the window shows a widget of its own
    void Leave();
    void HideUntilJobEnds();

    std::unique_ptr<TMenuForm> mForm;
    TImageWidget *mUsedPane = nullptr; ///< or none
    int mTag = -1;
    bool mClosedBySystem = false;
    bool mWaitsForJob = false; ///< to close
    bool mLeft = false;        ///< no longer in lists and menus
};
