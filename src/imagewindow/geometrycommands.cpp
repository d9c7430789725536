#include "documents/image.h"
#include "frame/commandtables.h"
#include "frame/recordform.h"

namespace {

void AskForRepeat(TView &view)
{
    int x = 1, y = 1;
    TRecordForm form("TGetTwoNumbersDialog", "Input Two Numbers", view.Widget());
    form.Number("firstNumber", "Repeat in X Direction", x, 1);
    form.Number("secondNumber", "Repeat in Y Direction", y, 1);
    if (form.Run())
        TImageCommand{"Repeated ", "Repeat", [=](TImage &image) { image.Repeat(x, y); }}(view);
}

} // namespace

TCommandTable GeometryCommands()
{
    static const TCommand rows[] = {
        {"doScale", Code("scal"), kReal},
        {"doRotate", Code("rota"), kReal},
        {"doOversample", Code("oSmp"), kReal, {}, kReal},
        {"doRepeat", Code("RePt"), kReal, AskForRepeat},
        {"doPad", Code("pad "), kReal, {}, kReal},
        {"doBinImageBy2", Code("Bin2"), kReal},
        {"doBinImageBy3", Code("Bin3"), kReal},
        {"doBinImageBy4", Code("Bin4"), kReal},
        {"doBinImageByN", Code("BinN"), kReal},
        {"doFlipAboutVerticalAxis", Code("flvr"), kReal},
        {"doFlipAboutHorizontalAxis", Code("flhr"), kReal},
        {"doRotateRight", Code("rtrg"), kReal},
        {"doRotateLeft", Code("rtlf"), kReal},
    };
    return rows;
}
