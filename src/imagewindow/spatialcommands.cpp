#include "documents/image.h"
#include "frame/commandtables.h"
#include "imagewindow/kerneldialog.h"

// Values that follow from those around them.

TCommandTable SpatialCommands()
{
    static const TCommand rows[] = {
        {"doKernelConvolution", Code("Kern"), kRealValues | kReal | kNoSection, AskForKernelConvolution},
        {"doSharpen", Code("shrp"), kRealValues | kReal},
        {"doSmooth", Code("smth"), kRealValues | kReal, TImageCommand{"Smoothed ", "Smooth", &TImage::Smooth},
         kReal},
        {"doLaplacian", Code("lapl"), kRealValues | kReal, {}, kReal},
        {"doSobel", Code("sobl"), kRealValues | kReal, {}, kReal},
        {"doRemoveCCDDefects", Code("rccd"), kRealValues | kReal},
        {"doInvert", Code("InVr"), kRealValues | kReal, {}, kReal},
    };
    return rows;
}
