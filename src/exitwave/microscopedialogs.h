#pragma once

// Dialogs that edit the stored microscopes (documents/microscope.h). They stay open as long
// as a value can't be used.

void EditMicroscopes();
void EditDefaultMicroscope();
