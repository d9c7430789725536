#pragma once

class TImage;
class TScriptArguments;

/// Voltage (kV) and sampling (Å per pixel) for a wave, from the arguments of a call: the
/// voltage is the first of three, 300 by default. A calibrated wave knows its own sampling;
/// else the other two tell it, or what is usual.
struct TWaveOptions {
    TWaveOptions(TScriptArguments &arguments, int first, const TImage &wave, float usualSampling);

    float voltage, samplingX, samplingY;
};
