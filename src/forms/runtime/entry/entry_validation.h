// What follows when the user has typed something into a field or variable and leaves it.
#pragma once

#include <optional>

#include "forms/model/runtime/entry_text.h"

namespace zv {

class VFormObject;

// Stores the typed text as the value of the object. False: it is refused, and the user knows why;
// nothing changed.
[[nodiscard]] bool CommitEntryText(VFormObject& object, EntryMessages messages);

// Where its relations are automatic, loads the record that a field now names, and selects those
// that name it. The beginning of a text may find the record that it fits. False: it names none.
// Nothing: nobody could look for it, which has been reported, or the user chose none of several.
[[nodiscard]] std::optional<bool> FollowRelationAfterEntry(VFormObject& object);

}  // namespace zv
