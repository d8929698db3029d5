// A question that one process asks another.
#pragma once

#include <cstdint>

#include "toolbox/core/object.h"
#include "toolbox/core/processes.h"

namespace zv {

// Both sides own it, so that neither needs the other to live on; see MakeCounted.
class VMessage final : public VObject, public IRefCountable, private ProcessClaim {
 public:
  VMessage(ProcessNumber receiver, int32_t code, intptr_t param1 = 0, intptr_t param2 = 0);

  int32_t GetCode() const { return fCode; }
  intptr_t GetParam1() const { return fParam1; }
  intptr_t GetParam2() const { return fParam2; }

  // The receiver's answer.
  void SetReply(int8_t reply);
  bool IsReplied() const { return fIsReplied; }
  int8_t GetReply() const { return fReply; }

  // Others run meanwhile. False: the receiver ended without an answer, or we have to.
  bool WaitForReply();

 private:
  void ReleaseAllOf(ProcessNumber) override { fIsLost = true; }

  ProcessNumber fReceiver;
  int32_t fCode;
  intptr_t fParam1, fParam2;
  int8_t fReply = 0;
  bool fIsReplied = false, fIsLost = false;
};

}  // namespace zv
