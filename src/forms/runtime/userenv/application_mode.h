// The database runs under menus of its own, in place of the user environment.
#pragma once

namespace zv {

// Until the user leaves them, or quits. Meanwhile the main window shows the program's picture, or
// is out of sight. False: he quits.
bool EnterApplicationMode();

}  // namespace zv
