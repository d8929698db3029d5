// The database's menus as a page, where the sessions of visitors begin and come back to.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// The home page of the session's process; without one, the menus of its menu bar. When it has none
// either, the session ends. 0 or an error of the network.
int32_t WebSendMenuBarPage();

// "/Zvmenu/bar-menu-item": runs the method of an item that this visitor may choose. As
// WebExecuteMethod; nothing happens when there is no such item.
int32_t RunChosenMenuItem(std::string_view path);

}  // namespace zv
