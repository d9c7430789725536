#pragma once

#include <QDialog>

/// Tells that a newer version exists; accepted when the user wants it.
class TUpdateApplicationDialog : public QDialog {
    Q_OBJECT

public:
    TUpdateApplicationDialog(const QString &running, const QString &latest, QWidget *parent = nullptr);
};
