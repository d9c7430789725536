#pragma once

#include <QHash>
#include <QSet>
#include <QSyntaxHighlighter>
#include <QTextCharFormat>

#include <array>

/// Colours the text of a script: words of the language, functions, members, strings
/// and comments, with a scheme for light and one for dark ground.
class Highlighter : public QSyntaxHighlighter {
    Q_OBJECT

public:
    explicit Highlighter(QTextDocument *document); ///< the scheme of the program's look

    void SetLightColors(); ///< these two colour the document anew
    void SetDarkColors();

    enum TFormat {
        kType,
        kKeyword,
        kConstant,
        kIndex,
        kClass,
        kComment,
        kQuotation,
        kFunction,
        kBuiltin,
        kMember,
        kFormatCount,
    };
    const QTextCharFormat &Format(TFormat format) const { return mFormats[format]; }

protected:
    void highlightBlock(const QString &text) override;

private:
    void SetColors(bool dark);
    int HighlightWord(const QString &text, int start);

    std::array<QTextCharFormat, kFormatCount> mFormats;
    QHash<QString, TFormat> mWords;     // of the language
    QHash<QString, TFormat> mFunctions; // when a "(" follows
    QSet<QString> mMembers;             // when a "." or "->" stands before them as well
};
