// The dialog in which the user runs a project method: here, in a process of its own, on the server
// or on another client.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct MethodChoice {
  enum Place : uint8_t { kHere, kNewProcess, kServer, kOtherClient };

  int16_t method = 0;  // its place in the method list; 0: none
  Place place = kHere;
  bool isTraced = false;
  PStr<31> client;  // that is registered with the server
};
// The user is told when he may not run it, or nobody does.
void ExecuteMethodChoice(const MethodChoice& choice);

void RunExecuteProcessDialog();

// Messages that run a method, whose number their modifiers hold; 0: the dialog opens.
bool IsExecuteMessage(const EventRecord& message);
void HandleExecuteMessage(const EventRecord& message);

}  // namespace zv
