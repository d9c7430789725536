/*
 * Finds out whether a newer release exists and offers it to the user. ReadVersionFile fills
 * RunningVersion and has to run before a page is compared. VersionChecker::Start fetches the
 * beginning of the version page and emits finished; the receiver passes the page to Offer. That
 * compares it by IsNewerVersion and shows the dialog with the numbers left in LatestVersion.
 */
#include "app/version.h"

#include "app/updateapplicationdialog.h"
#include "core/host.h"

#include <QDesktopServices>
#include <QFile>
#include <QNetworkReply>
#include <QSettings>
#include <QUrl>

#include <cstdlib>
#include <optional>
#include <utility>

TVersion RunningVersion, LatestVersion;

namespace {

constexpr int kLongestPage = 255; ///< bytes that are looked at
constexpr int kTimeout = 20000;   ///< ms

/// Takes the number of the next line that isn't empty.
std::optional<int> NextNumber(QByteArray &text)
{
    // Trimming also removes the line break with which the last call left the text, and empty
    // lines. A line without digits gives 0; only the end of the text gives no number.
    text = text.trimmed();
    if (text.isEmpty())
        return {};
    const int number = std::atoi(text.constData()); // up to the end of the line
    const int end = text.indexOf('\n');
    text = end < 0 ? QByteArray() : text.mid(end);
    return number;
}

/// An address from the settings; empty unless it leads into the web.
QUrl WebAddress(const char *key)
{
    // Other schemes, such as that of a local file, would otherwise reach the network request or
    // the desktop.
    const QUrl address = QSettings().value(key).toUrl();
    return address.scheme() == "http" || address.scheme() == "https" ? address : QUrl();
}

} // namespace

void ReadVersionFile()
{
    QFile file(":/Datafiles/version.txt");
    if (!file.open(QIODevice::ReadOnly))
        return;
    QByteArray text = file.readAll();
    // Numbers that are missing at the end become 0.
    for (int *number : {&RunningVersion.major, &RunningVersion.minor, &RunningVersion.patch})
        *number = NextNumber(text).value_or(0);
}

bool IsNewerVersion(const QByteArray &page)
{
    QByteArray text = page.left(kLongestPage);
    LatestVersion = {};
    const std::pair<int *, int> numbers[] = {{&LatestVersion.major, RunningVersion.major},
                                             {&LatestVersion.minor, RunningVersion.minor},
                                             {&LatestVersion.patch, RunningVersion.patch}};
    // The first number that differs decides. With 2.3.1 running, 2.4 is newer, and the patch
    // number stays 0 in LatestVersion; 2.2.9 is older; 3.0.0 doesn't count, as its major number
    // differs. A page that ends before any difference isn't newer.
    for (const auto &[latest, running] : numbers) {
        const std::optional<int> number = NextNumber(text);
        if (!number)
            return false;
        *latest = *number;
        if (*number != running)
            return latest != &LatestVersion.major && *number > running;
    }
    return false;
}

void VersionChecker::Start()
{
    const QUrl address = WebAddress("version/page");
    if (address.isEmpty())
        return;
    QNetworkRequest request(address);
    request.setTransferTimeout(kTimeout);
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    QNetworkReply *const reply = mNetwork.get(request);
    // The start of the page is enough; whoever sends more isn't listened to.
    reply->setReadBufferSize(4 * kLongestPage);
    const auto take = [this, reply](bool ok) {
        // Disconnected first, because abort emits finished and would lead here again. The page is
        // read before abort closes the reply, and the reply is deleted later because it is still
        // sending its signal.
        reply->disconnect(this);
        const QByteArray page = reply->read(kLongestPage);
        reply->abort();
        reply->deleteLater();
        emit finished(ok, page);
    };
    connect(reply, &QNetworkReply::finished, this,
            [take, reply] { take(reply->error() == QNetworkReply::NoError); });
    // Once enough bytes are there, the rest isn't waited for. A shorter page is taken when the
    // reply finishes.
    connect(reply, &QNetworkReply::readyRead, this, [take, reply] {
        if (reply->bytesAvailable() >= kLongestPage)
            take(true);
    });
}

void VersionChecker::Offer(const QByteArray &page)
{
    static bool offered = false;
    // The order matters: exchange is reached only with a newer version, so a page without one
    // doesn't use up the single offer.
    if (!IsNewerVersion(page) || std::exchange(offered, true))
        return;
    TUpdateApplicationDialog dialog(RunningVersion.Text(), LatestVersion.Text());
    const QUrl download = WebAddress("version/download");
    if (RunDialog(dialog) && !download.isEmpty())
        QDesktopServices::openUrl(download);
}
