/*
 * Turns key presses into edits, window commands and completions, and paints line numbers beside
 * the text. keyPressEvent directs the keys: a visible popup has the first claim, then the owner
 * window, then the handling of Return and closing braces; what remains reaches the plain editor
 * and after it the completer. Return recounts indentLevel from the braces and has the finished
 * line checked with the tokenizer. The strip of line numbers is a child widget that hands its
 * painting back to the editor, which knows where the blocks lie.
 */
#include "script/textedit.h"

#include "core/host.h"
#include "frame/keywatch.h"
#include "script/scriptwindow.h"
#include "script/tokenizer.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QPainter>
#include <QRegularExpression>
#include <QScrollBar>
#include <QTextBlock>

#include <vector>

namespace {

/// The strip with the line numbers.
class TLineNumberArea : public QWidget {
public:
    explicit TLineNumberArea(TTextEdit *editor) : QWidget(editor), mEditor(editor) {}
    QSize sizeHint() const override { return {mEditor->LineNumberAreaWidth(), 0}; }

protected:
    void paintEvent(QPaintEvent *event) override { mEditor->LineNumberAreaPaintEvent(event); }

private:
    TTextEdit *mEditor;
};

/// Characters that end a word, so that nothing is offered behind them.
const QString kEndOfWord = QString::fromUtf8("~!@#$%^&*()_+{}|:\"<>?,./;'[]\\-=“”");

// In pixels, as setTabStopDistance takes it.
constexpr int kTabWidth = 30;
// Shorter words open no list by themselves; the shortcut ignores this limit.
constexpr int kLeastPrefix = 3;

} // namespace

TTextEdit::TTextEdit(QWidget *parent) : QPlainTextEdit(parent), mLineNumberArea(new TLineNumberArea(this))
{
    setTabStopDistance(kTabWidth);
    setLineWrapMode(QPlainTextEdit::NoWrap);
    connect(this, &QPlainTextEdit::blockCountChanged, this, &TTextEdit::updateLineNumberAreaWidth);
    connect(this, &QPlainTextEdit::cursorPositionChanged, mLineNumberArea, qOverload<>(&QWidget::update));
    // When the text scrolls, dy moves the painted numbers along with it; otherwise the strip
    // repaints just the rows that changed in the text.
    connect(this, &QPlainTextEdit::updateRequest, mLineNumberArea, [this](const QRect &rect, int dy) {
        if (dy)
            mLineNumberArea->scroll(0, dy);
        else
            mLineNumberArea->update(0, rect.y(), mLineNumberArea->width(), rect.height());
    });
    // No signal has come yet, so the margin for the first line is set here.
    updateLineNumberAreaWidth();
}

// ---- line numbers

int TTextEdit::LineNumberAreaWidth() const
{
    // With 120 lines and a '9' of 8 pixels, the width is 13 + 3 * 8 = 37.
    const int digits = QString::number(std::max(1, blockCount())).length();
    return 13 + digits * fontMetrics().horizontalAdvance('9');
}

void TTextEdit::updateLineNumberAreaWidth()
{
    // The margin moves the text aside, and the strip fills the room this leaves, two pixels short
    // of the text.
    setViewportMargins(LineNumberAreaWidth() + 2, 0, 0, 0);
    const QRect inside = contentsRect();
    mLineNumberArea->setGeometry(inside.left(), inside.top(), LineNumberAreaWidth(), inside.height());
}

void TTextEdit::resizeEvent(QResizeEvent *event)
{
    QPlainTextEdit::resizeEvent(event);
    updateLineNumberAreaWidth();
}

void TTextEdit::LineNumberAreaPaintEvent(QPaintEvent *event)
{
    QPainter painter(mLineNumberArea);
    painter.fillRect(event->rect(), Qt::lightGray);
    painter.setFont(font());
    const int current = textCursor().blockNumber();
    // Blocks above the first visible one are never visited, so the cost depends on the height of
    // the window, not on the length of the script.
    for (QTextBlock block = firstVisibleBlock(); block.isValid(); block = block.next()) {
        const QRectF line = blockBoundingGeometry(block).translated(contentOffset());
        if (line.top() > event->rect().bottom())
            break;
        if (line.bottom() < event->rect().top())
            continue;
        painter.setPen(block.blockNumber() == current ? QColor(0, 0, 0) : QColor(120, 120, 120));
        // The rectangle keeps the full width but starts at -5, so right-aligned numbers end 5
        // pixels before the edge of the strip.
        painter.drawText(QRectF(-5, line.top(), mLineNumberArea->width(), fontMetrics().height()), Qt::AlignRight,
                         QString::number(block.blockNumber() + 1));
    }
}

// ---- indentation and parentheses

void TTextEdit::mousePressEvent(QMouseEvent *event)
{
    // The base class has to move the cursor first, since the level is counted for the line it
    // lands on.
    QPlainTextEdit::mousePressEvent(event);
    updateCurrentIndentLevel();
}

/// A brace indents what follows one tab deeper than the line that holds it.
void TTextEdit::updateCurrentIndentLevel()
{
    static const QRegularExpression firstWord("[A-Za-z{]");
    const int last = textCursor().blockNumber();
    indentLevel = 0;
    for (QTextBlock block = document()->firstBlock(); block.isValid() && block.blockNumber() <= last;
         block = block.next()) {
        const QString line = block.text();
        for (const QChar character : line) {
            if (character == '{')
                indentLevel = line.left(line.indexOf(firstWord)).count('\t') + 1;
            else if (character == '}')
                --indentLevel;
        }
    }
}

// Relies on Return having been inserted already, so that the finished line is the previous block.
// In the first block there is none; its text is then empty and nothing is reported.
void TTextEdit::checkParenthesisClosure()
{
    const auto tell = [](const QString &text) {
        WriteToLog(text + '\n');
        Beep();
    };
    const QString line = textCursor().block().previous().text();
    // Blanked comments keep their length, so token positions are also valid in the untouched line,
    // from which the messages are cut.
    TTokenizer tokens(WithoutComments(line)); // knows what texts hold
    std::vector<int> open;
    for (TToken token = tokens.GetToken(); !token.Is(kTextEnd); token = tokens.GetToken()) {
        if (token.Is('(') || token.Is('[')) {
            open.push_back(token.symbol);
        } else if (token.Is(')') || token.Is(']')) {
            if (open.empty()) {
                tell("Too Many Parentheseses");
                continue;
            }
            // The opening one is dropped even if the kinds differ, so that the check goes on with
            // the next pair. For "f(a[1)" the message is: Expected "f(a[1]" instead of "f(a[1)".
            const char closing = open.back() == '(' ? ')' : ']';
            open.pop_back();
            if (!token.Is(closing))
                tell("Expected \"" + line.left(token.start) + closing + "\" instead of \"" + line.left(token.end) + '"');
        }
    }
    if (!open.empty())
        tell("Missing Parenthesis");
}

// ---- keys

/// Keys that belong to the window: run, stop, print, save.
bool TTextEdit::RunsWindowCommand(QKeyEvent *event)
{
    if (!ownerWindow)
        return false;
    // Key_Enter is the key of the number pad; Key_Return breaks the line. It counts as handled
    // even when no run starts, so it never enters a line break in an editor with a window.
    if (event->key() == Qt::Key_Enter) {
        if (!ownerWindow->isRunning && !TKeyWatch::IsHeld())
            ownerWindow->runScript();
        return true;
    }
    if (!(event->modifiers() & Qt::ControlModifier))
        return false;
    switch (event->key()) {
    case Qt::Key_Period: ownerWindow->stopScript(); return true;
    case Qt::Key_P: ownerWindow->doCommandPrint(); return true;
    case Qt::Key_S: ownerWindow->fileSave(); return true;
    default: return false;
    }
}

/// A key that belongs to the open list of names. What enters a name is only its own when
/// there is something left to enter. Return leaves words as they are that stand elsewhere
/// in the script too: names of variables may begin like those of functions.
bool TTextEdit::IsForCompleter(int key)
{
    if (!completer || !completer->popup()->isVisible())
        return false;
    if (key == Qt::Key_Escape || key == Qt::Key_Backtab)
        return true;
    // Other keys go on to the editor and narrow the list through OfferCompletion.
    if (key != Qt::Key_Tab && key != Qt::Key_Return && key != Qt::Key_Enter)
        return false;
    const QModelIndex chosen = completer->popup()->currentIndex();
    const QString typed = completer->completionPrefix();
    const QRegularExpression word("\\b" + QRegularExpression::escape(typed) + "\\b",
                                  QRegularExpression::CaseInsensitiveOption);
    // The word being typed is itself one match, so more than one means that it stands elsewhere
    // too. Tab, or a row other than the first, shows a deliberate choice and skips this test. With
    // "dat" typed and "data" offered, Return breaks the line if "dat" occurs twice, while Tab
    // completes.
    const bool isKnown = key != Qt::Key_Tab && chosen.row() == 0 && toPlainText().count(word) > 1;
    if (chosen.data().toString().length() > typed.length() && !isKnown)
        return true;
    completer->popup()->hide();
    return false;
}

void TTextEdit::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    // An ignored event goes back to the completer, whose popup then acts on it.
    if (IsForCompleter(key))
        return event->ignore();
    if (RunsWindowCommand(event))
        return;
    if (key == Qt::Key_Return) {
        // With Shift too: lines are counted, and another kind of break would not be one.
        QKeyEvent lineEnd(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, "\r");
        QPlainTextEdit::keyPressEvent(&lineEnd);
        // The level is counted after the break, so text carried to the new line takes part: Return
        // between "{" and "}" gives 0, and the brace lands without a tab. The tabs come last,
        // because they need this count.
        updateCurrentIndentLevel();
        checkParenthesisClosure();
        textCursor().insertText(QString(std::max(indentLevel, 0), '\t'));
        return;
    }
    if (key == Qt::Key_BraceRight) {
        QTextCursor cursor = textCursor();
        // Typed at the end of a line that ends with a tab, the brace takes the place of that tab
        // and so stands one level further out.
        const bool isAfterTabs = cursor.block().text().endsWith('\t') && cursor.atBlockEnd();
        if (isAfterTabs && indentLevel >= 0 && !cursor.hasSelection())
            cursor.deletePreviousChar();
        QPlainTextEdit::keyPressEvent(event);
        return;
    }
    const bool isShortcut = (event->modifiers() & Qt::ControlModifier) && key == Qt::Key_E;
    if (!completer || !isShortcut)
        QPlainTextEdit::keyPressEvent(event);
    // The character has to be in the text by now, since the prefix is read from there.
    if (completer)
        OfferCompletion(event, isShortcut);
}

// ---- completion

void TTextEdit::SetCompleter(QCompleter *newCompleter)
{
    // The completer is not owned and may live on, so its choices must no longer arrive here.
    if (completer)
        disconnect(completer, nullptr, this, nullptr);
    completer = newCompleter;
    if (!completer)
        return;
    completer->setWidget(this);
    completer->setCompletionMode(QCompleter::PopupCompletion);
    completer->setCaseSensitivity(Qt::CaseInsensitive);
    connect(completer, qOverload<const QString &>(&QCompleter::activated), this, &TTextEdit::insertCompletion);
}

QString TTextEdit::TextUnderCursor() const
{
    // A copy of the cursor, so selecting the word does not change what the user sees selected.
    QTextCursor cursor = textCursor();
    cursor.select(QTextCursor::WordUnderCursor);
    return cursor.selectedText();
}

void TTextEdit::OfferCompletion(QKeyEvent *event, bool isShortcut)
{
    const Qt::KeyboardModifiers ordinary = Qt::ControlModifier | Qt::ShiftModifier;
    const QString typed = event->text();
    // Control or Shift pressed alone leaves an open list as it is.
    if ((event->modifiers() & ordinary) && typed.isEmpty())
        return;
    const QString prefix = TextUnderCursor();
    const bool isCommand = event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier);
    // The test for empty text has to precede back(), which needs a character.
    if (!isShortcut
        && (isCommand || typed.isEmpty() || prefix.length() < kLeastPrefix
            || kEndOfWord.contains(typed.back()))) {
        completer->popup()->hide();
        return;
    }
    // An unchanged prefix keeps the row the user has moved to; a new one starts again at the first
    // match.
    if (prefix != completer->completionPrefix()) {
        completer->setCompletionPrefix(prefix);
        completer->popup()->setCurrentIndex(completer->completionModel()->index(0, 0));
    }
    QRect place = cursorRect();
    // cursorRect() counts from the viewport, which begins right of the line numbers, while the
    // completer expects coordinates of the editor.
    place.translate(viewport()->pos());
    place.setWidth(completer->popup()->sizeHintForColumn(0)
                   + completer->popup()->verticalScrollBar()->sizeHint().width());
    completer->complete(place);
}

void TTextEdit::insertCompletion(const QString &word)
{
    // A completer can be handed on to another widget; its choice then belongs there.
    if (!completer || completer->widget() != this)
        return;
    const int begun = completer->completionPrefix().length();
    QTextCursor cursor = textCursor();
    if (begun > 0) {
        // One step left puts the cursor inside the typed word, so that EndOfWord finds its end and
        // not that of a following word.
        cursor.movePosition(QTextCursor::Left);
        cursor.movePosition(QTextCursor::EndOfWord);
    }
    // Adds just the missing rest, "rt" for "sq" and "sqrt", so the typed letters keep their case.
    cursor.insertText(word.mid(begun));
    setTextCursor(cursor);
}
