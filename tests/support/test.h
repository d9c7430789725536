#pragma once

#include <QTest>

#include <functional>
#include <memory>

/// Adds a test class to its program:
///
///     class TSpiralTest : public QObject { Q_OBJECT private slots: void radius(); };
///     TAVRO_TEST(TSpiralTest)
///     #include "spiraltest.moc"
///
/// The program runs all its classes, or those named on the command line.
#define TAVRO_TEST(Class)                                                                      \
    static const bool k##Class##Added =                                                        \
        AddTest(#Class, [] { return std::unique_ptr<QObject>(new Class); });

bool AddTest(const char *name, std::function<std::unique_ptr<QObject>()> make);
