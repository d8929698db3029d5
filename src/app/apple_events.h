// What the desktop asks of the program: to open a document, to quit, to show its preferences.
#pragma once

namespace zv {

void InstallAppleEventHandlers();

// Those that came before the first session. A document is kept for it, see gStartupConnectionFile;
// after a request to quit there is none.
void HandleWaitingAppleEvents();

}  // namespace zv
