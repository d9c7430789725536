#pragma once

#include "core/array.h"
#include "core/document.h"

#include <functional>
#include <vector>

class TImage;
class TImage3D;
struct TMicroscope;

// What focus and lens do to an electron wave, and the image that a microscope makes of it.
//
// Lengths are in Å, samplings in Å per pixel, voltages in kV; microscopes are in Å and rad. A
// wave is an image in real space, whose axes may be skewed; who has only its array tells their angle. Values that can't
// be computed with, transforms in place of waves and sizes that don't fit are refused: the user is told, and nothing
// changes.

// --- another focus

/// Moves the wave by a change of focus: the frequency k gets the phase −π·λ·change·k².
void ShiftWaveFocus(TImage &wave, float change, float kV, float samplingX, float samplingY);

/// Hands over the wave after each change of focus, which counts as above. `use` may keep and
/// change what it gets; it runs on any thread, in any order. False when the user has stopped
/// it, or after a message.
bool PropagateThroughFocus(const TImage &wave, const std::vector<float> &changes, float kV, float samplingX,
                           float samplingY, const std::function<void(int plane, TImage &wave)> &use);

/// The same with a change of focus for each pixel, which a real image tells. None when
/// stopped, or after a message.
TRef<TImage> ApplyFocusPlate(const TImage &wave, const TImage &plate, float kV, float samplingX,
                             float samplingY);

/// The wave in planes from one focus to another, whose distance is nearest to the step that
/// fits. Focus counts against ShiftWaveFocus: a plane at 100 is the wave shifted by −100.
/// None when stopped, or after a message.
TRef<TImage3D> PropagateExitWave(const TImage &wave, float from, float to, float step, float kV,
                                 float samplingX, float samplingY);
/// The same of the scattered wave, |ψ − 1|².
TRef<TImage3D> PropagateSWaveModulusSquare(const TImage &wave, float from, float to, float step, float kV,
                                           float samplingX, float samplingY);

// --- the lens

/// What the lens does to each frequency of a wave: a complex array with the zero frequency at
/// element (0, 0). The focus spread is the deviation of a normal distribution, the convergence
/// the half width of one where it has fallen to 1/e.
TArray TransferFunction(const TMicroscope &microscope, int width, int height, float samplingX, float samplingY,
                        float axisAngle = 90);
/// Makes these of half widths at half the height, which most people tell.
void TakeHalfWidths(TMicroscope &microscope);

/// The phase χ (rad) by which the lens delays each frequency, in the same order.
TArray LensPhase(const TMicroscope &microscope, int width, int height, float samplingX, float samplingY,
                 float axisAngle = 90);

/// The transfer function of half widths as a picture, in place of what the image holds.
void CalculateCTF(TImage &image, const TMicroscope &microscope, float samplingX, float samplingY);

// --- its image

/// The transfer function of half widths, and what vibrations leave of each frequency: all
/// that the linear image depends on.
TArray LensFunction(const TMicroscope &microscope, int width, int height, float samplingX, float samplingY,
                    float axisAngle = 90);

/// The intensity that a complex wave gives: linear, as if each frequency reached the image by
/// itself, or with all of them interfering. Focus spread and convergence are half widths at
/// half the height. A non-linear image that the user has stopped is 0.
void CalculateImageFromWave(const TArray &wave, const TMicroscope &microscope, float samplingX, float samplingY,
                            TArray &image, bool linear, float axisAngle = 90);
