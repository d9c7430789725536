/*
 * Solves linear equations in the least squares sense through singular values. The columns are
 * scaled to length 1, reduced to a triangle and turned until they stand at right angles, after
 * which each direction is solved alone. Directions that the equations leave open are collected,
 * and a second pass over them makes the answer the shortest. A separate closed form treats two
 * unknowns from sums of products.
 */
#include "core/leastsquares.h"

#include "core/errors.h"
#include "core/matrix.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace {

using TColumn = std::vector<double>;

double Dot(const TColumn &a, const TColumn &b, std::size_t from = 0)
{
    return std::inner_product(a.begin() + std::ptrdiff_t(from), a.end(), b.begin() + std::ptrdiff_t(from), 0.0);
}

/// Divided by the largest value first, so that no square overflows.
double Length(const TColumn &column)
{
    double largest = 0, sum = 0;
    for (const double value : column)
        largest = std::max(largest, std::abs(value));
    if (largest == 0)
        return 0;
    for (const double value : column)
        sum += (value / largest) * (value / largest);
    return largest * std::sqrt(sum);
}

/// Makes the columns a triangle by reflections, which b follows, and drops the rows below it:
/// what follows then costs the same for any number of equations.
void Reduce(std::vector<TColumn> &columns, TColumn &b)
{
    const std::size_t rows = b.size();
    for (std::size_t k = 0; k < columns.size() && k + 1 < rows; ++k) {
        TColumn mirror = columns[k];
        std::fill_n(mirror.begin(), k, 0);
        // The sign follows the element, so that nothing cancels: column (3, 4) gives mirror (8, 4)
        // with square 80 and factor 1, and becomes (-5, 0).
        mirror[k] += std::copysign(std::sqrt(Dot(mirror, mirror, k)), mirror[k]);
        const double square = Dot(mirror, mirror, k);
        if (square == 0)
            continue;
        const auto reflect = [&](TColumn &column) {
            const double factor = 2 * Dot(mirror, column, k) / square;
            for (std::size_t i = k; i < rows; ++i)
                column[i] -= factor * mirror[i];
        };
        std::for_each(columns.begin() + std::ptrdiff_t(k), columns.end(), reflect);
        reflect(b);
    }
    // Rows below the triangle are zero up to rounding; what b holds there no solution can change,
    // so it may go.
    const std::size_t kept = std::min(rows, columns.size());
    for (TColumn &column : columns)
        column.resize(kept);
    b.resize(kept);
}

void Rotate(TColumn &a, TColumn &b, double cosine, double sine)
{
    for (std::size_t i = 0; i < a.size(); ++i) {
        const double first = a[i];
        a[i] = cosine * first - sine * b[i];
        b[i] = sine * first + cosine * b[i];
    }
}

/// Turns pairs of columns until all stand at right angles to each other (one-sided Jacobi
/// rotations): their lengths are then the singular values. Gives the turns as columns.
std::vector<TColumn> MakeOrthogonal(std::vector<TColumn> &columns)
{
    constexpr int kMostSweeps = 60;
    constexpr double kRightAngle = 1e-15;
    const std::size_t count = columns.size();
    std::vector<TColumn> turns(count, TColumn(count));
    for (std::size_t i = 0; i < count; ++i)
        turns[i][i] = 1;
    bool isDone = false;
    for (int sweep = 0; sweep < kMostSweeps && !isDone; ++sweep) {
        isDone = true;
        for (std::size_t i = 0; i < count; ++i)
            for (std::size_t j = i + 1; j < count; ++j) {
                const double a = Dot(columns[i], columns[i]), b = Dot(columns[j], columns[j]);
                const double both = Dot(columns[i], columns[j]);
                // A column of zeros gives 0 > 0 and is passed over, which also keeps the ratio
                // below from dividing by 0.
                if (!(std::abs(both) > kRightAngle * std::sqrt(a * b)))
                    continue;
                isDone = false;
                const double ratio = (b - a) / (2 * both);
                // The smaller of the two possible turns, at most 45 degrees. Columns with squares
                // 1 and 1 and product 0.5 give ratio 0 and tangent 1, and end with squares 0.5 and
                // 1.5.
                const double tangent = std::copysign(1 / (std::abs(ratio) + std::hypot(1, ratio)), ratio);
                const double cosine = 1 / std::hypot(1, tangent);
                Rotate(columns[i], columns[j], cosine, cosine * tangent);
                Rotate(turns[i], turns[j], cosine, cosine * tangent);
            }
    }
    return turns;
}

TColumn Solve(std::vector<TColumn> columns, TColumn b)
{
    const std::size_t count = columns.size();
    const double precision = std::numeric_limits<double>::epsilon() * double(std::max(count, b.size()));
    TColumn sizes(count);
    for (std::size_t i = 0; i < count; ++i) {
        sizes[i] = Length(columns[i]);
        // A column of zeros can't be scaled; with size 1 it stays zero and ends up as a free
        // direction.
        if (sizes[i] == 0)
            sizes[i] = 1;
        for (double &value : columns[i])
            value /= sizes[i];
    }
    Reduce(columns, b);
    const std::vector<TColumn> turns = MakeOrthogonal(columns);

    TColumn squares(count), solution(count);
    for (std::size_t i = 0; i < count; ++i)
        squares[i] = Dot(columns[i], columns[i]);
    // The limit is for squares of lengths, hence the precision squared. When all columns are zero
    // it is 0, and <= still makes each direction free.
    const double least = precision * precision * *std::max_element(squares.begin(), squares.end());
    std::vector<TColumn> free; // directions in which the solution may move
    for (std::size_t i = 0; i < count; ++i) {
        const bool isFree = squares[i] <= least;
        const double factor = isFree ? 1 : Dot(columns[i], b) / squares[i];
        TColumn part(count);
        for (std::size_t k = 0; k < count; ++k)
            part[k] = factor * turns[i][k] / sizes[k];
        if (isFree)
            free.push_back(std::move(part));
        else
            std::transform(part.begin(), part.end(), solution.begin(), solution.begin(), std::plus<>());
    }
    if (free.empty() || free.size() == count)
        return solution;
    // So far the solution is shortest only in the scaled unknowns. Taking out the part that the
    // free directions can make up gives the shortest in the real ones. The recursion ends because
    // fewer columns are passed on each time.
    const TColumn excess = Solve(free, solution);
    for (std::size_t i = 0; i < free.size(); ++i)
        for (std::size_t k = 0; k < count; ++k)
            solution[k] -= excess[i] * free[i][k];
    return solution;
}

} // namespace

Vector SolveLeastSquares(const Matrix &a, const Vector &b)
{
    if (a.complex || b.complex)
        throw TScriptException{"Only real equations can be solved"};
    if (b.size != a.rows)
        throw TScriptException{"The vector must be as long as the matrix has rows"};
    std::vector<TColumn> columns(std::size_t(a.cols), TColumn(std::size_t(a.rows)));
    for (int column = 0; column < a.cols; ++column)
        for (int row = 0; row < a.rows; ++row)
            columns[std::size_t(column)][std::size_t(row)] = a.Element(row, column);
    Vector solution(a.cols);
    // Solve needs at least one column, as it takes the largest of their squares.
    if (a.cols > 0 && a.rows > 0)
        solution.data = Solve(std::move(columns), b.data);
    return solution;
}

// Turns to the main axes of the sums and divides along each. For v = (2, 0) with value 6, xx is 4
// and right is (12, 0): along gives 12 / 4 = 3, across has sum 0 and is left out, so the result is
// (3, 0).
DPoint TPlaneProducts::Solution(double leastShare) const
{
    const double angle = 0.5 * std::atan2(2 * xy, xx - yy), spread = std::hypot(0.5 * (xx - yy), xy);
    const DPoint along(std::cos(angle), std::sin(angle)), across(-along.y, along.x);
    const double ofAlong = 0.5 * (xx + yy) + spread;
    if (!(ofAlong > 0))
        return {};
    const DPoint part = Dot(right, along) / ofAlong * along;
    // The determinant is the product of the sums along both axes, so dividing by the larger gives
    // the smaller.
    const double ofAcross = Determinant() / ofAlong;
    return ofAcross > leastShare * ofAlong ? part + Dot(right, across) / ofAcross * across : part;
}
