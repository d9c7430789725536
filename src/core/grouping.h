#pragma once

#include "core/parallel.h"

#include <algorithm>
#include <utility>
#include <vector>

/// Writes values group by group, in their order within each. visit(begin, end, put) calls
/// put(group, value) for those of a piece of 0 … count, twice the same. Returns where each
/// group begins, and the end of the last.
template<typename TValue, typename TVisit>
std::vector<qint64> GroupValues(TValue *target, int groups, qint64 count, qint64 perPiece, const TVisit &visit)
{
    // Counted first, so that each piece knows its places in all groups.
    std::vector<std::vector<qint64>> places(std::size_t((count + perPiece - 1) / perPiece));
    const auto forEachValue = [&](const auto &body) {
        ParallelItems(int(places.size()), [&](int piece) {
            places[piece].resize(groups);
            qint64 *const ofPiece = places[piece].data();
            visit(piece * perPiece, std::min((piece + 1) * perPiece, count),
                  [=](int group, const TValue &value) { body(ofPiece[group], value); });
        });
    };
    forEachValue([](qint64 &number, const TValue &) { ++number; });
    std::vector<qint64> starts{0};
    for (int group = 0; group < groups; ++group) {
        qint64 next = starts.back();
        for (std::vector<qint64> &ofPiece : places)
            next += std::exchange(ofPiece[group], next);
        starts.push_back(next);
    }
    forEachValue([target](qint64 &place, const TValue &value) { target[place++] = value; });
    return starts;
}
