#pragma once

class QWidget;
class TLattice;

/// The estimate that a fit to peaks starts from, and how far from its points a peak may lie, as
/// a fraction of the vectors. False when cancelled.
bool AskForLattice(TLattice &lattice, float &tolerance, bool isOnGraph, QWidget *parent);
