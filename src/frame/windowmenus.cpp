#include "frame/window.h"

#include "core/clipboard.h"
#include "frame/menuform.h"
#include "frame/windowlist.h"

#include <QAction>
#include <QMenu>

void TWindow::SetupMenuCallBacks()
{
    mForm->FindCommands();
    UpdateRecentFileActions(this);
}

QAction *TWindow::MenuAction(const QString &name) const
{
    return mForm->Action(name);
}

void TWindow::EnableActions(const QStringList &names, bool enable)
{
    for (const QString &name : names)
        mForm->Enable(name, enable);
}

void TWindow::SetAction(const QString &name, bool enable, bool checked)
{
    mForm->Enable(name, enable);
    if (QAction *const action = MenuAction(name))
        action->setChecked(checked);
}

void TWindow::SetActionText(const QString &name, const QString &text)
{
    // Names of images may hold an ampersand, which menus take for a mnemonic.
    if (QAction *const action = MenuAction(name))
        action->setText(QString(text).replace('&', "&&"));
}

void TWindow::UpdateMenus()
{
    on_actionFileMenuAboutToShow();
    on_actionEditMenuAboutToShow();
    on_actionViewMenuAboutToShow();
    on_actionReconstructionMenuAboutToShow();
    on_actionImageMenuAboutToShow();
}

void TWindow::on_actionFileMenuAboutToShow()
{
    static const QStringList kOff{"actionSave", "actionSave_As"};
    static const QStringList kOn{"actionClose", "actionNewStack", "actionNew_Script_File",
                                 "actionOpen_Script_File"};
    EnableActions(kOff, false);
    EnableActions(kOn, true);
    SetActionText("actionSave", tr("Save..."));
    SetActionText("actionSave_As", tr("Save As..."));
}

void TWindow::on_actionEditMenuAboutToShow()
{
    static const QStringList kOff{"actionUndo", "actionRedo", "actionCut", "actionDelete",
                                  "actionSelect_All"};
    static const QStringList kOn{"actionCopy", "actionDuplicate"};
    static const QStringList kWithClipboard{"actionPaste", "actionPasteInto"};
    EnableActions(kOff, false);
    EnableActions(kOn, true);
    EnableActions(kWithClipboard, InternalClipboard.Count() > 0);
    SetActionText("actionPasteInto", tr("Paste Into"));
}

void TWindow::on_actionViewMenuAboutToShow()
{
    static const QStringList kOff{
        "menuImage_Representation", "menuColor_Mode", "menuComplex_Display_Mode",
        "actionCreateTable", "actionCreateLine_Plot", "actionCreateArgand_Plot", "actionCreateSurfacePlot",
        "actionViewAsLine_Plot"};
    EnableActions(kOff, false);
    SetActionText("actionViewAsLine_Plot", tr("Line Plot(s)"));
}

void TWindow::on_actionImageMenuAboutToShow()
{
    static const QStringList kOff{
        "menuImage_Representation", "menuColor_Mode", "menuExport_Raw_Data_As", "menuFourier_Filters",
        "menuSpatial_Filters", "menuTransform", "menuStatistics", "menuExtract_From_Complex",
        "menuCorrelation_Convolution", "menuAzimuthal_Average", "menuPeak_Lattice_Analysis",
        "menuImage_Stack",
        "actionFFT", "actionLinked_Fourier_Transform", "actionHanning_Masked_FFT",
        "actionSoft_Circular_Masked_FFT", "actionIFFT", "actionPower_Spectrum", "actionEdit_Masks",
        "actionApply_Masks", "actionCalibrate", "actionCreate_Average_of_Stack", "actionSave_As_MRC_File",
        "actionSave_As_Raw_Sequential_Images", "actionSave_As_Tiff_Sequential_Images",
        "actionSave_As_mpeg_Movie", "actionExtract_Volume_to_New_Stack", "actionTemplate_Matching",
        "actionAverage_Extract_Motif", "actionChange_Image_Origin", "actionCross_Correlation",
        "actionPhase_Correlation", "actionConvolute", "actionDeconvolute", "actionImageInfo",
        "actionAlign_Two_Images"};
    EnableActions(kOff, false);
    EnableActions({"actionAlign_Image_Series"}, true);
}

void TWindow::on_actionReconstructionMenuAboutToShow()
{
    static const QStringList kOff{"actionAberration_Correction", "actionAnalyze_Aberrations",
                                  "actionAnalyze_Wave_Propagation_at_Peaks",
                                  "actionBack_Propagation_Tomography"};
    EnableActions(kOff, false);
}

void TWindow::on_actionWindowsMenuAboutToShow()
{
    CheckWindowInMenus(this);
}

// Only kinds of window that show an image have something to choose in these.
void TWindow::on_actionDisplayTypeMenuAboutToShow() {}
void TWindow::on_actionColorModeMenuAboutToShow() {}
void TWindow::on_actionImageStackMenuAboutToShow() {}
