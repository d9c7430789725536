#pragma once

#include "core/document.h"
#include "fileformats/fileaxes.h"

#include <vector>

class HDFDataset;
struct HDFFileContents;
struct HDFFileObject;

/// What a dimension of a data set is, as the file tells.
struct TEMDAxis : TFileAxis {
    QString name;
    std::vector<double> values; ///< all that the file has, in the unit of the axis

    bool IsComplex() const { return name.compare("complex", Qt::CaseInsensitive) == 0; }
};

/// Whether the object is what an EMD file is about: the array of a group that is marked as
/// one with data, where data sets named "dim1" and so on describe its dimensions, or a
/// picture where microscopes of one maker put them.
bool IsEMDData(const HDFFileContents &contents, const HDFFileObject &object);

/// A data set whose plane is spanned by the dimensions that the file calls x and y, or by those
/// that it has in files of its kind.
HDFDataset OpenEMDData(const HDFFileContents &contents, const HDFFileObject &object);

/// One for each dimension.
std::vector<TEMDAxis> ReadEMDAxes(const HDFFileContents &contents, const HDFFileObject &object, int rank);

/// The part of a data set that the user has chosen, beside its plane.
struct TEMDSelection {
    std::vector<int> positions; ///< from 0, along every dimension
    std::vector<bool> whole;    ///< dimensions that make a volume of the plane
    int complexAxis = -1;       ///< whose first two positions are real and imaginary parts
};

/// New images; none when they can't be read. A list of numbers is one row, or points with their
/// own x when the axis has uneven steps, as that of a grating spectrometer.
TRef<TImage> ReadEMDPlane(const HDFDataset &data, const std::vector<TEMDAxis> &axes, const TEMDSelection &selection);
/// Whether more than a plane is chosen.
bool SpansVolume(const HDFDataset &data, const TEMDSelection &selection);
/// The section image of a volume.
TRef<TImage> ReadEMDVolume(const HDFDataset &data, const std::vector<TEMDAxis> &axes,
                           const TEMDSelection &selection);
