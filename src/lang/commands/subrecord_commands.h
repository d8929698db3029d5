// Commands on the subrecords of the current record.
#pragma once

#include "data/records/form_settings.h"
#include "lang/interp/run/dispatcher.h"

namespace zv {

void InstallSubrecordCommands();

// The subtable that an argument names, with the subrecords of its owner's current record. None: the
// argument is another field, which has been reported, or there is no record.
struct SubtableArgument {
  SubtablePlace place;
  Subrecords* subrecords = nullptr;
  explicit operator bool() const { return subrecords != nullptr; }
};
SubtableArgument ArgSubtable(const CommandParams& params, int n = 1);

}  // namespace zv
