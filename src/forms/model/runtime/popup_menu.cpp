#include "forms/model/runtime/popup_menu.h"

#include <algorithm>

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_window.h"
#include "platform/ui_menus.h"
#include "toolbox/core/menu_help.h"

namespace zv {
namespace {

constexpr int16_t kMenuId = 990;

// In the list of menus while it is open.
class ChoiceMenu {
 public:
  ChoiceMenu() : fMenu(NewMenu(kMenuId, PStr<1>().bytes)) { InsertMenu(fMenu, kHierarchicalMenu); }
  ~ChoiceMenu() {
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

bool RunPopUpMenu(VFormObject_Control& object, const Rect& frame) {
  constexpr int32_t kMostItems = 255;
  TypedValue value;
  object.GetValue(value);
  const int32_t count = std::min(CountElements(value), kMostItems);
  if (count == 0 || object.IsDisabled()) return false;

  const TextLook& look = object.Settings().text;
  ChoiceMenu menu;
  VText text;
  for (int32_t i = 1; i <= count; ++i) {
    GetElementDisplayText(object, value, i, text);
    menu.Append(text, look);
  }
  const ObjectGuard guard(&object);
  const int16_t item = PopUpMenuControl({.window = FindFormWindowRef(object.GetContext()),
                                         .frame = frame,
                                         .font = look.font,
                                         .fontSize = look.size,
                                         .face = look.face,
                                         .isThemeButton = true},
                                        kMenuId, static_cast<int16_t>(ChosenElement(value)));
  if (!guard || item == 0) return false;
  ChooseElement(object, item);
  return true;
}

}  // namespace zv
