#include "platform/ui/text_content.h"

#include <algorithm>
#include <utility>

namespace zv {
namespace {

// Makes one change of two, the second one done right after the first. False when they don't touch.
bool Join(TextChange& change, const TextChange& next) {
  const int32_t end = change.start + change.added.Length();
  const int32_t nextEnd = next.start + next.removed.Length();
  if (next.start > end || nextEnd < change.start) return false;

  const int32_t before = std::max(0, change.start - next.start);
  const int32_t after = std::max(0, nextEnd - end);
  const int32_t removed = next.removed.Length();
  change.added.Replace(std::max(0, next.start - change.start),
                       std::min(nextEnd, end) - change.start, next.added);
  change.removed.Replace(change.removed.Length(), change.removed.Length(),
                         next.removed.Copy(removed - after, removed));
  change.removed.Replace(0, 0, next.removed.Copy(0, before));
  change.start -= before;
  return true;
}

}  // namespace

StyledText StyledText::Copy(int32_t start, int32_t end) const {
  StyledText copy;
  copy.characters = characters.substr(static_cast<size_t>(start), static_cast<size_t>(end - start));
  copy.styles = styles.Copy(start, end);
  return copy;
}

void StyledText::Replace(int32_t start, int32_t end, const StyledText& with) {
  characters.replace(static_cast<size_t>(start), static_cast<size_t>(end - start), with.characters);
  styles.Replace(start, end, with.styles);
}

void ChangeLog::Add(TextChange change, bool typed) {
  fChanges.resize(fDone);
  const bool joined = typed && fTyping && fDone > 0 && Join(fChanges.back(), change);
  if (!joined) fChanges.push_back(std::move(change));
  fDone = fChanges.size();
  fTyping = typed;
}

void ChangeLog::Clear() {
  fChanges.clear();
  fDone = 0;
  fTyping = false;
}

const TextChange& ChangeLog::Undo() {
  fTyping = false;
  return fChanges[--fDone];
}

const TextChange& ChangeLog::Redo() {
  fTyping = false;
  return fChanges[fDone++];
}

}  // namespace zv
