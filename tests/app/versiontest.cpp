/*
 * Tests the reading, comparison and download of version numbers. RunningVersion is set to 1.1.2
 * before each test as the yardstick for the pages in newer_data(), and the settings are cleared
 * afterwards so that no address is left for the next test. The download runs against a small
 * server in the same process, whose reply is changed between calls of Start().
 */
#include "support/test.h"

#include "app/version.h"

#include <QFile>
#include <QSettings>
#include <QSignalSpy>
#include <QTcpServer>
#include <QTcpSocket>

class TVersionTest : public QObject {
    Q_OBJECT

private slots:
    void init() { RunningVersion = {1, 1, 2}; }
    void cleanup() { QSettings().clear(); }

    void runningVersion()
    {
        QFile file(":/Datafiles/version.txt");
        QVERIFY(file.open(QIODevice::ReadOnly));
        ReadVersionFile();
        // The numbers in the resource are parted by white space: 1, 1 and 2 on separate lines
        // become "1.1.2".
        QCOMPARE(RunningVersion.Text(), QString(file.readAll()).simplified().replace(' ', '.'));
    }

    void newer_data()
    {
        QTest::addColumn<QByteArray>("page");
        QTest::addColumn<bool>("newer");
        QTest::newRow("patch") << QByteArray("1\n1\n3\n") << true;
        QTest::newRow("minor") << QByteArray("1\r\n2\r\n0") << true;
        QTest::newRow("blank lines") << QByteArray("\n 1\n\n1\n  3") << true;
        QTest::newRow("same") << QByteArray("1\n1\n2\n") << false;
        QTest::newRow("older minor, higher patch") << QByteArray("1\n0\n9\n") << false;
        // A page counts as newer only within the same major version, so 2.0.0 doesn't.
        QTest::newRow("next major") << QByteArray("2\n0\n0\n") << false;
        QTest::newRow("major only") << QByteArray("1") << false;
        QTest::newRow("no version page") << QByteArray("<html>") << false;
        QTest::newRow("empty") << QByteArray() << false;
    }
    void newer()
    {
        QFETCH(QByteArray, page);
        QFETCH(bool, newer);
        QCOMPARE(IsNewerVersion(page), newer);
    }

    void asksTheAddressFromTheSettings()
    {
        QTcpServer server;
        QVERIFY(server.listen(QHostAddress::LocalHost));
        int requests = 0;
        QByteArray answer;
        connect(&server, &QTcpServer::newConnection, &server, [&] {
            QTcpSocket *const socket = server.nextPendingConnection();
            // answer and requests are taken by reference, so each new text counts for the next
            // reply; socket is copied, as the outer function has returned by then.
            connect(socket, &QTcpSocket::readyRead, socket, [&, socket] {
                ++requests;
                socket->readAll();
                socket->write(answer);
                // Closing marks the end of the body, as the replies give no length.
                socket->disconnectFromHost();
            });
        });
        VersionChecker checker;
        QSignalSpy finished(&checker, &VersionChecker::finished);
        // Neither this call nor the one with a file address may send a request or emit finished:
        // of five calls, three are counted at the end.
        checker.Start(); // without an address
        QSettings().setValue("version/page", "file:///etc/hostname");
        checker.Start();
        const QString address = QString("http://127.0.0.1:%1/version.txt").arg(server.serverPort());
        QSettings().setValue("version/page", address);

        answer = "HTTP/1.0 200 OK\r\n\r\n1\n1\n3\n";
        checker.Start();
        QTRY_COMPARE(finished.count(), 1);
        QCOMPARE(finished[0], QVariantList({true, QByteArray("1\n1\n3\n")}));

        // A page without end is cut off.
        answer = "HTTP/1.0 200 OK\r\n\r\n" + QByteArray(5'000'000, '1');
        checker.Start();
        QTRY_COMPARE(finished.count(), 2);
        QCOMPARE(finished[1][1].toByteArray().size(), 255);

        answer = "HTTP/1.0 404 Not Found\r\n\r\n";
        checker.Start();
        QTRY_COMPARE(finished.count(), 3);
        QCOMPARE(finished[2][0].toBool(), false);
        QCOMPARE(requests, 3);
    }
};

TAVRO_TEST(TVersionTest)
#include "versiontest.moc"
