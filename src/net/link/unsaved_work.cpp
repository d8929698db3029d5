#include "net/link/unsaved_work.h"

#include <algorithm>
#include <vector>

namespace zv {
namespace {

std::vector<bool (*)()> gKinds;

}  // namespace

void RegisterUnsavedWork(bool (*isThere)()) { gKinds.push_back(isThere); }

bool IsThereUnsavedWork() {
  return std::ranges::any_of(gKinds, [](const auto isThere) { return isThere(); });
}

}  // namespace zv
