#pragma once

#include "frame/commands.h"

// Commands that belong together stand with their table in one file, named behind it. A
// new table is declared here and listed in commandtables.cpp.

TCommandTable FileCommands();           // app/filecommands.cpp
TCommandTable RepresentationCommands(); // app/viewcommands.cpp

TCommandTable DisplayCommands();     // imagewindow/displaycommands.cpp
TCommandTable CalibrationCommands(); // imagewindow/calibrationcommands.cpp
TCommandTable TransformCommands();   // imagewindow/transformcommands.cpp
TCommandTable MaskCommands();        // imagewindow/maskcommands.cpp
TCommandTable FilterCommands();      // imagewindow/filtercommands.cpp
TCommandTable SpatialCommands();     // imagewindow/spatialcommands.cpp
TCommandTable GeometryCommands();    // imagewindow/geometrycommands.cpp
TCommandTable ExtractCommands();     // imagewindow/extractcommands.cpp
TCommandTable StatisticsCommands();  // imagewindow/statisticscommands.cpp
TCommandTable CorrelationCommands(); // imagewindow/correlationcommands.cpp
TCommandTable ExportCommands();      // imagewindow/exportcommands.cpp
TCommandTable TemplateCommands();    // imagewindow/templatecommands.cpp
TCommandTable StackCommands();       // imagewindow/stackcommands.cpp
TCommandTable VolumeViewCommands();  // imagewindow/volumeviewcommands.cpp
TCommandTable PeakCommands();        // imagewindow/peakcommands.cpp
TCommandTable LatticeCommands();     // imagewindow/latticecommands.cpp

TCommandTable NewStackCommands();       // reconstruction/newstackcommands.cpp
TCommandTable SeriesCommands();         // reconstruction/seriescommands.cpp
TCommandTable ReconstructionCommands(); // reconstruction/reconstructioncommands.cpp
TCommandTable MicroscopeCommands();     // exitwave/microscopecommands.cpp
TCommandTable CorrectionCommands();     // exitwave/correctioncommands.cpp
TCommandTable AberrationCommands();     // aberrations/aberrationcommands.cpp
TCommandTable TomographyCommands();     // propagation/tomographycommands.cpp
TCommandTable PropagationCommands();    // propagation/propagationcommands.cpp

/// All of them.
std::span<const TCommandTable> CommandTables();
