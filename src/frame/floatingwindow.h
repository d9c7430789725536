#pragma once

#include <QDialog>
#include <QPointer>
#include <QTimer>
#include <QVector>
#include <QWidget>

/// Base of the three small windows that float above the documents: the tool
/// palette, the Info window and the Image Control window. They have a title and
/// no buttons, never take the focus by appearing, and close only at the end of
/// the program. Each stands below the one made before it.
class TFloatingWindow : public QWidget {
    Q_OBJECT

public:
    TFloatingWindow(const QString &title, QWidget *parent);
    ~TFloatingWindow() override;

    /// All that exist, the oldest first.
    static const QVector<TFloatingWindow *> &All();

    void GiveWayTo(const QDialog &dialog); ///< hides while the dialog is open
    bool GivesWay() const;

protected:
    void closeEvent(QCloseEvent *event) override;
    // What the controls don't use goes to the front document window.
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void showEvent(QShowEvent *event) override;

private:
    void StandBelow(const QWidget *other);
    void Place();

    TFloatingWindow *mAbove;
    QPointer<const QDialog> mGivesWayTo;
    bool mPlaced = false;
    QTimer mPlacing;
    int mTries = 0;
};
