#pragma once

#include "core/document.h"

#include <QObject>

#include <tuple>
#include <vector>

class QComboBox;
class TImage;
class TImageStack;
class TRecordForm;
struct TReconstructionSetup;

/// What the dialogs that begin with a series do differently.
struct TSeriesDialog {
    QString fileTitle; ///< of the file dialog
    const char *count, *increment; ///< names of these two controls
    /// It also takes what tells how the images were taken: the set-up of an earlier job, and
    /// the list beside raw files.
    bool isReconstruction;
};
inline const TSeriesDialog kReconstructionDialog{"Open Reconstruction File", "numImages", "increment", true};

/// The choice of a focal series in a dialog: numbered files, one file with all images, a shown
/// stack or volume, the set-up of an earlier job, a list. The dialog makes the controls, in
/// any order and place; those that it doesn't have are skipped:
///
///     selectImage                 button: asks for the file
///     selectDisplayedImageStack   empty combo box: the stacks and volumes that are shown
///     fileName                    label
///     baseName, numImages, increment, sampling, startingFocus, focusStep
///                                 rows of the form, for the fields of the set-up
///     startingNumber, endingNumber  line edits: which images of a stack take part
///     checkImageSeries            button: looks through the images
///     customizeReconstruction     button of the dialog, as OK enabled with a series
///
/// A choice resets the set-up, fills it and refreshes the form.
class TSeriesInput : public QObject {
public:
    /// Once the form is complete, its buttons too. Both must outlive the input.
    TSeriesInput(TReconstructionSetup &setup, TRecordForm &form,
                 const TSeriesDialog &dialog = kReconstructionDialog);

    /// Before the job, and before a dialog that needs to know the images: takes what stands in
    /// the form, and looks for the files. The set-up then has tables with an entry for each
    /// image; values set by hand stay as long as the same images take part. False after a
    /// message, or when a number is marked.
    bool Check();
    /// Also after focus values were set by hand: the fields for them are then out of use.
    void ShowSeries();

private:
    void ForgetSeries();
    void ChooseSeriesFile();
    void ChooseShownStack(int index);
    void InspectSeries();

    bool ReadFile(const QString &path);
    bool ReadSetup(const QString &path);
    bool TakeFirstFile(const QString &path);
    void TakeStack(const TRef<TImageStack> &stack);
    void TakeFormat(const TImage &image);
    void OfferStacks();

    bool FindFiles();
    bool ReadRange();
    void FitTables();

    template<typename T>
    T *Control(const char *name) const;

    TReconstructionSetup &mSetup;
    TRecordForm &mForm;
    const TSeriesDialog &mDialog;
    const std::pair<bool, float> mBackground; ///< whether and what to subtract, before any choice
    std::vector<TRef<TImage>> mShownStacks; ///< in the order of the combo box
    int mChosenStack = 0;                   ///< its entry
    bool mHasFixedNames = false; ///< told by a text, not to be edited
    /// First, number and step of the images that the tables belong to.
    std::tuple<QString, int, int> mImagesOfTables;
};

/// A cut-off needs no more than two digits in a dialog.
float TwoDigits(float cutoff);
