/*
 * Turns matched pairs of peaks and lattice points into averages per lattice plane, a tab-separated
 * table and arrows. AverageAlongPlanes comes first: its result runs parallel to the pairs, so the
 * other two functions take plane i for pair i and must get the same pairs in the same order. An
 * empty result means that there are no averages.
 */
#include "peaks/displacements.h"

#include "core/numbers.h"
#include "displayobjects/line.h"
#include "displayobjects/linearray.h"

#include <algorithm>
#include <cmath>
#include <map>

std::vector<TPlaneDisplacement> AverageAlongPlanes(const std::vector<TDisplacement> &pairs,
                                                   const TDisplacementSettings &settings)
{
    if (!settings.averageAlongPlane)
        return {};
    const auto indexOf = [&settings](const TDisplacement &pair) { return settings.direction == 0 ? pair.m : pair.n; };
    std::map<int, TPlaneDisplacement> planes;
    for (const TDisplacement &pair : pairs) {
        TPlaneDisplacement &plane = planes[indexOf(pair)];
        const DPoint off = pair.Off();
        // A part that isn't chosen enters as 0, and so stays 0 in the average and the difference.
        plane.average = plane.average + DPoint(settings.horizontal ? off.x : 0, settings.vertical ? off.y : 0);
        ++plane.count;
    }
    for (auto &[index, plane] : planes)
        plane.average = 1.0 / plane.count * plane.average;
    // A pass of its own, since a difference needs both averages finished. If planes 3 and 4
    // average 0.5 and 0.8, plane 3 gets 0.3; with no plane 5, plane 4 keeps 0.
    for (auto &[index, plane] : planes)
        if (const auto next = planes.find(index + 1); next != planes.end())
            plane.difference = next->second.average - plane.average;

    std::vector<TPlaneDisplacement> ofPairs;
    for (const TDisplacement &pair : pairs)
        ofPairs.push_back(planes[indexOf(pair)]);
    return ofPairs;
}

QByteArray DisplacementText(const std::vector<TDisplacement> &pairs, const std::vector<TPlaneDisplacement> &planes,
                            const TDisplacementSettings &settings, int imageHeight)
{
    QString text = "Lattice(x)\tLattice(y)\tPeak(x)\tPeak(y)\tdx\tdy\tdr\tn\tm";
    if (settings.averageAlongPlane) {
        const char *const direction = settings.direction == 0 ? "along a,n" : "along b,m";
        text += QString("\t<dx>%1\t<dy>%1").arg(direction) + (settings.includeDerivatives ? "\t<ddx>\t<ddy>" : "");
    }
    text += '\n';

    const double sign = settings.invertY ? -1 : 1;
    // With 100 rows, y = 30 becomes 69 and a peak at 32 becomes 67. So dy turns from 2 into −2,
    // which is why sign has to go with it.
    const auto turned = [&](double y) { return settings.invertY ? imageHeight - 1 - y : y; };
    for (size_t i = 0; i < pairs.size(); ++i) {
        const TDisplacement &pair = pairs[i];
        const DPoint off = pair.Off();
        text += QString::asprintf("%f\t%f\t%f\t%f\t%f\t%f\t%f\t%d\t%d", pair.point.x, turned(pair.point.y), pair.peak.x,
                                  turned(pair.peak.y), off.x, sign * off.y, Length(off), pair.n, pair.m);
        // With the same settings as for AverageAlongPlanes this agrees with the titles above, as
        // averaging gives an entry for each pair.
        if (!planes.empty()) {
            const TPlaneDisplacement &plane = planes[i];
            text += QString::asprintf("\t%f\t%f", plane.average.x, sign * plane.average.y);
            if (settings.includeDerivatives)
                text += QString::asprintf("\t%f\t%f", plane.difference.x, sign * plane.difference.y);
        }
        text += '\n';
    }
    return text.toUtf8();
}

std::unique_ptr<TLineArray> DisplacementArrows(const std::vector<TDisplacement> &pairs,
                                               const std::vector<TPlaneDisplacement> &planes,
                                               const TDisplacementSettings &settings, TView *view)
{
    auto arrows = std::make_unique<TLineArray>();
    if (settings.plotMode != 0 && planes.empty())
        return arrows;
    for (size_t i = 0; i < pairs.size(); ++i) {
        const DPoint off = settings.plotMode == 0   ? pairs[i].Off()
                           : settings.plotMode == 1 ? planes[i].average
                                                    : planes[i].difference;
        const float length = float(Length(off));
        // Both limits are included and apply before magnification: at a magnification of 10, a
        // displacement of 3 pixels passes a limit of 10 and is drawn 30 pixels long.
        if (length < settings.shortest || length > settings.longest)
            continue;
        const int x = RoundToInt(pairs[i].point.x), y = RoundToInt(pairs[i].point.y);
        // Added to the rounded start: from 20.4, a displacement of 0.26 magnified by 10 runs from
        // 20 to 23.
        const int endX = RoundToInt(x + settings.magnification * off.x), endY = RoundToInt(y + settings.magnification * off.y);
        TLine *const line = settings.drawArrowHeads ? new TArrow(x, y, endX, endY, view) : new TLine(x, y, endX, endY, view);
        line->color = {1, 0, 0};
        line->SetSelected(false);
        arrows->AddLine(line);
    }
    return arrows;
}
