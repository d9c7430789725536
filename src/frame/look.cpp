/*
 * Sets the small font and the dark look of the program's windows and asks the system which theme
 * it prefers. DarkLook records the state, so ApplyDarkLook and ClearDarkLook act only on a change.
 * Neither of them consults DarkThemeSupported or SystemUsesDarkTheme: combining these is left to
 * the caller.
 */
#include "frame/look.h"

#include "core/programstate.h"

#include <QApplication>
#include <QOperatingSystemVersion>
#include <QPalette>
#include <QSettings>
#include <QWidget>

namespace {

// The order counts, since the entries are set one after another: Button is 53 for all groups
// first, then 64 for the active one, and would stay 53 with the two swapped.
const struct {
    QPalette::ColorGroup group;
    QPalette::ColorRole role;
    QColor color;
} kDarkPalette[] = {
    {QPalette::All, QPalette::Window, {53, 53, 53}},
    {QPalette::All, QPalette::WindowText, Qt::white},
    {QPalette::All, QPalette::Base, {25, 25, 25}},
    {QPalette::All, QPalette::AlternateBase, {53, 53, 53}},
    {QPalette::All, QPalette::ToolTipBase, {42, 130, 218}},
    {QPalette::All, QPalette::ToolTipText, Qt::white},
    {QPalette::All, QPalette::Text, Qt::white},
    {QPalette::All, QPalette::Button, {53, 53, 53}},
    {QPalette::All, QPalette::ButtonText, Qt::white},
    {QPalette::All, QPalette::Link, {42, 130, 218}},
    {QPalette::All, QPalette::Highlight, {42, 130, 218}},
    {QPalette::All, QPalette::HighlightedText, Qt::black},
    {QPalette::Active, QPalette::Button, {64, 64, 64}},
    {QPalette::Disabled, QPalette::ButtonText, {128, 128, 128}},
    {QPalette::Disabled, QPalette::WindowText, {128, 128, 128}},
    {QPalette::Disabled, QPalette::Text, {128, 128, 128}},
    {QPalette::Disabled, QPalette::Light, {53, 53, 53}},
};

// The background is the blue of ToolTipBase above, {42, 130, 218} in hexadecimal, so both have to
// change together.
const char kDarkToolTips[] =
    "QToolTip { color: #ffffff; background-color: #2a82da; border: 1px solid white; }";

} // namespace

QFont SmallFont()
{
    QFont font = QApplication::font();
    font.setPointSize(8);
    return font;
}

void UseSmallFont(QWidget *content)
{
    content->setFont(SmallFont());
    // With a style sheet, as the dark look has one, children don't inherit a font.
    for (QWidget *child : content->findChildren<QWidget *>())
        child->setFont(SmallFont());
}

void ApplyDarkLook()
{
    if (DarkLook)
        return;
    DarkLook = true;
    QApplication::setStyle("Fusion");
    QPalette palette;
    for (const auto &[group, role, color] : kDarkPalette)
        palette.setColor(group, role, color);
    QApplication::setPalette(palette);
    qApp->setStyleSheet(kDarkToolTips);
}

void ClearDarkLook()
{
    if (!DarkLook)
        return;
    DarkLook = false;
    qApp->setStyleSheet({});
}

/// Windows 10 has had a theme for programs since build 17763.
bool DarkThemeSupported()
{
    const QOperatingSystemVersion first(QOperatingSystemVersion::Windows, 10, 0, 17763);
    const QOperatingSystemVersion system = QOperatingSystemVersion::current();
    // Build 17763 of Windows 10 passes and 17134 doesn't; another system fails on the type,
    // whatever its number.
    return system.type() == first.type() && system >= first;
}

bool SystemUsesDarkTheme()
{
#ifdef Q_OS_WIN
    const QSettings theme(R"(HKEY_CURRENT_USER\Software\Microsoft\Windows\CurrentVersion\Themes\Personalize)",
                          QSettings::NativeFormat);
    // Without the entry the default of 1 counts as light, so the answer is false.
    return theme.value("AppsUseLightTheme", 1).toInt() == 0;
#else
    return false;
#endif
}
