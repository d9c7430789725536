/*
 * Reads voltage and sampling from a call's arguments; samplingY falls back on samplingX, and a
 * wave's own calibration then replaces both.
 */
#include "script/waveoptions.h"

#include "documents/imagefunctions.h"
#include "script/arguments.h"

TWaveOptions::TWaveOptions(TScriptArguments &arguments, int first, const TImage &wave, float usualSampling)
    : voltage(arguments.Number(first, 300)), samplingX(arguments.Number(first + 1, usualSampling)),
      samplingY(arguments.Number(first + 2, samplingX))
{
    if (const auto own = SamplingInAngstrom(wave)) {
        samplingX = float(own->x);
        samplingY = float(own->y);
    }
}
