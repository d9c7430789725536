/*
 * The tables of all families are merged into one sorted list for listings and one hash for lookups
 * by name. Both are built on first use and then kept; the hash is filled from the list, so the
 * order of the list decides which of two rows with the same name is called.
 */
#include "script/builtins/builtin.h"

#include <QHash>

#include <algorithm>

namespace {

// The order counts for names that occur in two families: the row of the earlier family comes first
// and is the one called.
const auto kFamilies = {
    ImageBuiltins,
    WindowBuiltins,
    GraphBuiltins,
    TableBuiltins,
    PeakListBuiltins,
    AnnotationBuiltins,
    View3DBuiltins,
    FileBuiltins,
    LogBuiltins,
    DialogBuiltins,
    MathBuiltins,
    SpecialBuiltins,
    MatrixBuiltins,
    FilterBuiltins,
    GeometryBuiltins,
    CorrelationBuiltins,
    ProjectionBuiltins,
    StatisticsBuiltins,
    WaveBuiltins,
    FitBuiltins,
    PeakBuiltins,
    SilentBuiltins,
};

/// Puts a name right behind another one.
void MoveBehind(std::vector<const TScriptBuiltin *> &table, const char *name, const char *before)
{
    // Searches anew at each use, because erase and insert invalidate iterators.
    const auto find = [&table](const char *wanted) {
        return std::find_if(table.begin(), table.end(),
                            [wanted](const TScriptBuiltin *row) { return qstrcmp(row->name, wanted) == 0; });
    };
    if (find(name) == table.end() || find(before) == table.end())
        return;
    const TScriptBuiltin *const row = *find(name);
    table.erase(find(name));
    table.insert(find(before) + 1, row);
}

} // namespace

const std::vector<const TScriptBuiltin *> &BuiltinTable()
{
    static const std::vector<const TScriptBuiltin *> table = [] {
        std::vector<const TScriptBuiltin *> rows;
        for (const auto family : kFamilies) {
            for (const TScriptBuiltin &row : family())
                rows.push_back(&row);
        }
        // Stable, so rows with equal names keep the order of their families.
        std::stable_sort(rows.begin(), rows.end(), [](const TScriptBuiltin *a, const TScriptBuiltin *b) {
            return qstricmp(a->name, b->name) < 0;
        });
        // Listings have always had these two here.
        MoveBehind(rows, "correctaberrations", "correlate");
        // Moves must follow the sort, which would undo them.
        MoveBehind(rows, "thresholdpeakswithmotif", "transposematrix");
        return rows;
    }();
    return table;
}

const TScriptBuiltin *LookupBuiltin(const QString &name)
{
    static const QHash<QString, const TScriptBuiltin *> rows = [] {
        QHash<QString, const TScriptBuiltin *> result;
        for (const TScriptBuiltin *const row : BuiltinTable()) {
            const QString lower = QString(row->name).toLower();
            // insert would replace an earlier row, making the last one win.
            if (!result.contains(lower))
                result.insert(lower, row);
        }
        return result;
    }();
    // An unknown name gives a null pointer.
    return rows.value(name.toLower());
}
