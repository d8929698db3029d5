// References inside a text that is edited: each is one piece. Nothing ends inside one, an edit that
// touches one takes it away, and those behind it keep pointing at their own text.
#pragma once

#include <cstdint>
#include <vector>

#include "chart/document/chart_object.h"

namespace zv {

using ChartReferences = std::vector<ChartReference>;

struct PageTextRange {
  int32_t start = 0, end = 0;
  int32_t Length() const { return end - start; }
  bool operator==(const PageTextRange&) const = default;
};

// Ends that lie inside a reference move to its edges.
PageTextRange WidenOverReferences(const ChartReferences& references, PageTextRange range);
// `count` characters come in the place of the range, which is widened first. Answers it.
PageTextRange ReplaceInReferences(ChartReferences& references, PageTextRange range, int32_t count);
// In its place by the start.
void InsertReference(ChartReferences& references, ChartReference reference);
// Another text for one of them, in the style of its first character.
void ReplaceReferenceText(ChartObject::Text& text, size_t reference, std::string_view shown);
// Those that lie in the range, counted from its start.
ChartReferences CopyReferences(const ChartReferences& references, PageTextRange range);

}  // namespace zv
