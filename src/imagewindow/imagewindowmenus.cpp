#include "imagewindow/imagewindow.h"

#include "core/clipboard.h"
#include "core/lists.h"
#include "core/openers.h"
#include "displayobjects/selection.h"
#include "imagewindow/imagemenu.h"

namespace {

/// What menu entries ask of the window and its image.
enum TFact : unsigned {
    kReal = 1 << 0,       ///< real space
    kTransform = 1 << 14, ///< or reciprocal space
    kComplex = 1 << 1,
    kRealValues = 1 << 2,
    kSquare = 1 << 3,     ///< the selection, or the image without one
    kPlain = 1 << 4,      ///< these three: which kind of image
    kStack = 1 << 5,
    kSection = 1 << 6,
    kNoSection = 1 << 7,
    kSelection = 1 << 8,
    kLattice = 1 << 9,
    kPeaks = 1 << 10,
    kMask = 1 << 11,
    kUnlinked = 1 << 12,
    kRealUnits = 1 << 13, ///< pixels, Angstrom or nm
};

struct TMenuRule {
    const char *action;
    unsigned needs; ///< all of them
};

const TMenuRule kImageRules[] = {
    {"menuExport_Raw_Data_As", 0},
    {"menuTransform", 0},
    {"menuStatistics", 0},
    {"menuAzimuthal_Average", 0},
    {"menuPeak_Lattice_Analysis", 0},
    {"menuImage_Stack", kStack},
    {"menuFourier_Filters", kReal},
    {"menuSpatial_Filters", kReal},
    {"menuCorrelation_Convolution", kReal},
    {"menuExtract_From_Complex", kComplex},
    {"actionImageInfo", 0},

    {"actionFFT", kReal | kSquare},
    {"actionLinked_Fourier_Transform", kPlain | kReal | kSquare | kUnlinked},
    {"actionHanning_Masked_FFT", kReal | kSquare | kNoSection},
    {"actionSoft_Circular_Masked_FFT", kReal | kSquare | kNoSection},
    {"actionIFFT", kComplex | kTransform},
    {"actionPower_Spectrum", kReal | kSquare | kNoSection},
    {"actionApply_Masks", kMask},

    {"actionWienerFilterNormal", kRealValues | kReal | kSquare},
    {"actionWienerFilterWeak", kRealValues | kReal | kSquare},
    {"actionWienerFilterStrong", kRealValues | kReal | kSquare},
    {"actionWienerFilterAdjustable", kRealValues | kReal | kSquare},
    {"actionBGSNormal", kRealValues | kReal | kSquare},
    {"actionBGSWeak", kRealValues | kReal | kSquare},
    {"actionBGSStrong", kReal | kSquare},
    {"actionBGSAdjustable", kReal | kSquare},
    {"actionGaussian_Low_Pass_Filter", kReal | kSquare},
    {"actionGaussian_High_Pass_Filter", kReal | kSquare},
    {"actionAnnular_Low_Pass_Filter", kReal | kSquare},
    {"actionAnnular_High_Pass_Filter", kReal | kSquare},

    {"actionKernelConvolution", kRealValues | kReal | kNoSection},
    {"actionSharpen", kRealValues | kReal},
    {"actionSmooth", kRealValues | kReal},
    {"actionLaplacian", kRealValues | kReal},
    {"actionSobel", kRealValues | kReal},
    {"actionRemove_CCD_Defects", kRealValues | kReal},

    {"actionInvert", kRealValues | kReal},
    {"actionScale", kReal},
    {"actionRotate", kReal},
    {"actionOversample", kReal},
    {"actionRepeat", kReal},
    {"actionPad", kReal},
    {"actionFlip_about_Vertical_Axis", kReal},
    {"actionFlip_About_Horizontal_Axis", kReal},
    {"actionRotate_90_Deg_Clockwise", kReal},
    {"actionRotate_90_Deg_Counter_Clockwise", kReal},

    {"actionMin_and_Max", kReal},
    {"actionMean_and_Std_Dev", kReal},
    {"actionStatisticsAll", kReal},

    {"actionReal_Part", kComplex},
    {"actionImaginary_Part", kComplex},
    {"actionModulus", kComplex},
    {"actionModulus_Square", kComplex},
    {"actionPhase", kComplex},

    {"actionAuto_Correlation", kRealValues | kNoSection},
    {"actionCross_Correlation", kRealValues | kNoSection},
    {"actionPhase_Correlation", kRealValues | kNoSection},
    {"actionConvolute", kRealValues | kNoSection},
    {"actionDeconvolute", kRealValues | kNoSection},
    {"actionAlign_Two_Images", kRealValues | kPlain},

    {"action1D_Image", kSquare | kRealValues | kPlain},
    {"action2D_Image_Split_Plane", kSquare | kRealValues | kPlain},
    {"action2D_Image", kSquare | kRealValues | kPlain},

    {"actionTemplate_Matching", kReal},
    {"actionChange_Image_Origin", kReal},
    {"actionAverage_Extract_Motif", kNoSection | kPeaks | kPlain},

    {"actionFind_Peaks", kReal},
    {"actionAdd_Lattice", 0},
    {"actionEdit_Lattice", kLattice},
    {"actionFit_Lattice", kLattice | kPeaks | kPlain},
    {"actionKeep_Only_Peak_at_Lattice_Points", kLattice | kPeaks | kPlain},
    {"actionRemove_Peaks_at_Lattice_Points", kLattice | kPeaks | kPlain},
    {"actionAnalyze_Displacements_from_Lattice", kLattice | kPeaks},
    {"actionRemove_Peaks_Outside_Selection", kPeaks | kSelection | kPlain},
    {"actionRemove_Peaks_Inside_Selection", kPeaks | kSelection | kPlain},
    {"actionFit_Peaks_as_Single_Gaussians", kPeaks | kPlain},
    {"actionFit_Peaks_as_Pairs_of_Gaussians", kPeaks | kPlain},
    {"actionTab_Delimited_Text_File", kPeaks},
    {"actionBrelvin_Structure_File", kPeaks},
    {"actionLoad_Peaks", kPlain},

    {"actionInteger_1_Byte_Signed", kRealValues | kPlain},
    {"actionInteger_1_Byte_Unsigned", kRealValues | kPlain},
    {"actionInteger_2_Byte_Signed", kRealValues | kPlain},
    {"actionInteger_2_Byte_Unsigned", kRealValues | kPlain},
    {"actionInteger_4_Byte_Signed", kRealValues | kPlain},
    {"actionInteger_4_Byte_Unsigned", kRealValues | kPlain},
    {"actionReal_4_Byte", kRealValues | kPlain},
    {"actionComplex_8_Byte", kComplex | kPlain},
};

const TMenuRule kStackRules[] = {
    {"actionAlign_Stack", kStack},
    {"actionCreate_Average_of_Stack", kStack},
    {"actionSave_As_MRC_File", kStack},
    {"actionSave_As_Raw_Sequential_Images", kStack},
    {"actionSave_As_Tiff_Sequential_Images", kStack},
    {"actionSave_As_mpeg_Movie", kStack},
    {"actionExtract_Volume_to_New_Stack", kStack},
};

const TMenuRule kReconstructionRules[] = {
    {"actionAberration_Correction", kComplex},
    {"actionAnalyze_Aberrations", kComplex},
    {"actionAnalyze_Wave_Propagation_at_Peaks", kComplex},
};

/// Other ways to show the image: possible when there is a window for them.
struct TRepresentation {
    const char *viewAction, *createAction;
    int displayType;
    unsigned viewNeeds, createNeeds;
};

const TRepresentation kRepresentations[] = {
    {"actionViewAsTable", "actionCreateTable", kTable, kPlain, kPlain},
    {"actionViewAsLine_Plot", "actionCreateLine_Plot", kLines, kPlain, kPlain},
    {"actionViewAsArgand_Plot", "actionCreateArgand_Plot", kArgand, kReal | kComplex | kPlain,
     kReal | kComplex | kPlain},
    {"actionViewAsSurfacePlot", "actionCreateSurfacePlot", kSurface, kReal | kPlain, 0},
};

unsigned FactsOf(const TImageWindow &window)
{
    const TImage &image = *window.image;
    unsigned facts = image.isComplex ? kComplex : kRealValues;
    const auto add = [&facts](unsigned fact, bool holds) { facts |= holds ? fact : 0; };
    const TCode type = window.image->GetType();
    add(kPlain, type == Code("imag"));
    add(kStack, type == Code("stkI"));
    add(kSection, type == Code("sect"));
    add(kNoSection, type != Code("sect"));
    add(kReal, image.realSpace);
    add(kTransform, !image.realSpace);
    add(kRealUnits, image.unitCode <= kNanometre);
    add(kUnlinked, !window.IsLinked());

    add(kSelection, window.selection != nullptr);
    const IRect region =
        window.selection ? window.selection->imageRect.ToIRect() : IRect(0, 0, image.width, image.height);
    add(kSquare, region.Width() == region.Height());
    if (const TDisplayObjectList *objects = window.DisplayObjects()) {
        add(kLattice, objects->ContainsType(Code("latt")));
        add(kPeaks, objects->ContainsType(Code("pkLs")));
        add(kMask, objects->ContainsType(Code("mask")));
    }
    return facts;
}

bool Has(unsigned facts, unsigned needs)
{
    return (facts & needs) == needs;
}

template<size_t kCount>
void Apply(TImageWindow *window, const TMenuRule (&rules)[kCount])
{
    const unsigned facts = FactsOf(*window);
    for (const TMenuRule &rule : rules)
        window->EnableActions({rule.action}, Has(facts, rule.needs));
}

} // namespace

void TImageWindow::on_actionFileMenuAboutToShow()
{
    TWindow::on_actionFileMenuAboutToShow();
    QString label = image->name;
    if (label.isEmpty())
        label = windowTitle();
    EnableActions({"actionSave"}, IsModified());
    EnableActions({"actionSave_As"}, image->hasFile);
    SetActionText("actionSave", QString("Save \"%1\"").arg(label) + (image->hasFile ? "" : "..."));
}

void TImageWindow::on_actionEditMenuAboutToShow()
{
    EnableActions({"actionUndo", "actionRedo"}, false);
    EnableActions({"actionCut", "actionDelete"}, selection || AnySelected());
    EnableActions({"actionCopy", "actionDuplicate", "actionSelect_All"}, true);
    EnableActions({"actionPaste"}, InternalClipboard.Count() > 0);
    const bool pastable = IsPastableInto(*image);
    EnableActions({"actionPasteInto"}, pastable);
    SetActionText("actionPasteInto", pastable ? "Paste Into Image" : "Paste Into");
}

void TImageWindow::on_actionViewMenuAboutToShow()
{
    TWindow::on_actionViewMenuAboutToShow();
    EnableActions({"menuImage_Representation", "menuColor_Mode"}, true);
    EnableActions({"menuComplex_Display_Mode"}, image->isComplex);
    static const char *const kParts[] = {"complexModulus", "complexPhase", "complexModulusSquare",
                                         "complexRealPart", "complexImaginaryPart"};
    for (int part = kShowModulus; part <= kShowImaginary; ++part)
        SetAction(kParts[part - 1], image->isComplex, image->complexDisplayMode == part);

    const unsigned facts = FactsOf(*this);
    for (const TRepresentation &row : kRepresentations)
        EnableActions({row.createAction}, Has(facts, row.createNeeds) && WindowOpenerFor(row.displayType));
    on_actionDisplayTypeMenuAboutToShow();
}

void TImageWindow::on_actionDisplayTypeMenuAboutToShow()
{
    const unsigned facts = FactsOf(*this);
    SetAction("actionViewAsRaster_Image", true, true);
    for (const TRepresentation &row : kRepresentations)
        SetAction(row.viewAction, Has(facts, row.viewNeeds) && WindowOpenerFor(row.displayType), false);
}

void TImageWindow::on_actionColorModeMenuAboutToShow()
{
    SetAction("actionGrayscale", true, image->paletteKind == kGreyPalette);
    SetAction("actionBlackbody_Pseudocolor", true, image->paletteKind == kBlackBodyPalette);
    SetAction("actionRainbow_Pseudocolor", true, image->paletteKind == kRainbowPalette);
}

void TImageWindow::on_actionImageMenuAboutToShow()
{
    TWindow::on_actionImageMenuAboutToShow();
    Apply(this, kImageRules);
    TObject *const object = displayObjects ? displayObjects->FindSelected() : nullptr;
    const TCode type = object ? object->GetType() : 0;
    EnableActions({"actionEdit_Masks"}, type == Code("mask"));
    EnableActions({"actionCalibrate"}, type == Code("rulr"));
    on_actionImageStackMenuAboutToShow();
}

void TImageWindow::on_actionReconstructionMenuAboutToShow()
{
    TWindow::on_actionReconstructionMenuAboutToShow();
    Apply(this, kReconstructionRules);
    // A volume is propagated already; an image must be a wave for it.
    const unsigned facts = FactsOf(*this);
    EnableActions({"actionBack_Propagation_Tomography"},
                  Has(facts, kReal | kRealUnits | (facts & kSection ? 0u : unsigned(kComplex))));
}

void TImageWindow::on_actionImageStackMenuAboutToShow()
{
    Apply(this, kStackRules);
    SetActionText("actionExtract_Volume_to_New_Stack",
                  selection ? "Extract New Stack from Selection" : "Extract New Stack from Volume...");
}
