#include "core/filenames.h"
#include "core/programstate.h"
#include "core/safewriter.h"
#include "documents/imagestack.h"
#include "fileformats/mrc.h"

#include <QFileInfo>

// The new MRC file that an operation on a stack on disk writes, image by image.

struct TMRCOutput {
    TSafeWriter file;
    qint64 start = 0; ///< of the first image
    TMRCStatistics statistics;
};

QString TImageStack::MakeOutputName(const QString &label) const
{
    const QString name = origin.path.isEmpty() ? QString("ImageStack") : WithoutSuffix(title).replace('/', '_');
    // When that folder has gone, the user is asked, and not another one taken.
    const bool isBeside = ScriptDirectory.isEmpty() && !origin.path.isEmpty();
    const QString folder = isBeside ? QFileInfo(origin.path).absolutePath() : StartFolder(origin.path);
    // Beside tilt.mrc there may be tilt.ser and tilt.st.
    const QString suffix = QFileInfo(origin.path).suffix();
    const QString kind = suffix.toLower() == "mrc" || KindOf(origin.path).isEmpty() ? QString() : '.' + suffix;
    return folder + '/' + name + kind + '_' + label + ".mrc";
}

bool TImageStack::OpenOutputMRCFile(const QString &target)
{
    output.reset(new TMRCOutput{TSafeWriter(WithSuffix(target, "mrc")), 0, {}});
    if (!output->file.IsOpen())
        output.reset();
    return output != nullptr;
}

bool TImageStack::AddImageToMRCFile(TImage &image, int index)
{
    if (!output)
        return false;
    if (index == 0) {
        MRCHeader header;
        MakeMRCHeaderForImage(header, image);
        DescribeMRCSeries(header, *this);
        if (!WriteMRCHeader(output->file, header, MRCContentOf(*currentImage)))
            return false;
        output->start = output->file.Position();
    }
    // An image of another size than the first, or out of order, would spoil the file.
    const qint64 bytes = image.array.DataByteCount();
    if (output->file.Position() != output->start + index * bytes)
        return false;
    output->statistics.Add(image.array);
    return output->file.Write(image.array.Read(), bytes);
}

bool TImageStack::CloseOutputMRCFile()
{
    const std::shared_ptr<TMRCOutput> whole = std::move(output);
    return whole && whole->statistics.Mend(whole->file) && whole->file.Commit();
}
