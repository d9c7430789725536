#pragma once

#include "script/scriptvariable.h"

class TArray;
class TSelection;

// What operators and assignments do with images and volumes, element by element.

/// For each element the value of one branch: numbers, or images of the condition's
/// size. Images in reciprocal space pair with others as they are shown.
TScriptVariable SelectElements(const TScriptVariable &condition, const TScriptVariable &whenTrue,
                               const TScriptVariable &whenFalse);

/// An image or volume of 1 and 0, from a comparison (kLess … kOr) with a number or with another
/// one of the same size.
TScriptVariable MaskOf(const TScriptVariable &left, int operation, const TScriptVariable &right);

/// The image or volume that a name like "iradius" stands for, of the current
/// expression size; a number for "iwidth" and the like.
enum TFormula {
    kNoFormula = 0,
    kColumnFormula,
    kRowFormula,
    kPlaneFormula,
    kRadiusFormula,
    kThetaFormula,
    kPhiFormula,
    kWidthFormula,
    kHeightFormula,
    kDepthFormula,
    kPointsFormula,
};
int FormulaOf(const QString &name);
void FillByFormula(TScriptVariable &variable, int formula);

/// The image through which a window shows the object: itself, the section of a volume
/// or the current image of a stack.
TImage *ShownImage(const TScriptVariable &value);
/// The volume or stack that the image is a part of, else the image itself.
TScriptVariable DocumentOf(TImage *image);
/// Where the object comes from, with all of its images in memory.
void SetOrigin(const TScriptVariable &value, const TOrigin &origin);
/// The pixels of a picture inside an ellipse or polygon, as one row.
TArray PixelsInside(TSelection &selection, const TArray &picture);
