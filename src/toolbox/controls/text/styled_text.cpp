/*
 * Turns stored bytes into a StyledMacText and back. ReadStyledText takes the first four bytes as a
 * tag and hands the same reader on to ReadFlat, which expects text, runs and a table of styles, or
 * to ReadStream, where a 'styl' record precedes the text. PackStyledText writes the flat form
 * alone.
 */
#include "toolbox/controls/text/styled_text.h"

#include <algorithm>

#include "platform/base/bytes.h"

namespace zv {
namespace {

constexpr uint32_t kTextTag = "TEXT"_4;
constexpr uint32_t kFlatVersion = 1;

// Each part has its length before it, and begins at an even place.
std::string_view ReadPart(ByteReader& bytes) {
  const int32_t length = bytes.S32();
  if (!bytes.Expect(length, 1)) return {};
  const std::string_view part = bytes.Bytes(static_cast<size_t>(length));
  // A part of 5 bytes is followed by one to fill, which may be absent behind the last part.
  if (length % 2 != 0 && bytes.Left() > 0) bytes.Skip(1);
  return part;
}

void WritePart(ByteWriter& bytes, std::string_view part) {
  bytes.U32(static_cast<uint32_t>(part.size()));
  bytes.Bytes(part);
  if (part.size() % 2 != 0) bytes.U8(0);
}

// Where each style begins, then the styles that these places name.
constexpr size_t kCounts = 4, kHeadOfRuns = 20;

struct StoredStyle {
  be16 uses, height, ascent, font;
  uint8_t face, filler;
  be16 size;
  beu16 red, green, blue;
};
static_assert(sizeof(StoredStyle) == 18);

// The fields that both records of a style have.
template <class From, class To>
void CopyStyle(const From& from, To& to) {
  // Works in both directions; start and uses exist on one side only and stay with the callers.
  to.height = from.height;
  to.ascent = from.ascent;
  to.font = from.font;
  to.face = from.face;
  to.size = from.size;
  to.red = from.red;
  to.green = from.green;
  to.blue = from.blue;
}

std::optional<StyledMacText> ReadFlat(ByteReader& bytes) {
  StyledMacText text{std::string(ReadPart(bytes)), {}};
  // Each ReadPart moves the same reader on, so these must stay in the order of the stored parts.
  ByteReader runs(ReadPart(bytes)), styles(ReadPart(bytes));
  if (!bytes.Ok() || text.text.size() > StyledMacText::kLongest) return std::nullopt;
  const int count = runs.S16(), known = runs.S16();
  runs.Skip(kHeadOfRuns - kCounts);
  std::vector<StoredStyle> table;
  // The stored number is just an upper limit; the table ends where less than a whole entry is
  // left.
  while (std::ssize(table) < known && styles.Left() >= sizeof(StoredStyle))
    table.push_back(styles.Get<StoredStyle>());
  for (int i = 0; i < count && runs.Ok(); ++i) {
    const int16_t start = runs.S16(), index = runs.S16();
    // A run that is cut off or names no style ends the list; the text and the runs before it are
    // kept.
    if (!runs.Ok() || index < 0 || index >= std::ssize(table)) break;
    StyleScrapElement element{};
    element.start = start;
    CopyStyle(table[static_cast<size_t>(index)], element);
    text.styles.push_back(element);
  }
  return text;
}

// The styles first, whose faces may stand in the byte behind.
std::optional<StyledMacText> ReadStream(ByteReader& bytes) {
  constexpr int32_t kVersion = 128;
  if (bytes.S32() != kVersion) return std::nullopt;
  const int32_t sizeOfStyles = bytes.S32();
  if (!bytes.Expect(sizeOfStyles)) return std::nullopt;
  StyledMacText text{{}, ReadStyles(bytes.Bytes(static_cast<size_t>(sizeOfStyles)))};
  // The byte is moved, not copied: PackStyles writes the filler too, and texts are compared by
  // what it writes.
  for (StyleScrapElement& style : text.styles)
    if (const uint8_t face = std::exchange(style.filler, uint8_t{0})) style.face = face;
  const int32_t length = bytes.S32();
  if (!bytes.Expect(length)) return std::nullopt;
  text.text = bytes.Bytes(static_cast<size_t>(length));
  if (text.text.size() > StyledMacText::kLongest) return std::nullopt;
  return text;
}

}  // namespace

std::string StyledMacText::PackStyles() const {
  ByteWriter bytes;
  bytes.U16(static_cast<uint16_t>(styles.size()));
  for (const StyleScrapElement& style : styles) bytes.Put(style);
  return std::string(bytes.View());
}

std::vector<StyleScrapElement> ReadStyles(std::string_view packed) {
  std::vector<StyleScrapElement> styles;
  ByteReader bytes(packed);
  for (int count = bytes.S16(); count > 0 && bytes.Ok(); --count)
    styles.push_back(bytes.Get<StyleScrapElement>());
  // Starts must ascend from 0 or more: with 0, 5, 5 the third is not above the 5 before it, and
  // the whole record is refused.
  int32_t before = -1;
  for (const StyleScrapElement& style : styles)
    if (style.start <= std::exchange(before, style.start)) return {};
  return bytes.Ok() ? styles : std::vector<StyleScrapElement>();
}

std::optional<StyledMacText> ReadStyledText(std::string_view stored) {
  ByteReader bytes(stored);
  const uint32_t tag = bytes.U32();
  // The upper half alone tells the version here, whatever the lower one holds.
  if (tag == kTextTag || tag >> 16 == kFlatVersion) return ReadFlat(bytes);
  constexpr uint32_t kStreamTag = 0x4845;  // "HE", in one of its halves
  const bool isStream = tag >> 16 == kStreamTag || (tag & 0xFFFF) == kStreamTag;
  return isStream ? ReadStream(bytes) : std::nullopt;
}

std::string PackStyledText(const StyledMacText& text) {
  const auto count = static_cast<uint16_t>(text.styles.size());
  ByteWriter runs, styles, bytes;
  runs.U16(count);
  // Run i names style i, so there are as many styles as runs, and each has one use.
  runs.U16(count);
  runs.Zeros(kHeadOfRuns - kCounts);
  for (uint16_t i = 0; i < count; ++i) {
    const StyleScrapElement& element = text.styles[i];
    runs.U16(static_cast<uint16_t>(element.start));
    runs.U16(i);
    StoredStyle style{};
    style.uses = 1;
    CopyStyle(element, style);
    styles.Put(style);
  }
  bytes.U32(kTextTag);
  WritePart(bytes, text.text);
  WritePart(bytes, runs.View());
  WritePart(bytes, styles.View());
  return std::string(bytes.View());
}

}  // namespace zv
