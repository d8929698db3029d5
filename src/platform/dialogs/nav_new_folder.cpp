/*
 * Asks for a new folder's name; an empty result means that the user cancelled or left the name
 * empty.
 */
#include "platform/dialogs/nav_dialog.h"
#include "platform/ui/ui_form.h"

namespace zv {

std::u16string AskForFolderName() {
  enum Answer { kCancel, kCreate };
  std::u16string name = u"untitled folder";
  UiForm form("New Folder"_p);
  form.AddText(u"Name:", &name);
  form.AddButton("Create"_p, kCreate);
  form.AddButton("Cancel"_p, kCancel);
  return form.Run() == kCreate ? name : std::u16string();
}

}  // namespace zv
