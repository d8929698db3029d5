// TextEdit: records that hold, draw and edit 8-bit text of at most 32767 characters.
//
// A record's fields and its text handle may be changed directly; TECalText then takes everything
// afresh from them. All calls draw in `inPort`, which may be null between calls.
#pragma once

#include <memory>
#include <vector>

#include "platform/base/memory.h"
#include "platform/base/types.h"
#include "platform/draw/draw_types.h"
#include "platform/ui/theme_text.h"

namespace zv {

struct TextEditState;

struct TERec {
  Rect destRect{};  // the text's width and where it starts: moves when the text scrolls
  Rect viewRect{};  // what shows of it
  Rect selRect{};   // the caret, or the first line of the selection
  int16_t lineHeight = 0, fontAscent = 0;  // -1 in styled records: by the styles of each line
  int16_t selStart = 0, selEnd = 0;
  int16_t just = kJustifyDefault;
  int16_t teLength = 0;
  Handle hText = nullptr;  // without a length byte
  int16_t crOnly = 0;      // negative: lines end at returns only
  int16_t txFont = 0;
  uint8_t txFace = 0;
  int16_t txMode = kSrcOr;
  int16_t txSize = 0;  // -1 in styled records
  CGrafPtr inPort = nullptr;
  int16_t nLines = 0;               // without the empty line after a final return
  std::vector<int16_t> lineStarts;  // nLines + 1, the last one is the length

  std::unique_ptr<TextEditState> state;
};
using TEPtr = TERec*;
using TEHandle = TERec**;

// In the current port, with its text state. Null when memory is short.
TEHandle TENew(const Rect* dest, const Rect* view);
TEHandle TEStyleNew(const Rect* dest, const Rect* view);
void TEDispose(TEHandle te);

// Replaces the text without drawing; the caret stands after it.
void TESetText(const void* text, int32_t length, TEHandle te);
Handle TEGetText(TEHandle te);  // the record's own handle

// Before the selection, in the style there.
void TEInsert(const void* text, int32_t length, TEHandle te);
void TEDelete(TEHandle te);
// Backspace, forward delete and arrows act; every other character replaces the selection.
void TEKey(int16_t character, TEHandle te);

void TESetSelect(int32_t start, int32_t end, TEHandle te);
// Follows the mouse until its release.
void TEClick(Point local, Boolean extend, TEHandle te);

void TEActivate(TEHandle te);
void TEDeactivate(TEHandle te);
void TEIdle(TEHandle te);  // blinks

void TECalText(TEHandle te);
void TEUpdate(const Rect* area, TEHandle te);
void TEScroll(int16_t dh, int16_t dv, TEHandle te);
void TEAutoView(Boolean on, TEHandle te);  // edits then scroll the selection into view
void TESelView(TEHandle te);
void TESetAlignment(int16_t just, TEHandle te);

// Lines from 1; both are held within the record's.
int32_t TEGetHeight(int32_t lastLine, int32_t firstLine, TEHandle te);
Point TEGetPoint(int16_t offset, TEHandle te);  // left edge of the character, bottom of its line

// Plain records share a scrap of their own, styled ones the clipboard.
void TECut(TEHandle te);
void TECopy(TEHandle te);
void TEPaste(TEHandle te);       // text alone
void TEStylePaste(TEHandle te);  // with its styles

// Draws wrapped text in the current port's text state, erasing the box before.
void TETextBox(const void* text, int32_t length, const Rect* box, int16_t just);

enum TEFeature : int16_t { kTEAutoScroll = 0, kTEInlineInput = 3 };
// Actions: 0 clear, 1 set, -1 only ask. Answers the state before.
int16_t TEFeatureFlag(int16_t feature, int16_t action, TEHandle te);

enum TEStyleMode : int16_t {
  kTEFont = 1,
  kTEFace = 2,
  kTESize = 4,
  kTEColor = 8,
  kTEAll = 15,
  kTEToggleFaces = 32,  // a face that the whole selection has is taken off, else put on
};
// With an empty selection, the style of what is typed next.
void TESetStyle(int16_t mode, const TextStyle* style, Boolean redraw, TEHandle te);
// Clears the bits of `mode` whose attribute differs in the selection. A face counts as uniform when
// there are faces that all of it has, or none at all; `style` then holds these.
Boolean TEContinuousStyle(int16_t* mode, TextStyle* style, TEHandle te);
void TEGetStyle(int16_t offset, TextStyle* style, int16_t* lineHeight, int16_t* ascent,
                TEHandle te);

// The styles of a text as they are stored and put on the clipboard ('styl').
struct StyleScrapElement {
  be32 start;
  be16 height, ascent;
  be16 font;
  uint8_t face, filler;
  be16 size;
  beu16 red, green, blue;
};
static_assert(sizeof(StyleScrapElement) == 20);
struct StyleScrap {
  be16 count;
  StyleScrapElement elements[1];
};
using StyleScrapHandle = StyleScrap**;

// Of the selection; null when it is empty. The caller owns it.
StyleScrapHandle TEGetStyleScrapHandle(TEHandle te);
void TEUseStyleScrap(int32_t start, int32_t end, StyleScrapHandle scrap, Boolean redraw,
                     TEHandle te);
void TEStyleInsert(const void* text, int32_t length, StyleScrapHandle scrap, TEHandle te);

// How the styles of a record lie over its text. Valid until the record changes.
struct TEStyleElement {
  int16_t count;  // runs with this style
  int16_t height, ascent;
  int16_t font;
  uint8_t face;
  int16_t size;
  RGBColor color;
};
struct TELineHeight {
  int16_t height, ascent;
};
struct TEStyleRun {
  int16_t start, style;
};
struct TEStyleRec {
  int16_t nRuns, nStyles;
  std::vector<TEStyleElement> styles;
  std::vector<TELineHeight> lineHeights;
  std::vector<TEStyleRun> runs;  // nRuns, then one that starts after the text
};
const TEStyleRec* TEGetStyleHandle(TEHandle te);  // null for a plain record

}  // namespace zv
