// The design environment: a process of its own, with its own connection to the server, menus and
// windows beside those of the user environment. It begins when somebody first wants to design, and
// ends with the database.
//
// These may be called from any process. Who may not design gets nothing but a message that says so.
// Rooms below reach them through gDesignHost (shell/design_host.h).
#pragma once

#include <cstdint>
#include <string>

#include "design/common/design_document.h"
#include "toolbox/core/processes.h"

namespace zv {

// Brings the design environment to the front.
void OpenDesign();
// The same with an object in its editor. Without an owner that of the object is looked for.
void OpenObject(ResType type, int16_t id, const ObjectPlace& place = {},
                const DesignOwner& owner = {});
// What stands for a command: 'NWMT', 'EXPL' and so on, see design_commands.h.
void PostDesignMessage(uint32_t message);

ProcessNumber GetDesignProcess();  // 0: it doesn't run

// Whenever the design process has nothing else to do. What isn't stored yet enters itself
// elsewhere, see unsaved_work.h.
void AtDesignIdle(void (*work)());

void InstallDesignProcess();

}  // namespace zv
