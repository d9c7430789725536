/*
 * Writes the values of an image to a raw file at a path that the user chooses. Each row of the
 * table fixes one number type as template argument, so a single function serves real and complex
 * exports alike. Nothing is written unless the dialog ends with a choice.
 */
#include "core/filenames.h"
#include "core/host.h"
#include "documents/curves.h"
#include "documents/image.h"
#include "frame/commandtables.h"
#include "peaks/fitresults.h"

// The bare numbers of an image as a file.

namespace {

template<int typeCode>
void Export(TView &view)
{
    const TRef<TImage> image = ValuesOf(view);
    TSaveDialogSetup setup = SaveDialogSetup(FileBeside(&view, "untitled.raw"), Code("BIN "));
    setup.others = TSaveDialogSetup::kWithoutFormat;
    QString path;
    if (ChooseFileToSave("Export Image As", setup, path))
        image->ExportRaw(path, typeCode, false);
}

} // namespace

TCommandTable ExportCommands()
{
    // Being static, the rows are built on the first call and stay valid after the return, so the
    // table may refer to them without copying.
    static const TCommand rows[] = {
        {"doExportAs1ByteSigned", Code("1Bsn"), kRealValues | kPlain, Export<kInt8>, kRealValues},
        {"doExportAs1ByteUnsigned", Code("1BUs"), kRealValues | kPlain, Export<kUInt8>, kRealValues},
        {"doExportAs2ByteSigned", Code("2Bsn"), kRealValues | kPlain, Export<kInt16>, kRealValues},
        {"doExportAs2ByteUnsigned", Code("2BUs"), kRealValues | kPlain, Export<kUInt16>, kRealValues},
        {"doExportAs4ByteSigned", Code("4Bsn"), kRealValues | kPlain, Export<kInt32>, kRealValues},
        {"doExportAs4ByteUnsigned", Code("4BUs"), kRealValues | kPlain, Export<kUInt32>, kRealValues},
        {"doExportAs4ByteReal", Code("4BFl"), kRealValues | kPlain, Export<kFloat32>, kRealValues},
        {"doExportAs8ByteComplex", Code("8BCm"), kComplex | kPlain, Export<kComplex64>, kComplex},
    };
    return rows;
}
