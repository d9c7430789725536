/*
 * Implements Host for a program with windows: it says that dialogs can run and takes over
 * messages, questions, file choices, the log, keyboard and mouse state, progress and notices about
 * images. Several answers come back through reference parameters beside the returned bool, as the
 * path and format of SaveImagePath do. Each override is tied to its declaration in Host, so a
 * signature has to change in both places.
 */
#pragma once

#include "core/host.h"

/// The host with windows. The program installs one before it opens the first
/// window. The bodies stand beside the windows they open.
class TWindowHost : public Host {
public:
    bool RunsDialogs() override { return true; }
    void Message(const QString &text) override;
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

    void Log(const QString &text) override;
    void OpenLog() override;
    void ClearLog(bool saveFirst) override;

    void Sound() override;
    bool AltKeyDown() override;
    bool ShiftKeyDown() override;
    bool MouseButtonDown() override;

    void OpenProgress(const QString &title) override;
    void UpdateProgress(int percent, const QString &title) override;
    void CloseProgress() override;
    // The caller owns the reporter and decides by its lifetime how long it exists. The three calls
    // above hand out no object, so they can't tell one caller's progress from another's.
    std::unique_ptr<TProgressReporter> NewProgress(const QString &title) override;

    void ReadOut(const QString &text) override;
    void Describe(const QString &text) override;
    void ImageChanged(TImage *image, bool force) override;
    void ImageGone(TImage *image) override;
    bool TellsOfViewOf(const TImage &image) override;

    void ChooseTool(int tool) override;
};
