#pragma once

#include "core/host.h"

#include <QStringList>

/// Records what the program says and answers its questions: from the lists, in
/// order, and with their default once a list is empty. Every test class starts
/// with a fresh one, reached through Recorded().
class TRecordingHost : public Host {
public:
    TRecordingHost();
    ~TRecordingHost() override;

    bool RunsDialogs() override { return true; }
    void Message(const QString &text) override { messages << text; }
    bool Question(const QString &text, const QString &accept, const QString &reject,
                  TDefaultButton preset) override;
    TSaveAnswer SaveQuestion(const QString &text, QWidget *parent) override;
    bool Number(const QString &heading, const QString &prompt, double &value, QWidget *parent) override;
    bool Integer(const QString &prompt, int &value, QWidget *parent) override;
    bool OpenPath(QString &path) override;
    QString OpenFile(const QString &title, const QString &folder, const QString &filter) override;
    QString OpenFolder(const QString &title, const QString &folder) override;
    bool SavePath(const QString &title, const TSaveDialogSetup &setup, QString &path) override;
    bool SaveImagePath(const QString &title, const std::vector<TFileFormat> &formats, QString &path,
                       int &format) override;
    void Log(const QString &text) override { log += text; }
    void ReadOut(const QString &text) override { readOut = text; }
    void Describe(const QString &text) override { description = text; }
    void ImageChanged(TImage *image, bool force) override { changedImage = image; }
    void ImageGone(TImage *image) override;
    bool AltKeyDown() override { return alt; }
    bool ShiftKeyDown() override { return shift; }

    void Clear(); ///< everything recorded and every answer

    QStringList messages;  ///< boxes shown
    QStringList questions; ///< texts of all questions
    QString log, readOut, description;
    QString proposed; ///< the file to save in that a dialog started with
    TImage *changedImage = nullptr;

    QList<bool> answers;   ///< to questions; then the first button
    QList<TSaveAnswer> saveAnswers; ///< then Discard
    QList<double> numbers; ///< to numbers and integers; then the default
    QStringList paths;     ///< to file dialogs, an empty one cancels; then cancelled
    QString format;        ///< chosen in them; as proposed when empty
    bool alt = false, shift = false;
};

TRecordingHost &Recorded();
