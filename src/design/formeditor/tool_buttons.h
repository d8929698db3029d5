// The buttons of tools beside a form. Their names end with the number of their tool. Rarer ones
// stand in a menu.
#pragma once

#include <memory>

#include "design/formeditor/edit/new_objects.h"
#include "shell/dialogs.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {

class VFormObject;

// A tool that is carried from its button into a page, where it leaves an object of the usual size.
class ToolDrag final : public DataDrag {
 public:
  explicit ToolDrag(int16_t itsTool) : tool(itsTool) {}
  const int16_t tool;
};
std::unique_ptr<DataDrag> MakeToolDrag(VFormObject& object, int32_t row);  // null: no such button

class ToolButtons {
 public:
  explicit ToolButtons(DialogContext& dialog) : fDialog(dialog) {}

  static constexpr char kMenu[] = "moreTools";
  void FillMenu();

  void Show(int16_t tool);  // only its button is on
  // Of the button or the menu that was hit; 0: it is neither.
  int16_t ToolOf(PView hitObject) const;

 private:
  void Set(int16_t tool, bool isOn);

  DialogContext& fDialog;
  int16_t fShown = 0;
};

}  // namespace zv
