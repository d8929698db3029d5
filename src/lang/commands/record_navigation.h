// Commands that move through the selection of a table and work on its current record.
#pragma once

namespace zv {

struct TableState;

// A new record was given up, and nothing came of it. The one at the selection's place is another,
// which "Delete record" leaves alone until the method has gone on to some record.
void NoteGivenUpRecord(const TableState& state);

void InstallRecordNavigation();

}  // namespace zv
