// What follows when the user has typed something into a field or variable and leaves it.
#pragma once

#include "forms/model/runtime/entry_text.h"

namespace zv {

class VFormObject;

// Stores the typed text as the value of the object. False: it is refused, and the user knows why;
// nothing changed.
bool CommitEntryText(VFormObject& object, EntryMessages messages);

// Loads the record that a field now names, where its relation is automatic. The beginning of a text
// finds the record that it fits. False: there is none.
bool FollowRelationAfterEntry(VFormObject& object);

}  // namespace zv
