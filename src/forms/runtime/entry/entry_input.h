// What keys and the mouse do to an entry: steps of RecordEntryHandleEvent. The port is that of its
// window.
#pragma once

#include "forms/runtime/entry/saisierec.h"

namespace zv {

bool HelpKeyFilter(saisierec& entry, const EventRecord& event);  // true: help is shown
void RecordEntryDoKeyDown(saisierec& entry, const EventRecord& event);
void RecordEntryDoKeyUp(const EventRecord& event);  // may be that of an accent

void RecordEntryDoMouseDown(saisierec& entry, const EventRecord& event);  // anywhere on the screen
void RecordEntryDoWheel(saisierec& entry, const EventRecord& event);
void EndClickSeries();  // the second press of a double click does nothing more

}  // namespace zv
