/*
 * Keeps the references of a text in step with edits. ReplaceInReferences changes the list alone,
 * and the caller has to replace the answered range in the text; ReplaceReferenceText changes text,
 * references and styles together. Ranges are half-open, and the list must stay sorted by start,
 * which InsertReference preserves.
 */
#include "chart/document/text/reference_list.h"

#include <algorithm>

namespace zv {

PageTextRange WidenOverReferences(const ChartReferences& references, PageTextRange range) {
  const bool isCaret = range.start == range.end;
  // With a reference over 5..9, the range 7..12 becomes 5..12 and 3..7 becomes 3..9. A caret at 7
  // becomes 5..9, while one at 5 stays.
  for (const ChartReference& reference : references) {
    const int32_t start = reference.start, end = start + reference.length;
    const auto isInside = [=](int32_t place) { return place > start && place < end; };
    const bool holdsStart = isInside(range.start), holdsEnd = isInside(range.end);
    if (holdsStart) range.start = start;
    if (holdsEnd || (isCaret && holdsStart)) range.end = end;
  }
  return range;
}

PageTextRange ReplaceInReferences(ChartReferences& references, PageTextRange range, int32_t count) {
  range = WidenOverReferences(references, range);
  std::erase_if(references, [=](const ChartReference& reference) {
    return reference.start >= range.start && reference.start + reference.length <= range.end &&
           reference.start < range.end;
  });
  // If 5..12 gives way to 3 characters, a reference at 20 moves to 16. One that starts right at a
  // caret moves behind what is inserted there.
  for (ChartReference& reference : references)
    if (reference.start >= range.end) reference.start += count - range.Length();
  return range;
}

void InsertReference(ChartReferences& references, ChartReference reference) {
  const auto place =
      std::ranges::upper_bound(references, reference.start, {}, &ChartReference::start);
  references.insert(place, std::move(reference));
}

void ReplaceReferenceText(ChartObject::Text& text, size_t reference, std::string_view shown) {
  ChartReference& replaced = text.references[reference];
  const int32_t start = replaced.start, end = start + replaced.length,
                change = static_cast<int32_t>(shown.size()) - replaced.length;
  text.text.replace(static_cast<size_t>(start), static_cast<size_t>(replaced.length), shown);
  replaced.length += change;
  for (size_t i = reference + 1; i < text.references.size(); ++i)
    text.references[i].start += change;
  // Styles that began inside it begin behind it now.
  for (ChartTextStyle& run : text.styles)
    if (run.start > start) run.start = std::max(run.start, end) + change;
  // Runs that were pushed behind the reference may now share a start. Going from the back keeps
  // the last of them, whose style applied from there on.
  const auto sameStart = [](const ChartTextStyle& a, const ChartTextStyle& b) {
    return a.start == b.start;
  };
  const auto rest = std::unique(text.styles.rbegin(), text.styles.rend(), sameStart);
  text.styles.erase(text.styles.begin(), rest.base());
}

ChartReferences CopyReferences(const ChartReferences& references, PageTextRange range) {
  ChartReferences copies;
  for (const ChartReference& reference : references) {
    if (reference.start < range.start || reference.start + reference.length > range.end) continue;
    copies.push_back(reference);
    copies.back().start -= range.start;
  }
  return copies;
}

}  // namespace zv
