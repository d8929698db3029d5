// The text of a text object with its styles, and what was changed in it. Internal to the text
// services.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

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
  StyledText Copy(int32_t start, int32_t end) const;
  void Replace(int32_t start, int32_t end, const StyledText& with);
};

struct TextChange {
  int32_t start;
  StyledText removed, added;
};

// Every change that can be undone, and those that were.
class ChangeLog {
 public:
  // Joins a typed change to the typing right before it.
  void Add(TextChange change, bool typed);
  void EndTyping() { fTyping = false; }
  void Clear();

  bool CanUndo() const { return fDone > 0; }
  bool CanRedo() const { return fDone < fChanges.size(); }
  const TextChange& Undo();
  const TextChange& Redo();

 private:
  std::vector<TextChange> fChanges;
  size_t fDone = 0;  // the changes behind it were undone
  bool fTyping = false;
};

}  // namespace zv
