// Changes of the structure that other clients and the design environment tell of. They wait until a
// process waits for events, so that nobody is in the middle of using what changes.
//
// What belongs to tables is taken over by whichever process comes first, for all of them. Changes
// of what only designers see wait for the design environment.
#pragma once

#include <cstdint>

#include "net/protocol/notices.h"

namespace zv {

enum StructureChangeKind : int16_t {
  kTableChange = 2,
  kFormChange = 3,
  kListChange = 4,  // the first byte of the references says of what: ListChange
  kChoiceListChange = 5,
  kObjectDeleted = 6,
  kObjectChange = 7,  // of whatever the toolkit edits; the same byte says what, 0: all of it
};
enum ListChange : int16_t { kStylesChanged = 1, kMethodsChanged = 2, kFormsChanged = 3 };

// Anybody may have sent it: what makes no sense is dropped when it is applied.
void QueueStructureChange(const StructureChangeRecord& change);
void ApplyStructureChanges();  // when a process waits for events
void ClearStructureChangeQueue();

void InstallStructureChanges();

}  // namespace zv
