// The window that shows what is on the clipboard. The program has one at most.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

void OpenClipboardWindow();  // one that is open comes to the front
void CloseClipboardWindow();
WindowRef GetClipboardWindow();  // null: it is closed
void UpdateClipboardWindow();    // shows what other programs have put there meanwhile
// While it is in front, no key of a text goes to a window behind it. False: the key is for others.
bool TakeClipboardWindowKey(const EventRecord& event);

}  // namespace zv
