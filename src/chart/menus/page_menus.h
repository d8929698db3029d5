// The menus of pages: in the bar while a window with a page is in front, above pages in forms, and
// under the mouse.
#pragma once

namespace zv {

void InstallPageMenus();

}  // namespace zv
