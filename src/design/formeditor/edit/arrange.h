// Order and groups of the selected objects. Each is one step; nothing happens where it isn't
// possible.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

enum class OrderChange : uint8_t { kToFront, kToBack, kForward, kBackward };
void ChangeOrder(LayoutEditor& editor, OrderChange change);

bool CanGroup(const LayoutEditor& editor);  // two objects or more, all directly in the page
void GroupSelection(LayoutEditor& editor);
bool CanUngroup(const LayoutEditor& editor);
void UngroupSelection(LayoutEditor& editor);

void DeleteSelection(LayoutEditor& editor, UndoKind kind = UndoKind::kDelete);
void SelectAll(LayoutEditor& editor);  // on active layers

}  // namespace zv
