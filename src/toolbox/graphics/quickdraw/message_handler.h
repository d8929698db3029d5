// Objects that are told things by number: dialogs, and the views of design tools.
#pragma once

#include <cstdint>

#include "toolbox/core/object.h"

namespace zv {

class VMsgHandler : public VObject {
 public:
  // True: handled. What the arguments are depends on the message or command.
  virtual bool HandleMessage(VObject* /*sender*/, int32_t /*message*/, intptr_t /*first*/,
                             intptr_t /*second*/) {
    return false;
  }
  virtual bool HandleCommand(int32_t /*command*/, intptr_t /*argument*/) { return false; }

  bool SendMessage(VObject* sender, int32_t message, intptr_t first = 0, intptr_t second = 0) {
    return HandleMessage(sender, message, first, second);
  }
};

}  // namespace zv
