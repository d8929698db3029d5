// The menus that objects open over themselves.
#pragma once

namespace zv {

class VFormObject_Control;

// `isThemeButton`: the menu opens over a button of the theme. True: an element was chosen, and the
// object's array has it as its choice.
bool RunPopUpMenu(VFormObject_Control& object, bool isThemeButton);
// Of its hierarchical list. False: it has none, or is disabled.
bool RunHierarchicalPopUpMenu(VFormObject_Control& object);

}  // namespace zv
