/*
 * Holds the registered kinds of unsaved work in one list and runs their functions for the ways out
 * of a database. Leaving, keeping and showing again go through the kinds of one owner, latest
 * first; the questions and texts for the whole program take both owners in the order of
 * registration.
 */
#include "net/link/unsaved_work.h"

#include <algorithm>
#include <ranges>
#include <vector>

#include "net/link/kept_work.h"
#include "net/link/server_session.h"

namespace zv {
namespace {

std::vector<UnsavedWork> gKinds;

// A view into gKinds, not a copy, so nothing may be registered during a walk.
auto KindsOf(WorkOf whose) {
  return std::views::reverse(gKinds) |
         std::views::filter([whose](const UnsavedWork& work) { return work.whose == whose; });
}

}  // namespace

void RegisterUnsavedWork(const UnsavedWork& work) { gKinds.push_back(work); }

bool LeaveUnsavedWork(WorkOf whose) {
  // Stops at the first refusal; the kinds after it aren't asked.
  return std::ranges::all_of(KindsOf(whose), [](const auto& work) { return work.mayLeave(); });
}

void KeepUnsavedWork(WorkOf whose, ProcessNumber process) {
  for (const UnsavedWork& work : KindsOf(whose)) work.keep(process);
}

void ShowUnsavedWork(WorkOf whose) {
  for (const UnsavedWork& work : KindsOf(whose)) work.showAgain();
}

bool IsThereUnsavedWork() {
  return std::ranges::any_of(gKinds, [](const auto& work) { return work.isThere(); });
}

std::string TextOfUnsavedWork() {
  std::string texts;
  for (const UnsavedWork& work : gKinds) texts += work.text();
  return texts;
}

std::string NameOfOpenDatabase() {
  return std::string(gCurrentServer.name.View()) + '\r' +
         std::string(gCurrentServer.addressText.View());
}

}  // namespace zv
