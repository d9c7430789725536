#include "core/filenames.h"
#include "core/safewriter.h"
#include "documents/imagestack.h"
#include "fileformats/mrc.h"

// The new MRC file that an operation on a stack on disk writes, image by image.

QString TImageStack::MakeOutputName(const QString &label) const
{
    const QString name = path.isEmpty() ? QString("ImageStack") : WithoutSuffix(title);
    return StartFolder(path) + '/' + name + '_' + label + ".mrc";
}

bool TImageStack::OpenOutputMRCFile(const QString &target)
{
    output = std::make_unique<TSafeWriter>(WithSuffix(target, "mrc"));
    if (!output->IsOpen())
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
        if (!WriteMRCHeader(*output, header, path))
            return false;
        outputStart = output->Position();
    }
    // An image of another size than the first, or out of order, would spoil the file.
    const qint64 bytes = image.array.DataByteCount();
    if (output->Position() != outputStart + index * bytes)
        return false;
    return output->Write(image.array.Read(), bytes);
}

bool TImageStack::CloseOutputMRCFile()
{
    const std::unique_ptr<TSafeWriter> file = std::move(output);
    return file && file->Commit();
}
