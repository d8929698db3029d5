/*
 * Carries a question to a process and a small number back; the claim on the receiver ends the
 * asker's wait if that process ends first.
 */
#include "toolbox/system/host/message.h"

namespace zv {

VMessage::VMessage(ProcessNumber receiver, int32_t code, intptr_t param1, intptr_t param2)
    : fReceiver(receiver), fCode(code), fParam1(param1), fParam2(param2) {
  NoteHeldBy(receiver);
}

void VMessage::SetReply(int8_t reply) {
  fReply = reply;
  fIsReplied = true;
  NoteFreedBy(fReceiver);
}

bool VMessage::WaitForReply() {
  WaitYielding([this] { return fIsReplied || fIsLost; });
  return fIsReplied;
}

}  // namespace zv
