/*
 * Turns query lines into the bytes of a document and back. Both directions must keep the same
 * order of parts, and reading gives either all lines or nothing.
 */
#include "forms/runtime/userenv/query_document.h"

#include <algorithm>

#include "platform/base/bytes.h"

namespace zv {
namespace {

// Bounds what was read from outside: the codes, the length byte of a short text, and the depth,
// which must fit the array of fields.
bool IsSound(const QueryCriterion& criterion) {
  constexpr int kLongestText = 80;
  const QueryLine& line = criterion.line;
  const int16_t depth = criterion.path.depth;
  return line.comparison <= kContainsNot && line.conjunction <= kExceptLine &&
         !(criterion.HasText() && line.value[0] > kLongestText) && depth >= 0 &&
         depth <= std::ssize(criterion.path.fields);
}

}  // namespace

// The number of lines, the lines, then their paths and long texts.
std::string PackQueryLines(std::span<const QueryCriterion> lines) {
  ByteWriter bytes;
  bytes.U16(static_cast<uint16_t>(lines.size()));
  for (const QueryCriterion& criterion : lines) bytes.Put(criterion.line);
  for (const QueryCriterion& criterion : lines) bytes.Put(criterion.path);
  WriteLongTexts(lines, bytes);
  return std::string(bytes.View());
}

std::optional<std::vector<QueryCriterion>> UnpackQueryLines(std::string_view document) {
  ByteReader bytes(document);
  const uint16_t count = bytes.U16();
  // Checked before memory is taken for the lines, as the count comes from the document.
  if (!bytes.Expect(count, sizeof(QueryLine) + sizeof(QueryLinePath))) return {};
  std::vector<QueryCriterion> lines(count);
  for (QueryCriterion& criterion : lines) criterion.line = bytes.Get<QueryLine>();
  for (QueryCriterion& criterion : lines) criterion.path = bytes.Get<QueryLinePath>();
  // Texts for a line that doesn't exist or holds no text are passed over.
  for (const LongQueryText& text : ReadLongTexts(bytes))
    if (text.line < count && lines[text.line].HasText()) lines[text.line].SetText(text.text);
  if (!bytes.Ok() || !std::ranges::all_of(lines, IsSound)) return {};
  return lines;
}

}  // namespace zv
