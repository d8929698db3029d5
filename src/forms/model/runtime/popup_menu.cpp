/*
 * Opens the menus that stand over a form object, one built from the elements of its array and one
 * from its hierarchical list. For an array, a ChoiceMenu is filled in order, so that item numbers
 * are element numbers and the picked item can go straight to ChooseElement. The object may
 * disappear while a menu is open, so a guard is tested before it is used again.
 */
#include "forms/model/runtime/popup_menu.h"

#include <algorithm>

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_window.h"
#include "platform/ui/ui_menus.h"
#include "toolbox/screen/menu_help.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr int16_t kMenuId = 990;

// In the list of menus while it is open.
class ChoiceMenu {
 public:
  // PopUpMenuControl is given the number and not the menu, so the menu has to be in the list under
  // it.
  ChoiceMenu() : fMenu(NewMenu(kMenuId, PStr<1>().bytes)) { InsertMenu(fMenu, kHierarchicalMenu); }
  ~ChoiceMenu() {
    // Out of the list first, so that the list isn't left holding a disposed menu.
    DeleteMenu(kMenuId);
    DisposeMenu(fMenu);
  }
  ChoiceMenu(const ChoiceMenu&) = delete;
  ChoiceMenu& operator=(const ChoiceMenu&) = delete;

  // A text is taken as it stands; only "-" alone is a line.
  void Append(const VString& text, const TextLook& look) {
    uint16_t item = 0;
    AppendMenuItemTextWithCFString(fMenu, text.CreateCFString().get(),
                                   IsSeparator(text) ? kItemSeparator : kItemIgnoreMeta, 0, &item);
    SetItemStyle(fMenu, static_cast<int16_t>(item), look.face);
  }

 private:
  MenuRef fMenu;
};

}  // namespace

bool RunPopUpMenu(VFormObject_Control& object, bool isThemeButton) {
  constexpr int32_t kMostItems = 255;
  TypedValue value;
  object.GetValue(value);
  // Longer arrays are cut: of 300 elements the menu offers the first 255.
  const int32_t count = std::min(CountElements(value), kMostItems);
  if (count == 0 || !IsChoiceArray(value) || object.IsDisabled()) return false;

  constexpr std::string_view kDateWithMonthName = "\4";
  const TextLook& look = object.Settings().text;
  ChoiceMenu menu;
  VText text;
  for (int32_t i = 1; i <= count; ++i) {
    GetElementTitle(object, value, i, text, kDateWithMonthName);
    menu.Append(text, look);
  }
  const PopUpObject button{.window = FindFormWindowRef(object.GetContext()),
                           .frame = object.GetWindowRect(),
                           .font = look.font,
                           .fontSize = look.size,
                           .face = look.face,
                           .isThemeButton = isThemeButton};
  // If element 280 of 300 was chosen, it lies beyond the 255 items, and the menu opens with 0, no
  // item marked.
  const int32_t before = ChosenElement(value);
  const auto chosen = static_cast<int16_t>(before <= count ? before : 0);  // the menu may lack it
  const ObjectGuard guard(&object);
  const int16_t item = PopUpMenuControl(button, kMenuId, chosen);
  if (!guard) return false;
  object.InvalidateVisible(false);
  if (item > 0) ChooseElement(object, item);
  return item > 0;
}

bool RunHierarchicalPopUpMenu(VFormObject_Control& object) {
  HList* list = object.IsDisabled() ? nullptr : ListOfObject(object);
  if (!list) return false;
  const ObjectGuard guard(&object);
  list->options.font = object.Settings().text.font;
  list->options.size = object.Settings().text.size;
  list->view.window = FindFormWindowRef(object.GetContext());
  HListMakePopUp(*list, object.GetWindowRect());
  HListPopUpMenu(*list);
  // List and object can go away separately while the menu is open, so each has its own test.
  if (HListIsValid(list)) list->view.window = nullptr;  // the list may outlive it
  if (guard) object.InvalidateVisible(false);
  return true;
}

}  // namespace zv
