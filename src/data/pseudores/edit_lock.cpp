/*
 * A lock fixes its file when it is made, so Take and the destructor mean the same resource even if
 * the current file changes meanwhile.
 */
#include "data/pseudores/edit_lock.h"

#include <tuple>

#include "data/pseudores/edit_claims.h"
#include "data/pseudores/pseudo_res_chain.h"

namespace zv {

EditLock::EditLock(ResType type, int16_t id)
    : fType(type), fID(id), fFile(FindPseudoResFileOfResource(type, id)) {
  Take();
}

EditLock::~EditLock() {
  if (IsHeld()) std::ignore = gEditClaims.Remove({fFile, {fType, fID}}, EditClaims::kScoped);
}

void EditLock::Take() {
  CPseudoResFile* file = gPseudoResManager.GetPseudoResFileObject(fFile);
  fResource = file ? file->GetForEdit({fType, fID}, fIsHeldByOther) : nullptr;
  const bool isRefused = file && !fResource && PseudoResError() != kPseudoResNotFound;
  fError = isRefused ? PseudoResError() : OSErr{0};
  // Wait calls this again only while the lock is not held, so there is at most one claim for the
  // destructor to remove.
  if (IsHeld()) gEditClaims.Add({fFile, {fType, fID}}, EditClaims::kScoped);
}

bool EditLock::Wait(int mostSeconds) {
  constexpr int32_t kSecond = 60;  // ticks
  for (int waited = 0; fResource && fIsHeldByOther; ++waited) {
    // With 0 seconds the answer comes at once; with 5 there are five more tries.
    if (gProcesses.MustStop() || waited == mostSeconds) return false;
    gProcesses.Delay(gProcesses.Current(), kSecond);
    gProcesses.Yield();
    Take();
  }
  return IsHeld();
}

}  // namespace zv
