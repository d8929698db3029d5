// The processes that answer requests. They wait for the next one for a while before they end.
#pragma once

#include "web/server/web_process.h"

namespace zv {

// False, here and below: there are as many as the settings allow, and all are busy.
bool HasRoomForVisitor();
bool GiveVisitorToProcess(WebVisitor visitor, bool mayNeedLanguage);

// One that takes a visitor now or in a moment. Starting another one takes longer than most replies.
bool HasIdleWebProcess(bool mayNeedLanguage);

int32_t CountWebProcesses();
int32_t CountPasswordTests(int16_t user);  // of this user's, that go on; 0: of all users
// Those for files and those for all else keep out of each other's way.
int32_t CountIdleWebProcesses(bool mayUseLanguage);
void EndIdleWebProcesses();
// Closes their connections, and waits until they have ended.
void EndWebProcesses();

}  // namespace zv
