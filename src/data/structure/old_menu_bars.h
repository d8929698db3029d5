// Menu bars as databases of older versions keep them: all in one resource.
#pragma once

namespace zv {

// Stores each bar and each menu as a resource of its own and removes the old one, if there is one.
// False: it could not be done, which has been reported, and the structure is as it was.
[[nodiscard]] bool ConvertOldMenuBars();

}  // namespace zv
