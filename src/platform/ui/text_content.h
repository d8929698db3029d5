// The text of a text object with its styles, and what a change does to it. Internal to the text
// services.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/text_encodings.h"
#include "platform/base/types.h"
#include "platform/draw/fonts.h"
#include "platform/ui/text_editing.h"

namespace zv {

struct ContentStyle {
  TextStyle text;
  std::string fontName;  // as asked for, in the system's encoding
  TextEncoding encoding = 0;

  bool operator==(const ContentStyle&) const = default;
};

struct StyledText {
  std::u16string characters;
  StyleRuns<ContentStyle> styles;

  StyledText() = default;
  StyledText(std::u16string_view text, const ContentStyle& style)
      : characters(text), styles(style, Length()) {}

  int32_t Length() const { return static_cast<int32_t>(characters.size()); }
  size_t GetSize() const;  // in memory
  StyledText Copy(int32_t start, int32_t end) const;
  void Replace(int32_t start, int32_t end, const StyledText& with);
};

struct TextChange {
  int32_t start;
  StyledText removed, added;

  // Takes up one that was done right after it. False: they don't touch.
  bool Join(const TextChange& next);
};

}  // namespace zv
