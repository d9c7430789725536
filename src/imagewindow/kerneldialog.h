#pragma once

class TView;

/// Asks for the weights of a small kernel and convolves what the view shows with it.
void AskForKernelConvolution(TView &view);
