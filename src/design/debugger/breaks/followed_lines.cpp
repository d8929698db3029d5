/*
 * Keeps stored break points on their lines when a method's text changes outside an editor. The
 * texts of the methods with such points are remembered as last seen; FollowChangedMethods reads
 * them again, has LinesAfterChange work out where the lines went, and passes that to the break
 * manager. Whoever moves the points himself must call NoteFollowedMethod afterwards, or the same
 * change would be applied a second time.
 */
#include "design/debugger/breaks/followed_lines.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_process.h"
#include "design/debugger/breaks/break_manager.h"
#include "lang/tokens/code_bytes.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "toolbox/containers/resource_listeners.h"

namespace zv {
namespace {

using Lines = std::vector<std::string>;
// Of the methods with break points, as they were seen last.
std::map<int16_t, Lines>& SeenMethods() {
  static auto* seen = new std::map<int16_t, Lines>;  // outlives all exits
  return *seen;
}

// A missing method and one that can't be unpacked both give an empty list, which
// FollowChangedMethods takes as not readable now.
Lines LinesOf(int16_t codeId) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(kCodeType, codeId);
  StoredCode code;
  Lines lines;
  if (!stored || UnpackMethodCode(BytesOfHandle(stored), code) != 0) return lines;
  for (const OwnedHandle& line : code.lines) lines.emplace_back(BytesOfHandle(line.get()));
  return lines;
}

}  // namespace

std::vector<int16_t> LinesAfterChange(std::span<const std::string> before,
                                      std::span<const std::string> now) {
  const size_t shorter = std::min(before.size(), now.size());
  size_t same = 0, sameBehind = 0;
  while (same < shorter && before[same] == now[same]) ++same;
  // Stops short of what the front has taken, so no line counts for both ends: from {A} to {A, A}
  // same is 1 and sameBehind stays 0.
  while (sameBehind < shorter - same &&
         before[before.size() - 1 - sameBehind] == now[now.size() - 1 - sameBehind])
    ++sameBehind;
  std::vector<int16_t> lines;
  // The last one stands for the method's end.
  for (size_t line = 0; line <= before.size(); ++line) {
    // Lines alike at the end shift by the difference in length; changed ones keep their number
    // while the new text has room. {A, B, C} to {A, C} gives 1, 0, 2, 3; to {A, X, C} it gives 1,
    // 2, 3, 4.
    const bool isBehind = line >= before.size() - sameBehind;
    const size_t place = isBehind ? line + now.size() - before.size() : line;
    lines.push_back(isBehind || place < now.size() - sameBehind ? static_cast<int16_t>(place + 1)
                                                                : int16_t{0});
  }
  return lines;
}

void NoteFollowedMethod(int16_t codeId) {
  const auto seen = SeenMethods().find(codeId);
  if (seen != SeenMethods().end()) seen->second = LinesOf(codeId);
}

void ForgetFollowedMethods() { SeenMethods().clear(); }

void FollowWithoutDesign() {
  if (GetDesignProcess() == 0) FollowChangedMethods();
}

void FollowChangedMethods() {
  static std::pair<uint32_t, uint32_t> seenChanges;
  const std::pair changes(gResourceChanges, BreakManager().Changes());
  if (std::exchange(seenChanges, changes) == changes) return;
  std::set<int16_t> methods;
  for (const auto& point : BreakManager().BreakPoints())
    if (!point->onlyIn) methods.insert(point->CodeId());
  std::erase_if(SeenMethods(), [&](const auto& seen) { return !methods.contains(seen.first); });
  for (const int16_t method : methods) {
    Lines now = LinesOf(method);
    const auto [seen, isNew] = SeenMethods().try_emplace(method, now);
    // Text that can't be read leaves the old one in place, to be compared once it can be.
    if (isNew || now.empty() || now == seen->second) continue;
    if (seen->second.empty()) {  // it couldn't be read yet
      seen->second = std::move(now);
      continue;
    }
    const auto isThis = [&](const MethodCode& code) {
      return std::ranges::equal(code.lines, now, [](const OwnedHandle& line, const auto& bytes) {
        return BytesOfHandle(line.get()) == bytes;
      });
    };
    BreakManager().MoveBreakPoints(method, LinesAfterChange(seen->second, now), isThis);
    seen->second = std::move(now);
  }
}

}  // namespace zv
