/*
 * Ties the image of a volume's section to its volume: the pointer gives the section its text and a
 * modified state shared with the voxels, and the methods here still work once it is null.
 */
#include "documents/sectionimage.h"

#include "documents/image3d.h"
#include "documents/imagefunctions.h"

TSectionImage::TSectionImage(TImage3D *volume, TArray section)
    : TImage(std::move(section), volume->axisAngle), volume(volume)
{
    typeTag = Code("sect");
}

TImage3D *VolumeOf(const TImage &image)
{
    const auto *const section = dynamic_cast<const TSectionImage *>(&image);
    return section ? section->volume : nullptr;
}

QString TSectionImage::GetInfoText()
{
    if (!volume)
        return TImage::GetInfoText();
    return QString("Image3D Section %1\n%2\nWidth=%3, Height=%4\nDepth=%5")
        .arg(QString::number(volume->currentSection + 1), ShownName(*this), QString::number(width),
             QString::number(height), QString::number(volume->nz));
}

TObject *TSectionImage::Clone()
{
    auto *const copy = new TImage(*this);
    copy->typeTag = Code("imag");
    return copy;
}

bool TSectionImage::IsModified() const
{
    return modified || (volume && volume->modified);
}

void TSectionImage::SetModified(bool isModified)
{
    modified = isModified;
    // Both flags go together: IsModified joins them with "or", so a volume left at true would keep
    // the section modified after a save.
    if (volume)
        volume->modified = isModified;
}
