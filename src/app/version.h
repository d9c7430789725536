#pragma once

#include <QByteArray>
#include <QNetworkAccessManager>
#include <QObject>
#include <QString>

/// Number of a release, 0.0.0 while unknown.
struct TVersion {
    int major = 0, minor = 0, patch = 0;

    QString Text() const { return QString("%1.%2.%3").arg(major).arg(minor).arg(patch); }
};

extern TVersion RunningVersion; ///< from the embedded text
extern TVersion LatestVersion;  ///< from the version page

/// A version text holds major, minor and patch number, one in a line.
void ReadVersionFile();
/// Reads a version page into LatestVersion, as far as its numbers decide. True when
/// it names a newer release of the running major version.
bool IsNewerVersion(const QByteArray &page);

/// Asks the version page for the latest release. The addresses of that page and of
/// the download page are the settings "version/page" and "version/download";
/// without the first nothing is asked.
class VersionChecker : public QObject {
    Q_OBJECT

public:
    void Start();
    /// Offers a newer version, once in a run.
    static void Offer(const QByteArray &page);

signals:
    void finished(bool ok, const QByteArray &page);

private:
    QNetworkAccessManager mNetwork;
};
