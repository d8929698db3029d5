// The loop of the platform's own dialogs.
#pragma once

#include <functional>

#include "platform/ui/ui_types.h"

namespace zv {

// Serves the window until `isDone`; the user can also move it and change its size. Presses outside
// beep. Requests to quit or to open documents wait until the end, and who quits presses Escape.
// `others` gets what no handler took, and null events while nothing happens.
void UiRunModal(WindowRef window, const std::function<bool()>& isDone,
                const std::function<void(EventRecord& record)>& others = {});

// Whether such a loop serves the window, or did. Only the loop's caller may close it: other
// processes that run meanwhile may bring it to the front, but never own it.
bool UiIsOwnDialog(WindowRef window);

// For when all who called such loops have ended, or were cut off: what they left open would stay in
// front of everything, with nobody to serve it.
void UiHideLeftDialogs();

// Whether a request to quit waits until the dialogs that are open have ended.
bool UiQuitIsWaiting();
bool UiIsRequestToQuit(EventRef event);

// For programs that also serve people elsewhere. Where nobody sits at the screen for the code that
// runs, the platform's own dialogs are cancelled before they open.
void UiSetUserProbe(bool (*hasUser)());
bool UiHasUser();

// For programs whose methods wait for such dialogs: called when who quits has cancelled one, so
// that nobody takes that for his answer.
void UiSetLeaver(void (*leave)());
void UiLeave();

// For who hands events on through queues of his own: called as such a dialog opens, to give back
// the keys that nobody has taken. The user may have typed them for the dialog.
void UiSetKeyReturner(void (*returnKeys)());
void UiReturnEvent(EventRef event);  // it is older than all that the user did since

}  // namespace zv
