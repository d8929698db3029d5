// Lays out, draws and hit-tests text for all text services of the platform, and holds the editing
// behaviour that both editors share. Nothing above the platform includes this file.
//
// Every character advances a whole number of pixels and nothing kerns, so widths of prefixes add up
// and drawn text is exactly as wide as measured.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"
#include "platform/draw/draw_types.h"
#include "platform/draw/fonts.h"
#include "platform/draw/text_glyphs.h"

namespace zv {

// A text with its styles. Offsets count whatever the owner counts (bytes of 8-bit text, units of
// UTF-16); every offset gives exactly one UTF-16 unit, the first byte of a two-byte character an
// invisible one.
class TextSource {
 public:
  virtual ~TextSource() = default;

  virtual int32_t Length() const = 0;
  virtual void GetCharacters(int32_t start, int32_t end, char16_t* out) const = 0;
  // The style at an offset below the length; `runEnd` becomes the end of its run.
  virtual TextStyle StyleAt(int32_t offset, int32_t& runEnd) const = 0;
  // The style of an empty text and of the line after a final return.
  virtual TextStyle TypingStyle() const = 0;
  // 8-bit text, whose words go by character codes.
  virtual bool IsEightBit() const = 0;
};

// 8-bit text in the system's encoding with one style. Doesn't own the bytes.
class ByteText : public TextSource {
 public:
  ByteText(const void* text, int32_t length, const TextStyle& style)
      : fText(static_cast<const unsigned char*>(text)), fLength(length), fStyle(style) {}

  int32_t Length() const override { return fLength; }
  void GetCharacters(int32_t start, int32_t end, char16_t* out) const override;
  TextStyle StyleAt(int32_t, int32_t& runEnd) const override { return runEnd = fLength, fStyle; }
  TextStyle TypingStyle() const override { return fStyle; }
  bool IsEightBit() const override { return true; }

 private:
  const unsigned char* fText;
  int32_t fLength;
  TextStyle fStyle;
};

// UTF-16 with one style. Doesn't own the characters.
class UnicodeText : public TextSource {
 public:
  UnicodeText(std::u16string_view text, const TextStyle& style) : fText(text), fStyle(style) {}

  int32_t Length() const override { return static_cast<int32_t>(fText.size()); }
  void GetCharacters(int32_t start, int32_t end, char16_t* out) const override;
  TextStyle StyleAt(int32_t, int32_t& runEnd) const override { return runEnd = Length(), fStyle; }
  TextStyle TypingStyle() const override { return fStyle; }
  bool IsEightBit() const override { return false; }

 private:
  std::u16string_view fText;
  TextStyle fStyle;
};

// A position in a layout: pixels right of its left edge and below its top.
struct LayoutPoint {
  int32_t h = 0, v = 0;
};

enum class TextAlign : uint8_t { kDefault, kLeft, kCenter, kRight };

TextAlign AlignOf(int16_t justification);  // a TextJustification

struct LayoutParams {
  static constexpr int32_t kNoWrap = -1;

  int32_t wrapWidth = kNoWrap;
  int32_t boxWidth = 0;  // lines are aligned in it; with a wrap width, in that
  TextAlign align = TextAlign::kDefault;
  bool rightToLeft = false;
  int16_t lineHeight = 0;  // 0: by the styles of each line
  int16_t ascent = 0;
  char16_t echo = 0;     // stands for every character when not 0
  Fixed extraSpace = 0;  // added to every blank
};

struct TextLine {
  int32_t start, end;  // the return that ends the line belongs to it
  int32_t visibleEnd;  // without trailing blanks and the return
  int32_t left, top;
  int32_t width;  // up to visibleEnd
  int16_t ascent, descent, leading;

  int32_t Height() const { return ascent + descent + leading; }
  int32_t Bottom() const { return top + Height(); }
  int32_t Baseline() const { return top + ascent; }
};

class TextLayout {
 public:
  // The source must live as long as the layout is used, and may only change right before the next
  // call of Build; colours may change at any time.
  void Build(const TextSource& source, const LayoutParams& params);

  // There is always a line, also for an empty text and after a final return.
  const std::vector<TextLine>& Lines() const { return fLines; }
  int32_t Width() const;  // of the widest line
  int32_t Height() const { return fLines.back().Bottom(); }
  int32_t WidthOf(int32_t start, int32_t end) const {
    return fEdges[static_cast<size_t>(end)] - fEdges[static_cast<size_t>(start)];
  }

  int32_t LineOfOffset(int32_t offset) const;
  int32_t LineAtHeight(int32_t v) const;
  LayoutPoint PointOfOffset(int32_t offset) const;  // left edge of the character, top of its line
  int32_t OffsetAtPoint(LayoutPoint point) const;   // nearest edge of a character
  int32_t OffsetInLine(int32_t line, int32_t h) const;

  int32_t NextCharacter(int32_t offset) const;
  int32_t PreviousCharacter(int32_t offset) const;
  int32_t NextWordEnd(int32_t offset) const;
  int32_t PreviousWordStart(int32_t offset) const;
  // What a double click on the character selects.
  void WordAt(int32_t offset, int32_t& start, int32_t& end) const;

  // One box for each line, in coordinates of the port; a line that is selected to its end is filled
  // up to `right`.
  std::vector<Rect> SelectionBoxes(int32_t start, int32_t end, LayoutPoint origin,
                                   int32_t right) const;

  // Draws the lines that touch the port's rows from top to bottom, in the port's text mode.
  void Draw(CGrafPtr port, LayoutPoint origin, int32_t top = -32768, int32_t bottom = 32767) const;

 private:
  struct Run {
    int32_t end;
    FontMetrics metrics;
  };

  char16_t CharacterAt(int32_t offset) const { return fText[static_cast<size_t>(offset)]; }
  void MeasureRuns();
  void BreakLines();
  int32_t EndOfLine(int32_t start) const;
  void SetHeights(TextLine& line, size_t& run) const;
  int32_t LeftOf(int32_t lineWidth) const;
  bool IsCharacterStart(int32_t offset) const;
  bool IsInWord(int32_t offset) const;
  void DrawLine(CGrafPtr port, const TextLine& line, LayoutPoint origin) const;

  const TextSource* fSource = nullptr;
  LayoutParams fParams;
  std::u16string fText;
  std::vector<Run> fRuns;
  std::vector<TextLine> fLines;
  std::vector<int32_t> fEdges;  // summed widths before each offset and after the last one
};

}  // namespace zv
