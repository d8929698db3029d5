// The small window that tells how far a process is with what takes long, and lets the user stop it.
// A process has one, however deep its work is nested.
#pragma once

#include <functional>
#include <string_view>

#include "platform/base/types.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Fills the progress calls of DialogHost.
void InstallProgress();

// Whether the running process shows it; at first it does.
void SetProgressShown(bool isShown);

// Around what the user has started and waits for: a method, or those of a form's event. It shows
// like other work when it goes on for a while without looking at events. When he stops it, he goes
// on with what was there before.
void BeginMethodProgress(PView title);
void EndMethodProgress();

// Before something opens that the user is to answer. The window of the running process closes until
// its work goes on. What he did while he waited for a second or longer is dropped.
void PauseProgress();
// The same before the form of a new record, which gets what he has typed meanwhile.
void PauseProgressForEntry();

// What the user does in a form while it works for a second or longer is dropped when it asks for
// events next, unless it takes that back before. Nothing comes back from the first press on that
// `isStillMeant` refuses: something else may be there now.
using PressTest = std::function<bool(const EventRecord& press)>;
void ReturnTypedEvents(const PressTest& isStillMeant);
// The form has ended, maybe before it has done all that.
void TakeReturnedEvents();

// Whether what the running process does is to end because the user quits. Methods may finish their
// work first, as those of other processes while the program ends.
bool MustWorkEnd();
// Looking whether the user wants to stop the work asks him nothing, so his wish to quit gets older.
void LookForStop(const std::function<void()>& look);

// For scripts that play the user, see UiResolver: the button "bStop". False: no window shows it.
bool FindProgressButton(std::string_view name, Rect* global);

}  // namespace zv
