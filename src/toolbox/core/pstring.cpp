#include "toolbox/core/pstring.h"

#include <algorithm>
#include <cstring>

#include "platform/files/script_manager.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

constexpr size_t kMost = 255;

// The text in front of a position and behind so many characters of it, both clipped to the text.
struct Cut {
  PView head, tail;
  Cut(PView text, int32_t position, int32_t count) {
    const size_t start = std::clamp<int64_t>(int64_t{position} - 1, 0, text.size());
    head = text.substr(0, start);
    tail = text.substr(std::min(text.size(), start + std::max(count, 0)));
  }
};

}  // namespace

void PBuffer::Assign(PView text) const {
  if (fRoom < 0) return;
  const size_t length = std::min<size_t>(text.size(), fRoom);
  if (length > 0) std::memmove(fText + 1, text.data(), length);
  std::memset(fText + 1 + length, 0, fRoom - length);
  fText[0] = static_cast<unsigned char>(length);
}

int32_t FindPString(PView pattern, PView text) {
  return static_cast<int32_t>(text.find(pattern) + 1);  // npos + 1 is 0
}

int32_t FindCharInPString(char character, PView text) {
  for (size_t at = text.find(character); at != PView::npos; at = text.find(character, at + 1)) {
    if (!gSettings.twoByteScript ||
        CharacterByteType(text.data(), static_cast<int32_t>(at), kScriptOfSystem) == kSingleByte) {
      return static_cast<int32_t>(at) + 1;
    }
  }
  return 0;
}

void ConcatPascalStrings(PBuffer destination, std::initializer_list<PView> parts) {
  char joined[kMost];
  size_t length = 0;
  for (const PView part : parts) length += part.copy(joined + length, kMost - length);
  destination.Assign(std::string_view(joined, length));
}

void AppendPascalString(PBuffer destination, PView a, PView b) {
  const bool keepsWholeB = b.data() == PView(destination).data() && a.data() != b.data();
  if (keepsWholeB)
    a = a.substr(0, destination.Room() - std::min<size_t>(b.size(), destination.Room()));
  ConcatPascalStrings(destination, {a, b});
}

void InsertPascalString(PView source, PBuffer text, int32_t position) {
  const size_t room = text.Room() - text.Length();
  const Cut cut(text, position, 0);
  ConcatPascalStrings(text, {cut.head, source.substr(0, room), cut.tail});
}

void DeletePascalChars(PBuffer text, int32_t position, int32_t count) {
  const Cut cut(text, position, count);
  ConcatPascalStrings(text, {cut.head, cut.tail});
}

void StripShortExtension(PBuffer name) {
  const PView text = name;
  const size_t stop = text.rfind('.');
  if (stop != PView::npos && text.size() - stop <= 4) name.Assign(text.substr(0, stop));
}

void ReplaceFileExtension(PBuffer name, PView extension) {
  StripShortExtension(name);
  if (name.Length() + 1 + extension.size() <= static_cast<size_t>(name.Room()))
    ConcatPascalStrings(name, {name, ".", extension});
}

void PStringWithoutAngleBrackets(PBuffer name) {
  const PView text = name;
  if (text.size() > 2 && text.starts_with("<>"))
    ConcatPascalStrings(name, {gSettings.interprocessPrefix, text.substr(2)});
}

}  // namespace zv
