// The round of the tab key in the platform's own dialogs: lines of text, and controls.
#pragma once

#include <vector>

#include "platform/ui/ui_line_field.h"

namespace zv {

struct FocusStop {
  FocusStop(LineField* line) : field(line) {}
  FocusStop(ControlRef one) : control(one) {}

  LineField* field = nullptr;
  ControlRef control = nullptr;
};

// Takes the focus from all others. A line shows all its text selected.
void UiFocus(WindowRef window, const std::vector<FocusStop>& stops, const FocusStop& wanted);
// To the next stop that can be used, round the ends.
void UiMoveFocus(WindowRef window, const std::vector<FocusStop>& stops, bool backwards);
// The button that has the focus, which then gets the return key. Null: none has it.
ControlRef UiFocusedButton(WindowRef window);

}  // namespace zv
