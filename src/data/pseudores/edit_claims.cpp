/*
 * Keeps one claim for each use of the right to edit a resource. After claims are removed, the
 * resource is unloaded only if no claim on its place is left, whichever process made it. Add and
 * Remove also note when a process gets its first claim and loses its last.
 */
#include "data/pseudores/edit_claims.h"

#include <algorithm>
#include <tuple>

#include "data/pseudores/pseudo_res_chain.h"

namespace zv {

bool EditClaims::IsClaimed(const Place& place) const {
  return std::ranges::find(fClaims, place, &Claim::place) != fClaims.end();
}

OSErr EditClaims::GiveBackUnlessClaimed(const Place& place) const {
  CPseudoResFile* file = gPseudoResManager.GetPseudoResFileObject(place.file);
  if (!file || IsClaimed(place)) return 0;
  file->Unload(place.key);
  return PseudoResError();
}

void EditClaims::Add(const Place& place, Kind kind) {
  const Claim claim{place, kind, gProcesses.Current()};
  // Scoped claims may repeat: with two locks on one resource, the first Remove leaves a claim and
  // the second gives the right back.
  if (kind == kOpen && std::ranges::find(fClaims, claim) != fClaims.end()) return;
  if (std::ranges::find(fClaims, claim.process, &Claim::process) == fClaims.end())
    NoteHeldBy(claim.process);
  fClaims.push_back(claim);
}

OSErr EditClaims::Remove(const Place& place, Kind kind) {
  auto found = std::ranges::find(fClaims, Claim{place, kind, gProcesses.Current()});
  // What one process opened may be closed by another.
  if (found == fClaims.end())
    found = std::ranges::find_if(
        fClaims, [&](const Claim& claim) { return claim.place == place && claim.kind == kind; });
  if (found != fClaims.end()) {
    const ProcessNumber process = found->process;
    fClaims.erase(found);
    if (std::ranges::find(fClaims, process, &Claim::process) == fClaims.end()) NoteFreedBy(process);
  }
  return GiveBackUnlessClaimed(place);
}

void EditClaims::ReleaseAllOf(ProcessNumber process) {
  std::vector<Place> places;
  for (const Claim& claim : fClaims)
    if (claim.process == process) places.push_back(claim.place);
  // All claims of the process go before any right is given back, since those still listed would
  // hold it.
  std::erase_if(fClaims, [&](const Claim& claim) { return claim.process == process; });
  for (const Place& place : places) std::ignore = GiveBackUnlessClaimed(place);
}

}  // namespace zv
