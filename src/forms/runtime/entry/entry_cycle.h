// The life of an entry in its window: it opens, shows one record after the other and closes. These
// are the steps of the messages; openers send those, see entry_events.h.
#pragma once

#include "forms/runtime/entry/saisierec.h"

namespace zv {

void RecordEntryDoOpen(saisierec& entry);      // loads the form unless it has one; see formLoaded
void RecordEntryEndCycle(saisierec& entry);    // nothing is saved
void RecordEntryDoNewCycle(saisierec& entry);  // with the record that is current now
void RecordEntryDoClose(saisierec& entry);     // and its child. The window stays

}  // namespace zv
