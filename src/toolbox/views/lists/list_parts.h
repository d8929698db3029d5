// What the sources of the lists share among themselves.
#pragma once

#include "toolbox/views/lists/list_view.h"

namespace zv {

int32_t HListCountWholeRows(const HList& list);              // that fit
void HListScrollTo(HList& list, int32_t top, bool redraws);  // held within the rows
void HListPlaceScrollBar(HList& list, const HListDisplay& display);

// Menus send their shortcuts as key events of a form of their own; this is the usual one.
EventRecord HListPlainKey(const EventRecord& event);

// Follows a press on the expander of a row.
enum class ExpanderPress { kBeside, kReleasedOff, kReleasedOn };
ExpanderPress HListTrackExpander(HList& list, int32_t row, Point local);

// Makes a row the selected one, alone or with others, and shows it so.
void HListMoveSelection(HList& list, int32_t row);

}  // namespace zv
