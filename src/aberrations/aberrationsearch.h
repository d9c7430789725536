#pragma once

struct DPoint;
class TArray;

/// Searches the defocus, the coma and the two- and three-fold astigmatism without which the
/// modulus of a wave is most even, by random steps: a thin object nearly vanishes then. Every
/// search ends at another place, perhaps early; the one with the smallest deviation counts.
///
/// It tells the log each step and in the end the coefficients, a matrix whose row i and column
/// j are those of AberrationCell. The wave stays. Lengths are in Å, the voltage in kV.
void SearchAberrations(const TArray &wave, const DPoint &sampling, double kV);
