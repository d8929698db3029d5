// The right to edit a resource of the structure, which the server gives to one client at a time.
#pragma once

#include <climits>
#include <cstdint>

#include "platform/base/types.h"

namespace zv {

// For a scope. Several may hold the same resource, in one process or in several; the last one gives
// the right back, and so does the end of the process.
class EditLock {
 public:
  // Takes the resource of the current file or of one behind it.
  EditLock(ResType type, int16_t id);
  ~EditLock();
  EditLock(const EditLock&) = delete;
  EditLock& operator=(const EditLock&) = delete;

  // Null when the resource is missing. Also there when another client edits it.
  Handle Resource() const { return fResource; }
  bool IsHeldByOther() const { return fIsHeldByOther; }
  bool IsHeld() const { return fResource && !fIsHeldByOther; }
  // Why the resource must stay as it is: `heldError` when another client edits it, or the server's
  // own, which refuses to tell. 0: it may change, or is missing.
  OSErr Refusal(OSErr heldError) const { return fIsHeldByOther ? heldError : fError; }
  // Waits until the other client is done. False: the resource is gone, the process has been asked
  // to stop, or so many seconds are over.
  [[nodiscard]] bool Wait(int mostSeconds = INT_MAX);

 private:
  void Take();

  const ResType fType;
  const int16_t fID;
  const int16_t fFile;
  Handle fResource = nullptr;
  bool fIsHeldByOther = false;
  OSErr fError = 0;
};

}  // namespace zv
