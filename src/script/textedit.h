#pragma once

#include <QPlainTextEdit>

class QCompleter;
class TScriptWindow;

/// The text of a script window: line numbers, tabs that follow the braces, a check of
/// the parentheses of every finished line, and names offered while they are typed.
/// Its window runs, stops, prints and saves.
class TTextEdit : public QPlainTextEdit {
    Q_OBJECT

public:
    explicit TTextEdit(QWidget *parent = nullptr);

    void SetCompleter(QCompleter *newCompleter); ///< not owned
    QString TextUnderCursor() const;
    int LineNumberAreaWidth() const;
    void LineNumberAreaPaintEvent(QPaintEvent *event);

    QCompleter *completer = nullptr;
    TScriptWindow *ownerWindow = nullptr;
    int indentLevel = 0; ///< tabs of the next line

public slots:
    void insertCompletion(const QString &word);
    void updateLineNumberAreaWidth();
    void updateCurrentIndentLevel();
    void checkParenthesisClosure(); ///< of the line above the cursor; tells the log

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    bool IsForCompleter(int key);
    bool RunsWindowCommand(QKeyEvent *event);
    void OfferCompletion(QKeyEvent *event, bool isShortcut);

    QWidget *mLineNumberArea;
};
