// The buttons of tools beside a form. Their names end with the number of their tool.
#pragma once

#include "design/formeditor/edit/new_objects.h"
#include "shell/dialogs.h"

namespace zv {

class ToolButtons {
 public:
  explicit ToolButtons(DialogContext& dialog) : fDialog(dialog) {}

  void Show(int16_t tool);                 // only its button is on
  static int16_t ToolOf(PView hitObject);  // 0: it is no such button

 private:
  void Set(int16_t tool, bool isOn);

  DialogContext& fDialog;
  int16_t fShown = 0;
};

}  // namespace zv
