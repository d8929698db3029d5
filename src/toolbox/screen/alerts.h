// Small questions and messages to the user, in forms of the application.
#pragma once

#include <cstdint>
#include <initializer_list>

#include "platform/ui/ui_types.h"
#include "toolbox/core/formatter.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/text_id.h"

namespace zv {

// All answer false when the user cancels, when the form can't be shown, and when the process has to
// end.

void Alert(PView message);
void Alert(TextId message);
bool AlertOK(WindowRef parent, PView message);
// The message with arguments, see VString::SubstituteArgs.
bool AlertFormat(WindowRef parent, TextId message,
                 std::initializer_list<FormatArgument> arguments = {});
// The same for what nobody should do by mistake: Return cancels it.
bool AlertDanger(WindowRef parent, TextId message,
                 std::initializer_list<FormatArgument> arguments = {});
// Before something is deleted, as the button says. Return cancels it.
bool AlertDelete(WindowRef parent, PView question);
bool AlertDelete(WindowRef parent, TextId message,
                 std::initializer_list<FormatArgument> arguments = {});
// The same for one record, where Return deletes: users do it often.
bool AlertDeleteRecord(WindowRef parent, TextId question);
bool ConfirmDialog(WindowRef parent);

// The text as it stands when the dialog ends; AskText begins with an empty one.
bool AskTextDialog(PView prompt, PBuffer text, WindowRef parent);
bool AskText(PView prompt, PBuffer text, WindowRef parent);

// In the system's own alert, for moments when forms can't be opened.
void StandardAlertMessage(PView message);

}  // namespace zv
