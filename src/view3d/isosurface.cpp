#include "view3d/isosurface.h"

#include "core/parallel.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <mutex>
#include <utility>

namespace {

constexpr qint64 kMostPoints = 15'000'000; // drawing them takes some 50 bytes for each
constexpr double kNormalReach = 0.01;      // of the volume, to both sides

// --- a cell: eight corners, and the surface that passes between them

constexpr int kCorners[8][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}};
/// From the lower corner to the higher one, so that neighbouring cells agree on every point.
constexpr int kEdges[12][2] = {{0, 1}, {1, 2}, {3, 2}, {0, 3}, {4, 5}, {5, 6},
                               {7, 6}, {4, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
/// Corners of the sides, counter-clockwise as seen from outside.
constexpr int kSides[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4},
                              {3, 7, 6, 2}, {0, 4, 7, 3}, {1, 2, 6, 5}};

int EdgeBetween(int corner, int other)
{
    const auto joins = [=](const int(&edge)[2]) {
        return (edge[0] == corner && edge[1] == other) || (edge[0] == other && edge[1] == corner);
    };
    return int(std::find_if(std::begin(kEdges), std::end(kEdges), joins) - std::begin(kEdges));
}

/// Edges whose points form the triangles of a case, in threes. Bit n of the case tells that
/// corner n lies inside.
std::vector<int> TrianglesOf(int which)
{
    const auto isInside = [which](int corner) { return (which >> corner & 1) != 0; };
    // On each side, a line cuts off every run of inner corners. What a side does depends on
    // its own corners alone, so the lines of neighbouring cells meet and leave no hole.
    std::array<int, 12> next;
    next.fill(-1);
    for (const auto &side : kSides) {
        for (int i = 0; i < 4; ++i) {
            if (!isInside(side[i]) || isInside(side[(i + 1) % 4]))
                continue;
            int first = i;
            while (isInside(side[(first + 3) % 4]))
                first = (first + 3) % 4;
            next[size_t(EdgeBetween(side[i], side[(i + 1) % 4]))] =
                EdgeBetween(side[(first + 3) % 4], side[first]);
        }
    }
    // The lines close to polygons.
    std::vector<int> triangles, polygon;
    for (int start = 0; start < 12; ++start) {
        polygon.clear();
        for (int edge = start; next[size_t(edge)] >= 0; edge = std::exchange(next[size_t(edge)], -1))
            polygon.push_back(edge);
        for (size_t i = 2; i < polygon.size(); ++i)
            triangles.insert(triangles.end(), {polygon[0], polygon[i - 1], polygon[i]});
    }
    return triangles;
}

const std::array<std::vector<int>, 256> &Cases()
{
    static const auto cases = [] {
        std::array<std::vector<int>, 256> result;
        for (int i = 0; i < 256; ++i)
            result[size_t(i)] = TrianglesOf(i);
        return result;
    }();
    return cases;
}

// --- values between voxels

/// A place on one axis: the voxels on both sides, and how near the second one is.
struct TBetween {
    TBetween(double place, int count)
    {
        const double voxel = std::clamp(place * count - 0.5, 0.0, count - 1.0);
        low = int(voxel);
        high = std::min(low + 1, count - 1);
        part = float(voxel - low);
    }

    int low, high;
    float part;
};

float Mix(float a, float b, float part)
{
    return a + (b - a) * part;
}

class TSampler {
public:
    explicit TSampler(const TArray3D &values)
        : mValues(values.Read()),
          mNx(values.nx),
          mNy(values.ny),
          mNz(values.nz)
    {
        // At least from the middle of one voxel to that of the next.
        const auto reach = [](int count) { return std::max(kNormalReach, 0.5 / count); };
        mReachX = reach(mNx);
        mReachY = reach(mNy);
        mReachZ = reach(mNz);
    }

    float At(double x, double y, double z) const
    {
        const TBetween i(x, mNx), j(y, mNy), k(z, mNz);
        const auto alongX = [&](int row, int plane) {
            const float *const line = Line(row, plane);
            return Mix(line[i.low], line[i.high], i.part);
        };
        return Mix(Mix(alongX(j.low, k.low), alongX(j.high, k.low), j.part),
                   Mix(alongX(j.low, k.high), alongX(j.high, k.high), j.part), k.part);
    }

    /// Many places on one line, in the order of the voxels.
    void Sample(const std::vector<TBetween> &x, const TBetween &y, const TBetween &z, std::vector<float> &line,
                float *target) const
    {
        line.resize(size_t(mNx));
        const float *const rows[] = {Line(y.low, z.low), Line(y.high, z.low), Line(y.low, z.high),
                                     Line(y.high, z.high)};
        float *const blended = line.data();
        for (int i = 0; i < mNx; ++i)
            blended[i] = Mix(Mix(rows[0][i], rows[1][i], y.part), Mix(rows[2][i], rows[3][i], y.part), z.part);
        for (size_t i = 0; i < x.size(); ++i)
            target[i] = Mix(blended[x[i].low], blended[x[i].high], x[i].part);
    }

    void SetNormal(TSurfacePoint &point) const
    {
        const double x = point.x, y = point.y, z = point.z;
        const double slopeX = (At(x - mReachX, y, z) - At(x + mReachX, y, z)) / mReachX;
        const double slopeY = (At(x, y - mReachY, z) - At(x, y + mReachY, z)) / mReachY;
        const double slopeZ = (At(x, y, z - mReachZ) - At(x, y, z + mReachZ)) / mReachZ;
        const double length = std::sqrt(slopeX * slopeX + slopeY * slopeY + slopeZ * slopeZ);
        const double scale = length > 0 && std::isfinite(length) ? 1 / length : 0;
        point.normalX = float(slopeX * scale);
        point.normalY = float(slopeY * scale);
        point.normalZ = float(slopeZ * scale);
    }

private:
    const float *Line(int row, int plane) const { return mValues + (qint64(plane) * mNy + row) * mNx; }

    const float *mValues;
    int mNx, mNy, mNz;
    double mReachX, mReachY, mReachZ;
};

// --- the grid

/// Corners of cells on one axis, from the middle of the first voxel to that of the last one.
struct TAxis {
    /// Voxels can't tell more than their number.
    TAxis(int voxels, double wanted)
        : cells(int(std::min(wanted, voxels - 1.0))),
          first(0.5 / voxels),
          step((voxels - 1.0) / voxels / std::max(cells, 1))
    {
        for (int i = 0; i <= cells; ++i)
            corners.emplace_back(At(i), voxels);
    }
    double At(double corner) const { return first + corner * step; }

    int cells;
    double first, step;
    std::vector<TBetween> corners;
};

struct TGrid {
    TGrid(const TArray3D &values, double wanted)
        : x(values.nx, wanted),
          y(values.ny, wanted),
          z(values.nz, wanted)
    {
    }

    TAxis x, y, z;
};

/// The triangles of some layers of cells.
class TLayers {
public:
    TLayers(const TSampler &sampler, const TGrid &grid, float isoValue)
        : mSampler(sampler),
          mGrid(grid),
          mIso(isoValue),
          mWidth(grid.x.corners.size())
    {
        for (std::vector<float> &plane : mPlanes)
            plane.resize(mWidth * grid.y.corners.size());
    }

    /// Stops when the total of all layers is too large.
    std::vector<TSurfacePoint> Find(int begin, int end, std::atomic<qint64> &total)
    {
        SamplePlane(begin, mPlanes[1]);
        for (int z = begin; z < end && total <= kMostPoints; ++z) {
            std::swap(mPlanes[0], mPlanes[1]);
            SamplePlane(z + 1, mPlanes[1]);
            const size_t before = mPoints.size();
            for (int y = 0; y < mGrid.y.cells; ++y)
                AddRow(y, z);
            total += qint64(mPoints.size() - before);
        }
        return std::move(mPoints);
    }

private:
    void SamplePlane(int z, std::vector<float> &plane)
    {
        for (size_t y = 0; y < mGrid.y.corners.size(); ++y)
            mSampler.Sample(mGrid.x.corners, mGrid.y.corners[y], mGrid.z.corners[size_t(z)], mLine,
                            &plane[y * mWidth]);
    }

    /// Corners 0, 3, 4 and 7 of a cell are those before 1, 2, 5 and 6 in its row.
    void AddRow(int y, int z)
    {
        const size_t row = size_t(y) * mWidth;
        const float *const lines[] = {&mPlanes[0][row], &mPlanes[0][row + mWidth], &mPlanes[1][row],
                                      &mPlanes[1][row + mWidth]};
        const auto insideAt = [&](int x) {
            return int(lines[0][x] <= mIso) | int(lines[1][x] <= mIso) << 3 | int(lines[2][x] <= mIso) << 4
                   | int(lines[3][x] <= mIso) << 7;
        };
        int left = insideAt(0);
        for (int x = 0; x < mGrid.x.cells; ++x) {
            const int right = insideAt(x + 1);
            const int which = left | (right & 0x11) << 1 | (right & 0x88) >> 1;
            left = right;
            if (which != 0 && which != 255)
                AddCell(x, y, z, which);
        }
    }

    void AddCell(int x, int y, int z, int which)
    {
        std::array<TSurfacePoint, 12> points;
        int known = 0;
        for (const int edge : mCases[size_t(which)]) {
            if (!(known >> edge & 1))
                points[size_t(edge)] = PointOn(edge, x, y, z);
            known |= 1 << edge;
            mPoints.push_back(points[size_t(edge)]);
        }
    }

    float ValueAt(const int (&corner)[3], int x, int y) const
    {
        return mPlanes[corner[2]][size_t(y + corner[1]) * mWidth + size_t(x + corner[0])];
    }

    TSurfacePoint PointOn(int edge, int x, int y, int z) const
    {
        const int(&from)[3] = kCorners[kEdges[edge][0]], (&to)[3] = kCorners[kEdges[edge][1]];
        const double low = ValueAt(from, x, y), high = ValueAt(to, x, y);
        const double part = (mIso - low) / (high - low); // they lie on different sides
        const auto place = [&](int cell, int i, const TAxis &axis) {
            return float(axis.At(cell + from[i] + part * (to[i] - from[i])));
        };
        TSurfacePoint point{place(x, 0, mGrid.x), place(y, 1, mGrid.y), place(z, 2, mGrid.z), 0, 0, 0};
        mSampler.SetNormal(point);
        return point;
    }

    const TSampler &mSampler;
    const TGrid &mGrid;
    const std::array<std::vector<int>, 256> &mCases = Cases();
    float mIso;
    size_t mWidth;                 ///< of a plane
    std::vector<float> mPlanes[2]; ///< below and above the layer
    std::vector<float> mLine;      ///< for the sampler
    std::vector<TSurfacePoint> mPoints;
};

} // namespace

std::optional<std::vector<TSurfacePoint>> FindIsoSurface(const TArray3D &values, float isoValue, float step)
{
    const double cells = step > 0 ? std::floor(std::max({values.nx, values.ny, values.nz}) / double(step)) : 0;
    if (cells < 1 || std::min({values.nx, values.ny, values.nz}) < 2 || std::isnan(isoValue))
        return std::vector<TSurfacePoint>();

    const TGrid grid(values, cells);
    const TSampler sampler(values);
    std::vector<std::pair<qint64, std::vector<TSurfacePoint>>> parts; // by their first layer
    std::mutex mutex;
    std::atomic<qint64> total = 0;
    ParallelRanges(grid.z.cells, 4, [&](qint64 begin, qint64 end) {
        auto found = TLayers(sampler, grid, isoValue).Find(int(begin), int(end), total);
        const std::lock_guard lock(mutex);
        parts.emplace_back(begin, std::move(found));
    });
    if (total > kMostPoints)
        return std::nullopt;
    std::sort(parts.begin(), parts.end(), [](const auto &a, const auto &b) { return a.first < b.first; });

    std::vector<TSurfacePoint> surface;
    surface.reserve(size_t(total));
    for (const auto &[begin, points] : parts)
        surface.insert(surface.end(), points.begin(), points.end());
    return surface;
}
