// The processes that answer requests. They wait for the next one for a while before they end.
#pragma once

#include "web/server/web_process.h"

namespace zv {

// False: there are as many as the settings allow, and all are busy.
bool GiveVisitorToProcess(WebVisitor visitor, bool mayNeedLanguage);

int32_t CountWebProcesses();
int32_t CountIdleWebProcesses();
void EndIdleWebProcesses();
// Closes their connections, and waits until they have ended.
void EndWebProcesses();

}  // namespace zv
