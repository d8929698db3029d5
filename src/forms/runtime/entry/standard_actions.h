// What buttons, menu items and keys do to an entry without a method.
#pragma once

#include "forms/runtime/entry/saisierec.h"

namespace zv {

// `object`: that was pressed, for tabs and splitters. False: it is refused, as an accept while a
// mandatory field is empty, or the user did not confirm it.
bool RecordEntryPerformStandardAction(saisierec& entry, StandardAction action,
                                      VFormObject* object = nullptr);

}  // namespace zv
