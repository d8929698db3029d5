// The key that presses a button of a designed form.
#pragma once

#include <string>

#include "design/formeditor/layout_editor.h"

namespace zv {

using ObjectShortcut = ActiveObjectBody::Shortcut;

std::string NameOfShortcut(const ObjectShortcut& shortcut);  // "Ctrl+Shift+K"; empty: none

// One object alone can have it.
bool HasShortcut(const LayoutEditor& editor);
void AskShortcut(LayoutEditor& editor);

}  // namespace zv
