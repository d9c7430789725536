#include "frame/commandtables.h"

// The bare numbers of an image as a file.

TCommandTable ExportCommands()
{
    static const TCommand rows[] = {
        {"doExportAs1ByteSigned", Code("1Bsn"), kRealValues | kPlain, {}, kRealValues},
        {"doExportAs1ByteUnsigned", Code("1BUs"), kRealValues | kPlain, {}, kRealValues},
        {"doExportAs2ByteSigned", Code("2Bsn"), kRealValues | kPlain, {}, kRealValues},
        {"doExportAs2ByteUnsigned", Code("2BUs"), kRealValues | kPlain, {}, kRealValues},
        {"doExportAs4ByteSigned", Code("4Bsn"), kRealValues | kPlain, {}, kRealValues},
        {"doExportAs4ByteUnsigned", Code("4BUs"), kRealValues | kPlain, {}, kRealValues},
        {"doExportAs4ByteReal", Code("4BFl"), kRealValues | kPlain, {}, kRealValues},
        {"doExportAs8ByteComplex", Code("8BCm"), kComplex | kPlain, {}, kComplex},
    };
    return rows;
}
