/*
 * Builds the menus of a window from the table kMenuBar and keeps their entries enabled and checked
 * to suit a view. The constructor walks the rows with a stack of open menus and files each action
 * by name in mEntries, with its TCommand if FindCommand has one. From then on entries with a
 * TCommand follow ShowCommands, and the others follow Enable. A triggered action goes through Run
 * to the window, and afterwards the front window updates its menus.
 */
#include "frame/menuform.h"

#include "core/programstate.h"
#include "frame/commands.h"
#include "frame/window.h"

#include <QAction>
#include <QMenu>
#include <QMenuBar>
#include <QPointer>

#include <algorithm>
#include <vector>

namespace {

// kSubmenu opens a menu and kSubmenuEnd closes it, so the rows between them lie inside. kToggle
// differs from kEntry only in that its action can be checked.
enum TRowKind { kSubmenu, kSubmenuEnd, kEntry, kToggle, kLine };

// The kind decides which fields have to be set. kSubmenu, kEntry and kToggle need a name and a
// text; the last two need a command as well, which a submenu may leave out. Fields left out are
// null, and the constructor tests text, shortcut and a submenu's command before it uses them.
struct TMenuRow {
    TRowKind kind;
    const char *name = nullptr;    ///< object name
    const char *text = nullptr;
    const char *command = nullptr; ///< of a submenu the slot that prepares it
    const char *shortcut = nullptr;
};

constexpr TMenuRow End{kSubmenuEnd};
constexpr TMenuRow Line{kLine};

// Every kSubmenu needs its own End. Too few would put the next menu of the bar inside the one
// before, and one too many, or an entry outside a menu, would use an empty stack. Names are the
// keys of mEntries, so they must be unique: a second row of the same name would replace the first,
// which ShowCommands and Enable then couldn't reach. Open Recent has no entries here and is grey
// after ShowCommands unless it is given some. The separator that ends Windows stays hidden until
// an action follows it, as QMenu collapses trailing separators.
const TMenuRow kMenuBar[] = {
    {kSubmenu, "menuFILE", "File", "on_actionFileMenuAboutToShow"},
    {kEntry, "action_New", "New Image...", "doCommandNewImage", "Ctrl+N"},
    {kEntry, "actionOpen", "Open Image...", "doCommandOpenImage", "Ctrl+O"},
    {kSubmenu, "menuOpen_Recent", "Open Recent"},
    End,
    Line,
    {kEntry, "actionNewStack", "New Stack From Files...", "doCommandNewImageStack", "Ctrl+Shift+N"},
    Line,
    {kEntry, "actionPlay_Movie", "Play Movie...", "doCommandPlayMovie"},
    {kEntry, "actionDump_CIF_File", "Dump CIF File...", "doCommandDumpCIFFile"},
    {kEntry, "actionParse_HDF_File", "List HDF5 File...", "doCommandParseHDFFile"},
    Line,
    {kEntry, "actionClose", "Close", "doCommandClose", "Ctrl+W"},
    {kEntry, "actionSave", "Save", "doCommandSave"},
    {kEntry, "actionSave_As", "Save As...", "doCommandSaveAs", "Ctrl+Shift+S"},
    Line,
    {kEntry, "actionNew_Script_File", "New Script File", "doCommandNewScriptFile", "Ctrl+K"},
    {kEntry, "actionOpen_Script_File", "Open Script File...", "doCommandOpenScriptFile", "Ctrl+Shift+K"},
    Line,
    {kEntry, "actionPrint", "Print...", "doCommandPrint"},
    {kEntry, "actionExit", "Exit", "exit", "Ctrl+Q"},
    End,

    {kSubmenu, "menuEdit", "Edit", "on_actionEditMenuAboutToShow"},
    {kEntry, "actionUndo", "Undo", "doCommandUndo"},
    {kEntry, "actionRedo", "Redo", "doCommandRedo"},
    Line,
    {kEntry, "actionCut", "Cut", "doCommandCut", "Ctrl+X"},
    {kEntry, "actionCopy", "Copy", "doCommandCopy", "Ctrl+C"},
    {kEntry, "actionPaste", "Paste", "doCommandPaste", "Ctrl+V"},
    {kEntry, "actionPasteInto", "Paste Into", "doCommandPasteInto"},
    {kEntry, "actionDelete", "Delete", "doCommandClear"},
    Line,
    {kEntry, "actionDuplicate", "Duplicate", "doCommandDuplicate"},
    Line,
    {kEntry, "actionSelect_All", "Select All", "doCommandSelectAll", "Ctrl+A"},
    End,

    {kSubmenu, "menuReconstruction", "Reconstruction", "on_actionCommandMenuAboutToShow"},
    {kEntry, "actionAlign_Image_Series", "Align Image Series...", "doCommandAlignImageSeries"},
    Line,
    {kEntry, "actionGerchberg_Saxton", "Gerchberg-Saxton...", "doExitWaveReconstruction"},
    {kEntry, "actionLow_Resolution_TIE_Method", "Low Resolution TIE Reconstruction...",
     "doTransportOfIntensityExitWaveReconstruction"},
    {kEntry, "actionShiske_Filter_Restoration", "Shiske Filter Reconstruction",
     "doShiskeFilterReconstruction"},
    Line,
    {kEntry, "actionAberration_Correction", "Aberration Correction...", "doAberrationCorrection"},
    {kEntry, "actionAnalyze_Aberrations", "Aberration Analysis...", "doAberrationAnalysis"},
    Line,
    {kEntry, "actionAnalyze_Wave_Propagation_at_Peaks", "Analyze Wave Propagation at Peaks...",
     "doAnalyzeWavePropagationAtPeaks"},
    {kEntry, "actionBack_Propagation_Tomography", "Back Propagation Tomography", "doBackPropagateTomography"},
    Line,
    {kEntry, "actionShowMicroscopes", "List of Defined Microscopes...", "doCommandShowMicroscopes"},
    {kEntry, "actionShowDefaultMicroscope", "Default Microscope Settings...",
     "doCommandShowDefaultMicroscope"},
    End,

    {kSubmenu, "menuView", "View", "on_actionCommandMenuAboutToShow"},
    {kSubmenu, "menuImage_Representation", "Image Representation"},
    {kToggle, "actionViewAsRaster_Image", "Raster Image", "doCommandViewAsRasterImage"},
    {kToggle, "actionViewAsTable", "Table", "doCommandViewAsTable"},
    {kToggle, "actionViewAsLine_Plot", "Line Plot(s)", "doCommandViewAsLinePlot"},
    {kToggle, "actionViewAsArgand_Plot", "Argand Plot(s)", "doCommandViewAsArgandPlot"},
    {kToggle, "actionViewAsSurfacePlot", "Surface Plot", "doCommandViewAsSurfacePlot"},
    End,
    {kSubmenu, "menuColor_Mode", "Color Mode"},
    {kToggle, "actionGrayscale", "Grayscale", "doSetGrayScalePalette"},
    {kToggle, "actionBlackbody_Pseudocolor", "Blackbody Pseudocolor", "doSetBlackBodyPalette"},
    {kToggle, "actionRainbow_Pseudocolor", "Rainbow Pseudocolor", "doSetRainbowPalette"},
    End,
    {kSubmenu, "menuComplex_Display_Mode", "Complex Display Mode"},
    {kToggle, "complexModulus", "Modulus", "displayImageModulus"},
    {kToggle, "complexPhase", "Phase", "displayImagePhase"},
    {kToggle, "complexModulusSquare", "Modulus Square", "displayImageModulusSquare"},
    {kToggle, "complexRealPart", "Real Part", "displayImageRealPart"},
    {kToggle, "complexImaginaryPart", "Imaginary Part", "displayImageImaginaryPart"},
    End,
    Line,
    {kEntry, "actionCreateTable", "Create Table From Image", "doCommandCreateTable"},
    {kEntry, "actionCreateLine_Plot", "Create Line Plots From Image",
     "doCommandCreateLinePlot"},
    {kEntry, "actionCreateArgand_Plot", "Create Argand Plots From Image",
     "doCommandCreateArgandPlot"},
    {kEntry, "actionCreateSurfacePlot", "Create Surface Plot From Image",
     "doCommandCreateSurfacePlot"},
    End,

    {kSubmenu, "menuImages", "Processing", "on_actionCommandMenuAboutToShow"},
    {kSubmenu, "menuImage_Stack", "Image Stack"},
    {kEntry, "actionAlign_Stack", "Align Stack...", "doAlignStack"},
    {kEntry, "actionCreate_Average_of_Stack", "Create Average of Stack", "doAverageStack"},
    Line,
    {kEntry, "actionSave_As_MRC_File", "Save As MRC File...", "doSaveStackAsMRCFile"},
    {kEntry, "actionSave_As_Raw_Sequential_Images", "Save As Raw Sequential Images...",
     "doSaveStackAsRawFile"},
    {kEntry, "actionSave_As_Tiff_Sequential_Images", "Save As Tiff Sequential Images...",
     "doSaveStackAsTIFFFile"},
    {kEntry, "actionSave_As_mpeg_Movie", "Save As mpeg Movie...", "doSaveStackAsMpegMovie"},
    Line,
    {kEntry, "actionExtract_Volume_to_New_Stack", "Extract Volume to New Stack...",
     "doExtractRegionFromStack"},
    End,
    Line,
    {kSubmenu, "menuExport_Raw_Data_As", "Export Raw Data As"},
    {kEntry, "actionInteger_1_Byte_Signed", "Integer 1 Byte Signed", "doExportAs1ByteSigned"},
    {kEntry, "actionInteger_1_Byte_Unsigned", "Integer 1 Byte Unsigned", "doExportAs1ByteUnsigned"},
    {kEntry, "actionInteger_2_Byte_Signed", "Integer 2 Byte Signed", "doExportAs2ByteSigned"},
    {kEntry, "actionInteger_2_Byte_Unsigned", "Integer 2 Byte Unsigned", "doExportAs2ByteUnsigned"},
    {kEntry, "actionInteger_4_Byte_Signed", "Integer 4 Byte Signed", "doExportAs4ByteSigned"},
    {kEntry, "actionInteger_4_Byte_Unsigned", "Integer 4 Byte Unsigned", "doExportAs4ByteUnsigned"},
    {kEntry, "actionReal_4_Byte", "Real 4 Byte", "doExportAs4ByteReal"},
    {kEntry, "actionComplex_8_Byte", "Complex 4 Byte", "doExportAs8ByteComplex"},
    End,
    Line,
    {kEntry, "actionFFT", "FFT", "doCommandFFT", "Ctrl+F"},
    {kEntry, "actionLinked_Fourier_Transform", "Linked Fourier Transform",
     "doCommandLinked_Fourier_Transform", "Ctrl+L"},
    {kEntry, "actionHanning_Masked_FFT", "Hanning Masked FFT", "doHanning_Masked_FFT"},
    {kEntry, "actionSoft_Circular_Masked_FFT", "Soft Circular Masked FFT", "doCircular_Masked_FFT"},
    {kEntry, "actionIFFT", "Inverse FFT", "doCommandIFFT", "Ctrl+I"},
    {kEntry, "actionPower_Spectrum", "Power Spectrum", "doPowerSpectrum"},
    Line,
    {kEntry, "actionEdit_Masks", "Edit Mask...", "doEditmask"},
    {kEntry, "actionApply_Masks", "Apply Masks", "doApplyMasks"},
    Line,
    {kSubmenu, "menuFourier_Filters", "Fourier Filters"},
    {kSubmenu, "menuWiener_Filters", "Wiener Filters"},
    {kEntry, "actionWienerFilterNormal", "Normal", "doWienerFilterNormal"},
    {kEntry, "actionWienerFilterWeak", "Weak", "doWienerFilterWeak"},
    {kEntry, "actionWienerFilterStrong", "Strong", "doWienerFilterStrong"},
    {kEntry, "actionWienerFilterAdjustable", "Adjustable", "doWienerFilterAdjustable"},
    End,
    {kSubmenu, "menuBackground_Subtraction_Filters", "Background Subtraction Filters"},
    {kEntry, "actionBGSNormal", "Normal", "doBGSFilterNormal"},
    {kEntry, "actionBGSWeak", "Weak", "doBGSFilterWeak"},
    {kEntry, "actionBGSStrong", "Strong", "doBGSFilterStrong"},
    {kEntry, "actionBGSAdjustable", "Adjustable...", "doBGSFilterAdjustable"},
    End,
    Line,
    {kEntry, "actionGaussian_Low_Pass_Filter", "Gaussian Low Pass Filter...", "doGaussianLowPassFilter"},
    {kEntry, "actionGaussian_High_Pass_Filter", "Gaussian High Pass Filter...", "doGaussianHighPassFilter"},
    Line,
    {kEntry, "actionAnnular_Low_Pass_Filter", "Annular Low Pass Filter...", "doAnnularLowPassFilter"},
    {kEntry, "actionAnnular_High_Pass_Filter", "Annular High Pass Filter...", "doAnnularHighPassFilter"},
    End,
    {kSubmenu, "menuSpatial_Filters", "Spatial Filters"},
    {kEntry, "actionKernelConvolution", "Convolution...", "doKernelConvolution"},
    Line,
    {kEntry, "actionSharpen", "Sharpen", "doSharpen"},
    {kEntry, "actionSmooth", "Smooth", "doSmooth"},
    {kEntry, "actionLaplacian", "Laplacian", "doLaplacian"},
    {kEntry, "actionSobel", "Sobel", "doSobel"},
    Line,
    {kEntry, "actionRemove_CCD_Defects", "Remove CCD Defects", "doRemoveCCDDefects"},
    End,
    Line,
    {kSubmenu, "menuTransform", "Transform"},
    {kEntry, "actionInvert", "Invert", "doInvert"},
    Line,
    {kEntry, "actionScale", "Scale...", "doScale"},
    {kEntry, "actionRotate", "Rotate...", "doRotate"},
    {kEntry, "actionOversample", "Oversample...", "doOversample"},
    Line,
    {kEntry, "actionRepeat", "Repeat...", "doRepeat"},
    {kEntry, "actionPad", "Pad...", "doPad"},
    {kSubmenu, "menuBin_Image", "Bin"},
    {kEntry, "actionBin_2_x_2", "2 x 2", "doBinImageBy2"},
    {kEntry, "actionBin_3_x_3", "3 x 3", "doBinImageBy3"},
    {kEntry, "actionBin_4_x_4", "4 x 4", "doBinImageBy4"},
    {kEntry, "actionBin_N_x_N", "N x N...", "doBinImageByN"},
    End,
    {kEntry, "actionPolar", "Polar", "doPolar"},
    Line,
    {kEntry, "actionFlip_about_Vertical_Axis", "Flip about Vertical Axis", "doFlipAboutVerticalAxis"},
    {kEntry, "actionFlip_About_Horizontal_Axis", "Flip About Horizontal Axis", "doFlipAboutHorizontalAxis"},
    {kEntry, "actionRotate_90_Deg_Clockwise", "Rotate 90 Deg. Clockwise", "doRotateRight"},
    {kEntry, "actionRotate_90_Deg_Counter_Clockwise", "Rotate 90 Deg. Counter Clockwise", "doRotateLeft"},
    End,
    {kSubmenu, "menuStatistics", "Statistics"},
    {kEntry, "actionMin_and_Max", "Min and Max", "doReportMinMax"},
    {kEntry, "actionMean_and_Std_Dev", "Mean and Std. Dev.", "doReportMeanStdDeviation"},
    {kEntry, "actionStatisticsAll", "All", "doReportAllStatistics"},
    End,
    {kEntry, "actionCalibrate", "Calibrate...", "doCalibrate"},
    Line,
    {kSubmenu, "menuExtract_From_Complex", "Extract From Complex"},
    {kEntry, "actionReal_Part", "Real Part", "extractImageRealPart"},
    {kEntry, "actionImaginary_Part", "Imaginary Part", "extractImageImaginaryPart"},
    {kEntry, "actionModulus", "Modulus", "extractImageModulus"},
    {kEntry, "actionModulus_Square", "Modulus Square", "extractImageModulusSquare"},
    {kEntry, "actionPhase", "Phase", "extractImagePhase"},
    End,
    Line,
    {kSubmenu, "menuCorrelation_Convolution", "Correlation / Convolution"},
    {kEntry, "actionAuto_Correlation", "Auto Correlation", "doAutoCorrelate"},
    {kEntry, "actionCross_Correlation", "Cross Correlation...", "doCrossCorrelate"},
    Line,
    {kEntry, "actionPhase_Correlation", "Phase Correlation...", "doPhaseCorrelate"},
    {kEntry, "actionConvolute", "Convolute...", "doConvolution"},
    {kEntry, "actionDeconvolute", "Deconvolute...", "doDeConvolution"},
    Line,
    {kEntry, "actionAlign_Two_Images", "Align Two Images...", "doAlignTwoImages"},
    End,
    {kSubmenu, "menuAzimuthal_Average", "Azimuthal Average"},
    {kEntry, "action1D_Image", "1D Image", "doAzimuthalAve1D"},
    {kEntry, "action2D_Image_Split_Plane", "2D Image Split Plane", "doAzimuthalAve2DSplitPlane"},
    {kEntry, "action2D_Image", "2D Image", "doAzimuthalAve2D"},
    End,
    Line,
    {kEntry, "actionTemplate_Matching", "Template Matching...", "doTemplateMatching"},
    Line,
    {kSubmenu, "menuPeak_Lattice_Analysis", "Peak / Lattice Analysis"},
    {kEntry, "actionFind_Peaks", "Find Peaks...", "doFindPeaks"},
    {kEntry, "actionAdd_Lattice", "Add Lattice", "doAddLattice"},
    {kEntry, "actionEdit_Lattice", "Edit Lattice...", "doEditLattice"},
    {kEntry, "actionFit_Lattice", "Fit Lattice...", "doFitLattice"},
    {kEntry, "actionKeep_Only_Peak_at_Lattice_Points", "Keep Only Peak at Lattice Points...",
     "doKeepPeaksAtLattice"},
    {kEntry, "actionRemove_Peaks_at_Lattice_Points", "Remove Peaks at Lattice Points...",
     "doKeepPeaksNotAtLattice"},
    {kEntry, "actionAnalyze_Displacements_from_Lattice", "Analyze Displacements from Lattice...",
     "doAnalyzePeakDisplacements"},
    Line,
    {kEntry, "actionRemove_Peaks_Outside_Selection", "Remove Peaks Outside Selection",
     "doKeepPeaksInSelection"},
    {kEntry, "actionRemove_Peaks_Inside_Selection", "Remove Peaks Inside Selection",
     "doKeepPeaksNotInSelection"},
    Line,
    {kEntry, "actionFit_Peaks_as_Single_Gaussians", "Fit Peaks as Single Gaussians...",
     "doFitPeaksAsSingleGaussians"},
    {kEntry, "actionFit_Peaks_as_Pairs_of_Gaussians", "Fit Peaks as Pairs of Gaussians...",
     "doFitPeaksAsDoubleGaussians"},
    Line,
    {kSubmenu, "menuSave_Peaks", "Save Peaks"},
    {kEntry, "actionTab_Delimited_Text_File", "Tab Delimited Text File...", "doSavePeaksToTextFile"},
    {kEntry, "actionBrelvin_Structure_File", "Morvik Structure File...", "doSavePeaksToStructureFile"},
    End,
    {kEntry, "actionLoad_Peaks", "Load Peaks...", "doLoadPeaksFromTextFile"},
    End,
    {kEntry, "actionAverage_Extract_Motif", "Average / Extract Motif...", "doExtractMotif"},
    {kEntry, "actionChange_Image_Origin", "Change Origin...", "doChangeImageOrigin"},
    Line,
    {kEntry, "actionImageInfo", "Image Info", "doShowImageInfo"},
    End,

    {kSubmenu, "menuWindows", "Windows", "on_actionWindowsMenuAboutToShow"},
    {kEntry, "actionAbout", "About Tavro", "showAboutScreen"},
    {kEntry, "actionShow_LogWindow", "Show Log Window", "doCommandOpenLogWindow"},
    Line,
    End,
};

} // namespace

// The actions are children of the window and their lambdas hold this form, so the form has to
// exist as long as they can be triggered. New actions are enabled until Enable or ShowCommands
// says otherwise.
TMenuForm::TMenuForm(TWindow *window) : mWindow(window)
{
    QMenuBar *const bar = window->menuBar();
    bar->setObjectName("menuBar");
    // Trace of the first rows: File finds the stack empty and goes into the bar, then Open Recent
    // goes into File and the stack is {File, Open Recent}. Its End leaves {File}, which gets the
    // separator and New Stack From Files, and the End after Exit empties the stack for Edit.
    std::vector<QMenu *> open; // from the menu in the bar down to the one being filled

    for (const TMenuRow &row : kMenuBar) {
        const QString text = row.text ? TWindow::tr(row.text) : QString();
        switch (row.kind) {
        case kSubmenu: {
            QMenu *const menu = open.empty() ? bar->addMenu(text) : open.back()->addMenu(text);
            menu->setObjectName(row.name);
            // Only the action is set, so command stays null. That lets Enable work on submenus
            // too, though ShowCommands sets the nested ones anew each time.
            mEntries[row.name].action = menu->menuAction();
            // Menus in the bar are left out, so ShowCommands doesn't grey them even when nothing
            // inside can be used. A nested one is listed before its rows are read, which puts
            // Fourier Filters ahead of Wiener Filters.
            if (!open.empty())
                mSubmenus.push_back(menu);
            if (row.command) {
                // The slot is looked up by its name at run time: a wrong one only gives a warning
                // and leaves the menu unprepared. It mustn't need arguments. row refers to an
                // element of the static table, so the capture stays valid after the loop.
                const auto prepare = [this, &row] { QMetaObject::invokeMethod(mWindow, row.command); };
                // The bar measures a menu, to find a place for it, before that is about to show.
                QObject::connect(menu->menuAction(), &QAction::hovered, window, [prepare, menu] {
                    // An open menu is left alone while the mouse moves over its title. One opening
                    // can still run the slot twice, here and for aboutToShow, so the slot has to
                    // give the same menu when repeated.
                    if (!menu->isVisible())
                        prepare();
                });
                // All that a desktop tells of that has the menus in a bar of its own.
                QObject::connect(menu, &QMenu::aboutToShow, window, prepare);
            }
            open.push_back(menu);
            break;
        }
        case kSubmenuEnd:
            open.pop_back();
            break;
        case kLine:
            open.back()->addSeparator();
            break;
        case kEntry:
        case kToggle: {
            // The window owns the action, since addAction of a menu doesn't take it over.
            auto *const action = new QAction(text, window);
            action->setObjectName(row.name);
            action->setCheckable(row.kind == kToggle);
            action->setAutoRepeat(false); // a finger that stays on Ctrl+W means one window
            // QKeySequence reads the portable form used in the table, in which Ctrl stands for the
            // Command key on macOS.
            if (row.shortcut)
                action->setShortcut(QKeySequence(row.shortcut));
            open.back()->addAction(action);
            // Whether there is a TCommand decides for good if ShowCommands or Enable has a say
            // over the entry. Only the pointer is kept, so the TCommand must outlive the form.
            mEntries[row.name] = {action, FindCommand(row.command)};
            // Run gets a QByteArray made for this call, which lives until Run returns even if the
            // command destroys the window together with this connection.
            QObject::connect(action, &QAction::triggered, window, [this, &row] { Run(row.command); });
            break;
        }
        }
    }
}

/// A command may open other windows and close this one. What it changed may enable
/// other commands, whose shortcuts must work before a menu is opened.
void TMenuForm::Run(const QByteArray &command)
{
    // Last use of this object: the form could go with a window that the command closes.
    // FrontWindow is read only afterwards, so it is the one that the command has left in front,
    // and it is tested because there may be none.
    mWindow->RunCommand(command);
    if (FrontWindow)
        FrontWindow->UpdateMenus();
}

// For an entry with a TCommand the call does nothing, as the next ShowCommands would overrule it,
// and an unknown name is ignored as well. A submenu around the entry isn't looked at again before
// the next ShowCommands, so slots are best set before that call.
void TMenuForm::Enable(const QString &name, bool enable)
{
    const auto entry = mEntries.constFind(name);
    if (entry != mEntries.constEnd() && !entry->command)
        entry->action->setEnabled(enable);
}

// Entries come first and submenus second, because a submenu takes its state from what is inside
// it. The order of the hash doesn't matter, as no entry depends on another.
void TMenuForm::ShowCommands(const TView *view)
{
    const unsigned facts = view ? FactsOf(*view) : 0;
    for (const TEntry &entry : mEntries) {
        if (!entry.command)
            continue;
        const bool isOffered = IsOffered(*entry.command, view, facts);
        entry.action->setEnabled(isOffered);
        // setChecked emits toggled but not triggered, so no command runs from here. isChecked
        // takes a reference: a toggle that is offered without a view must have none. The toggles
        // are in no action group, so only these functions keep, say, Grayscale and Rainbow
        // Pseudocolor from being checked together. A toggle that isn't offered loses its check.
        if (entry.action->isCheckable())
            entry.action->setChecked(isOffered && entry.command->isChecked && entry.command->isChecked(*view));
    }
    // The inner ones come last in the list, and first here.
    for (auto menu = mSubmenus.rbegin(); menu != mSubmenus.rend(); ++menu) {
        const QList<QAction *> actions = (*menu)->actions();
        (*menu)->menuAction()->setEnabled(std::any_of(actions.begin(), actions.end(), [](const QAction *action) {
            // A separator counts as enabled in Qt, so without the first test the two in Spatial
            // Filters would keep that menu usable with all its entries grey. An inner submenu
            // counts through its menuAction, which an earlier round has set: Wiener Filters comes
            // before Fourier Filters.
            return !action->isSeparator() && action->isVisible() && action->isEnabled();
        }));
    }
}

// Reads the table alone, so it needs no window, and keeps the order of the table. The command of a
// submenu is left out, since it prepares the menu and no entry stands for it.
std::vector<QByteArray> TMenuForm::Commands()
{
    std::vector<QByteArray> commands;
    for (const TMenuRow &row : kMenuBar)
        if (row.kind == kEntry || row.kind == kToggle)
            commands.push_back(row.command);
    return commands;
}

// Takes the width as an argument because a narrow window breaks the bar into more rows. If that
// width needs 44 and the size hint says 22, the result is 44.
int TMenuForm::BarHeight(int width) const
{
    const QMenuBar *const bar = mWindow->menuBar();
    // A native bar lies outside the window, as on macOS, and takes no height from it.
    if (bar->isNativeMenuBar())
        return 0;
    return std::max(bar->heightForWidth(width), bar->minimumSizeHint().height());
}
