#pragma once

#include "script/arguments.h"

#include <functional>

// What members of images and of stacks do to an image. A row of their tables names it:
//
//     Do<&TImage::Sin>, Do<Clip>                      for images
//     OnAll<"sin", &TImage::Sin>, OnAll<"clip", Clip> for stacks

/// Runs on any thread, and on as many images as there are: it holds what it needs of the
/// arguments.
using TImageOperation = std::function<void(TImage &)>;

/// The operation itself, when the image is all that it takes, or else what a function that
/// reads the arguments gives.
template<auto operation>
TImageOperation ReadOperation(TScriptArguments &arguments)
{
    if constexpr (std::is_invocable_v<decltype(operation), TScriptArguments &>)
        return operation(arguments);
    else
        return operation;
}

/// A script may ask a linked image for its scale next.
void Calibrate(TImage &image, const TImageScale &scale);
// Also for built-in functions, which fail when it isn't possible.
void SetPixelSize(TImage &image, float x, float y);
void SetUnit(TImage &image, int code);

void Exp1(TImage &image); ///< the exponential minus 1

/// In the log: what the logarithm has added to all values first, unless that is nothing.
void LogRaise(float raise, const QString &by = "by");
/// The logarithm for a script, which is told. That of voxels raises nothing.
void TakeLog(TImage &image);
inline void TakeLog(TArray3D &voxels) { voxels.Log(); }

TImageOperation Ceiling(TScriptArguments &arguments);
TImageOperation Floor(TScriptArguments &arguments);
TImageOperation Clip(TScriptArguments &arguments);
TImageOperation Power(TScriptArguments &arguments);

TImageOperation HighPass(TScriptArguments &arguments);
TImageOperation LowPass(TScriptArguments &arguments);
TImageOperation BackgroundFilter(TScriptArguments &arguments);
TImageOperation NoiseFilter(TScriptArguments &arguments);
TImageOperation Turn(TScriptArguments &arguments);

/// Members of images give frequencies in pixels of the transform as long as the image has no
/// calibration, else in its reciprocal unit. Those of stacks always do the latter.
float CutoffInUnits(const TImage &image, float value);
