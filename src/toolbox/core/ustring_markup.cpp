// Tags of templates and style markers of lines.

#include <algorithm>

#include "toolbox/core/ustring.h"

namespace zv {
namespace {

// A unit from 0 to 4 opens a style group as long as its code plus 2 units: the code, that many
// units of data, and the code again. A 3 thus begins a group of five units.
constexpr UniChar kLastStyleCode = 4;

bool IsDigit(UniChar c) { return c >= '0' && c <= '9'; }

// ";12>" behind a tag's name. The length counts from the name's end; 0: the tag goes on otherwise.
int32_t ReadTagEnd(std::u16string_view text, std::u16string_view end, int32_t& number) {
  // The digits may be missing: a lone semicolon in front of the end gives number 0 and still
  // counts as an end.
  size_t at = 0;
  number = 0;
  if (text.starts_with(u';')) {
    for (at = 1; at < text.size() && IsDigit(text[at]); ++at)
      number = number * 10 + (text[at] - '0');
  }
  return text.substr(at).starts_with(end) ? static_cast<int32_t>(at + end.size()) : 0;
}

}  // namespace

UString::Tag UString::FindTag(int32_t start, const UString& name, bool closing,
                              bool inComment) const {
  std::u16string opening = inComment ? u"<!--" : u"<";
  if (closing) opening += u'/';
  opening += name.View();
  const UString pattern{std::u16string_view(opening)};
  // A name can also be the front of a longer one, so each hit has to be followed by a proper tag
  // end. A search for "b" passes over "br" and goes on one unit later.
  for (int32_t at = Find(pattern, start); at >= 0; at = Find(pattern, at + 1)) {
    Tag tag{at, pattern.Length(), 0};
    const int32_t end =
        ReadTagEnd(View().substr(at + tag.length), inComment ? u"-->" : u">", tag.number);
    tag.length += end;
    if (end > 0) return tag;
  }
  return {};
}

int32_t UString::ExtractTagContent(int32_t start, const UString& name, int32_t& number,
                                   UString& content, bool inComment) const {
  const Tag opening = FindTag(start, name, false, inComment);
  number = opening.number;
  const int32_t from = opening.start + opening.length;
  // The first closing tag behind the opening one ends the content; nested tags of the same name
  // aren't counted.
  const Tag closing = opening.start < 0 ? Tag{} : FindTag(from, name, true, inComment);
  content = closing.start < 0 ? UString() : Mid(from, closing.start - from);
  if (opening.start < 0) return -1;
  // -1 means no opening tag, -2 an opening tag that is never closed. Otherwise the result is the
  // index behind the closing tag, where a search for the next tag can start.
  return closing.start < 0 ? -2 : closing.start + closing.length;
}

UString UString::StripStyleMarkers() const {
  std::u16string visible;
  for (int32_t i = SkipStyleMarkers(0); i < Length(); i = SkipStyleMarkers(i + 1)) {
    visible += fChars[i];
  }
  return UString(visible);
}

// A group without its end reaches to the end of the text.
int32_t UString::SkipStyleMarkers(int32_t index) const {
  // The index must stand on a visible character or at the start of a group, since data inside a
  // group would be taken for characters or codes. Groups in a row are skipped together.
  index = std::max(index, 0);
  while (index < Length() && fChars[index] <= kLastStyleCode) index += fChars[index] + 2;
  return std::min(index, Length());
}

int32_t UString::FindCharStyledFrom(UniChar character, int32_t start) const {
  for (int32_t i = SkipStyleMarkers(start); i < Length(); i = SkipStyleMarkers(i + 1)) {
    if (fChars[i] == character) return i;
  }
  return -1;
}

// The result lies behind the markers in front of the character. With the units 0, 0, "a", 0, 0,
// "b", visible index 1 gives 5. An index beyond the text gives its length.
int32_t UString::PlainIndexToStyled(int32_t visible) const {
  int32_t index = SkipStyleMarkers(0);
  for (; visible > 0 && index < Length(); --visible) index = SkipStyleMarkers(index + 1);
  return index;
}

int32_t UString::StyledIndexToPlain(int32_t index) const {
  index = std::min(index, Length());
  int32_t visible = 0;
  // Counts the visible characters in front of the index, so an index within a group gives the same
  // result as the character behind that group.
  for (int32_t i = SkipStyleMarkers(0); i < index; i = SkipStyleMarkers(i + 1)) ++visible;
  return visible;
}

// Groups end with their code too, so the text can be read from either end.
int32_t UString::CountVisibleChars() const {
  int32_t visible = 0;
  for (int32_t i = Length() - 1; i >= 0;) {
    if (fChars[i] <= kLastStyleCode) {
      // Read backwards, the first unit met is the closing code, and the same step of code plus 2
      // leads in front of the group.
      i -= fChars[i] + 2;
    } else {
      --i;
      ++visible;
    }
  }
  return visible;
}

}  // namespace zv
