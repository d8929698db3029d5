// The palette of the user environment that lists the tables. A click on a row shows that table; its
// two icons, or a button that stays down, offer the table's input and output forms.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"

namespace zv {

void CreateTableListWindow();  // nothing while it is open
void CloseTableListWindow();
void ToggleTableListWindow();    // one that is opened by a key has the keys
WindowRef GetTableListWindow();  // null: it is closed

// Clicks, keys, the wheel, updates and activations of its window.
void TableListEvent(const EventRecord& event);
// While the palette has the keys, the arrows and the first letters of names lead to a table. Return
// shows it, and Right one of its other forms. False: the key is for others.
bool TakeTableListKey(const EventRecord& event);
void InvalidateTableList();  // the tables have changed, or the current one has

// Whether a table may be offered to the user.
bool IsTableUsable(int16_t table, bool requireVisibleField);

}  // namespace zv
