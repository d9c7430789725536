#pragma once

class TArray;

/// The circle whose squared distances from the points differ least from its squared radius.
/// The array has the x of the points in its first row, below them the y; of complex values
/// the real parts count. The result is the sum of the squares of these differences. Points on
/// a line, or all in one place, give some circle through their middle region.
double FitCircle(const TArray &points, double &x, double &y, double &radius);
