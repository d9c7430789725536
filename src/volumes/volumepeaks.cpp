/*
 * Gives a volume its list of peaks, ready made or read from an image, and takes it away; the
 * volume owns the list.
 */
#include "displayobjects/peak.h"
#include "documents/image3d.h"

void TImage3D::SetPeakList(TListArray<TPeak3D> *list)
{
    peakList.reset(list);
    showPeaks = true;
    peaksAtCurrentDepth = false;
}

void TImage3D::SetPeakListFromImage(const TImage &image)
{
    auto *const list = new TListArray<TPeak3D>;
    // An image with fewer than four columns gives an empty list, which still replaces the old one.
    if (image.width >= 4) {
        for (int row = 0; row < image.height; ++row) {
            auto *const peak = new TPeak3D(image.ValueAt(0, row), image.ValueAt(1, row),
                                           image.ValueAt(2, row));
            peak->value1 = image.ValueAt(3, row);
            list->Append(peak);
        }
    }
    SetPeakList(list);
}

void TImage3D::DeletePeakList()
{
    peakList.reset();
}
