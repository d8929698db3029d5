// What buttons, menu items and keys do to an entry without a method.
#pragma once

#include "forms/runtime/entry/saisierec.h"

namespace zv {

// `object`: that was pressed, for tabs and splitters. False: it is refused, as an accept while a
// mandatory field is empty, or the user did not confirm it.
bool RecordEntryPerformStandardAction(saisierec& entry, StandardAction action,
                                      VFormObject* object = nullptr);

// As the keys and the navigator do it: who accepts stores what was typed first, and the form's
// methods hear of the end and may refuse it.
void RecordEntryButtonAction(saisierec& entry, StandardAction action);

// Who pressed one in vain, or in an earlier form of a visitor's session, may press another one now.
void ReleaseButtons(saisierec& entry);

}  // namespace zv
