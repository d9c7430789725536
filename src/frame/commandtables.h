#pragma once

#include "frame/commands.h"

// Commands that belong together stand with their table in one file of the same name. A new
// table is declared here and goes into the list of all tables.

TCommandTable FileCommands();
TCommandTable RepresentationCommands();

TCommandTable DisplayCommands();
TCommandTable CalibrationCommands();
TCommandTable TransformCommands();
TCommandTable MaskCommands();
TCommandTable FilterCommands();
TCommandTable SpatialCommands();
TCommandTable GeometryCommands();
TCommandTable ExtractCommands();
TCommandTable StatisticsCommands();
TCommandTable CorrelationCommands();
TCommandTable ExportCommands();
TCommandTable TemplateCommands();
TCommandTable StackCommands();
TCommandTable VolumeViewCommands();
TCommandTable PeakCommands();
TCommandTable LatticeCommands();

TCommandTable NewStackCommands();
TCommandTable SeriesCommands();
TCommandTable ReconstructionCommands();
TCommandTable MicroscopeCommands();
TCommandTable CorrectionCommands();
TCommandTable AberrationCommands();
TCommandTable TomographyCommands();
TCommandTable PropagationCommands();

/// All of them.
std::span<const TCommandTable> CommandTables();
