#pragma once

class TImage;
struct FRGBColor;

/// Opens a blank image with an arrow for each point of a grid: how far it moves along x and
/// up, magnified. The steps of the grid are in pixels. The user is told of images of
/// different sizes and of steps below 1.
void CreateVectorMap(const TImage &x, const TImage &y, int stepX, int stepY, float magnification,
                     const FRGBColor &color);
