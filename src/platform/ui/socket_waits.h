// Watched sockets (HostWatchSocket) end only the waits of who has this raised, and sees to them
// then. Loops of dialogs and menus read none: they would find them ready again and again.
#pragma once

namespace zv {

inline constinit bool gServesSockets = false;

}  // namespace zv
