/*
 * Edits text and its style runs by the same offsets so they stay in step, and merges successive
 * changes into one, whose removed text still restores the original.
 */
#include "platform/ui/text_content.h"

#include <algorithm>

namespace zv {

StyledText StyledText::Copy(int32_t start, int32_t end) const {
  StyledText copy;
  copy.characters = characters.substr(static_cast<size_t>(start), static_cast<size_t>(end - start));
  copy.styles = styles.Copy(start, end);
  return copy;
}

size_t StyledText::GetSize() const {
  return characters.size() * sizeof(char16_t) + styles.All().size() * sizeof(ContentStyle);
}

void StyledText::Replace(int32_t start, int32_t end, const StyledText& with) {
  characters.replace(static_cast<size_t>(start), static_cast<size_t>(end - start), with.characters);
  styles.Replace(start, end, with.styles);
}

bool TextChange::Join(const TextChange& next) {
  const int32_t end = start + added.Length();
  const int32_t nextEnd = next.start + next.removed.Length();
  if (next.start > end || nextEnd < start) return false;

  // With start 5, added "abc" and a next change that replaces 3 to 10, before and after are 2:
  // those characters predate both changes, so they go to the ends of removed, "abc" gives way to
  // next.added, and start becomes 3.
  const int32_t before = std::max(0, start - next.start);
  const int32_t after = std::max(0, nextEnd - end);
  const int32_t taken = next.removed.Length();
  added.Replace(std::max(0, next.start - start), std::min(nextEnd, end) - start, next.added);
  removed.Replace(removed.Length(), removed.Length(), next.removed.Copy(taken - after, taken));
  removed.Replace(0, 0, next.removed.Copy(0, before));
  start -= before;
  return true;
}

}  // namespace zv
