/*
 * Joins the tables of the command files into the one list that the searches by name and code walk
 * through.
 */
#include "frame/commandtables.h"

std::span<const TCommandTable> CommandTables()
{
    // Built once, at the first call, and kept until the program ends, so the returned span stays
    // valid. Where two tables share a name or code, the one further up is found.
    static const TCommandTable tables[] = {
        FileCommands(),
        RepresentationCommands(),
        DisplayCommands(),
        CalibrationCommands(),
        TransformCommands(),
        MaskCommands(),
        FilterCommands(),
        SpatialCommands(),
        GeometryCommands(),
        ExtractCommands(),
        StatisticsCommands(),
        CorrelationCommands(),
        ExportCommands(),
        TemplateCommands(),
        StackCommands(),
        VolumeViewCommands(),
        PeakCommands(),
        LatticeCommands(),
        NewStackCommands(),
        SeriesCommands(),
        ReconstructionCommands(),
        MicroscopeCommands(),
        CorrectionCommands(),
        AberrationCommands(),
        TomographyCommands(),
        PropagationCommands(),
    };
    return tables;
}
