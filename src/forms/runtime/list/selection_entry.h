// A method shows the selection of a table in its output form, and waits until the user is done.
#pragma once

#include "forms/runtime/list/list_context.h"

namespace zv {

struct SelectionEntryOptions {
  bool modify = true;      // records open to be changed, not only to be looked at
  bool forceList = false;  // else the only record of a selection opens at once
  bool showScrollBars = true;
  HighlightMode highlightMode = HighlightMode::kOne;
  bool enterRowsInPlace = false;
};
// ProcessOK and the variable OK tell whether it was accepted.
void RunSelectionEntry(int16_t table, const SelectionEntryOptions& options = {});

}  // namespace zv
