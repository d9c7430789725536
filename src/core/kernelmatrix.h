/*
 * Keeps convolution weights row by row in one block, all 0 at first: with 3 columns, kernel[1][2]
 * is weights[5]; callers keep indices in range.
 */
#pragma once

#include <cstddef>
#include <vector>

/// Small matrix of convolution weights; kernel[row][column].
struct KernelMatrix {
    KernelMatrix(int columns, int rows) : rows(rows), columns(columns), weights(std::size_t(rows) * columns) {}
    float *operator[](int row) { return weights.data() + std::size_t(row) * columns; }
    const float *operator[](int row) const { return weights.data() + std::size_t(row) * columns; }

    int rows, columns;
    std::vector<float> weights;
};
