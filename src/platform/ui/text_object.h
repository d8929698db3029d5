// Text objects: Unicode text with styles, laid out, drawn and edited in a window, or without one
// for layout, measuring and exchange alone. Texts that are only shown go through text_box.h.
//
// Offsets count 16-bit units. A call that takes a range takes kTXNEnd as the end of the text.
#pragma once

#include <string>

#include "platform/base/text_encodings.h"
#include "platform/base/types.h"
#include "platform/draw/draw_types.h"
#include "platform/draw/fonts.h"
#include "platform/ui/ui_types.h"

namespace zv {

class TextObject;
using TXNObject = TextObject*;

constexpr int32_t kTXNEnd = 0x7FFFFFFF;

enum TXNResult : OSStatus {
  kTXNRefused = -22000,  // the object is read-only, or can't take part in the call
  kTXNOutsideOfView = -22001,
  kTXNNoSuchControl = -22002,
};

struct TXNLongRect {
  int32_t top, left, bottom, right;
  bool operator==(const TXNLongRect&) const = default;
};

enum TXNFrameOption : uint32_t {
  kTXNSingleLine = 1,
  kTXNMonostyled = 2,  // every style applies to the whole text
  kTXNVerticalScrollBar = 4,
  kTXNHorizontalScrollBar = 8,
};
// `window` may be null. The frame is in its coordinates.
OSStatus TXNNewObject(WindowRef window, const Rect* frame, uint32_t options, void* refCon,
                      TXNObject* object, uint32_t* frameID);
void TXNDeleteObject(TXNObject object);

// All in coordinates of the window. The view is the object's place, scroll bars included. The
// destination gives the width that lines wrap at and where the text would start unscrolled. `text`
// is the extent of the text as it is scrolled. Each may be null.
void TXNGetViewRect(TXNObject object, Rect* view);
OSStatus TXNGetRectBounds(TXNObject object, Rect* view, TXNLongRect* destination,
                          TXNLongRect* text);
OSStatus TXNSetRectBounds(TXNObject object, const Rect* view, const TXNLongRect* destination,
                          Boolean update);

// Replaces the range, in the style at its start; the caret then stands after the new text. The
// whole text can't be undone, a part can.
OSStatus TXNSetData(TXNObject object, const void* text, int32_t bytes, int32_t start, int32_t end);
OSStatus TXNGetData(TXNObject object, int32_t start, int32_t end, Handle* text);  // the caller's
int32_t TXNDataSize(TXNObject object);                                            // bytes

void TXNGetSelection(TXNObject object, int32_t* start, int32_t* end);
OSStatus TXNSetSelection(TXNObject object, int32_t start, int32_t end);
void TXNSelectAll(TXNObject object);
void TXNShowSelection(TXNObject object, Boolean showEnd);

enum TXNAttribute : uint32_t {
  kTXNFontName = 1,
  kTXNFontSize = 2,
  kTXNFace = 4,
  kTXNColor = 8,
  kTXNEncoding = 16,
};
struct TXNTypeAttributes {
  Str255 fontName{};  // as asked for, also when another font stands in; empty leaves the font
  Fixed size = 0;
  uint8_t face = 0;
  uint8_t mixedFace = 0;  // answered only: faces that a part of the range has
  RGBColor color{};
  TextEncoding encoding = 0;
};
// `which` says what to set. On an empty range: the style of what is typed there next.
OSStatus TXNSetTypeAttributes(TXNObject object, uint32_t which, const TXNTypeAttributes& attributes,
                              int32_t start, int32_t end);
// The attributes at the start of the range; `continuous` says which hold for all of it.
OSStatus TXNGetContinuousTypeAttributes(TXNObject object, uint32_t* continuous,
                                        TXNTypeAttributes* attributes, int32_t start, int32_t end);

enum TXNControl : uint32_t {
  kTXNNoWrap = "wwrs"_4,
  kTXNRightToLeft = "lndr"_4,
  kTXNReadOnly = "iopv"_4,  // refuses every change, the program's too
  kTXNSelectable = "slst"_4,
  kTXNSelectionWhenInactive = "dsln"_4,
  kTXNVisible = "visb"_4,  // a change draws or erases at once
  kTXNNoKeyboardSync = "kbsy"_4,
  kTXNJustification = "just"_4,
};
enum TXNJustificationValue : int32_t {
  kTXNJustifyDefault = 0,
  kTXNJustifyLeft = 1,
  kTXNJustifyRight = 2,
  kTXNJustifyCenter = 4,
};
OSStatus TXNSetTXNObjectControls(TXNObject object, uint32_t control, int32_t value);
OSStatus TXNGetTXNObjectControls(TXNObject object, uint32_t control, int32_t* value);

OSStatus TXNSetBackground(TXNObject object, const RGBColor& color);
// Shows every character as `echo`; cutting and copying then do nothing.
OSStatus TXNEchoMode(TXNObject object, UniChar echo, Boolean on);

// Draws in the given port; null: the window's.
void TXNDraw(TXNObject object, CGrafPtr port);
// Held within the text's extent.
OSStatus TXNScroll(TXNObject object, int32_t dv, int32_t dh);

// Window coordinates. A character's point is its left edge at the top of its line.
OSStatus TXNPointToOffset(TXNObject object, Point point, int32_t* offset);
OSStatus TXNOffsetToPoint(TXNObject object, int32_t offset, Point* point);
OSStatus TXNGetLineCount(TXNObject object, uint32_t* count);

void TXNFocus(TXNObject object, Boolean on);
void TXNClick(TXNObject object, const EventRecord* event);  // follows the mouse until its release
void TXNKeyDown(TXNObject object, const EventRecord* event);
void TXNAdjustCursor(TXNObject object, RgnHandle region);
void TXNIdle(TXNObject object);  // blinks

OSStatus TXNCut(TXNObject object);
OSStatus TXNCopy(TXNObject object);
std::u16string TXNTextToPaste(TXNObject object);  // what the clipboard has, as below
std::u16string TXNAsPasted(TXNObject object, std::u16string text);  // a single line gets all in one
OSStatus TXNPaste(TXNObject object);  // plain text, in the style there
OSStatus TXNClear(TXNObject object);
void TXNUndo(TXNObject object);
void TXNRedo(TXNObject object);
Boolean TXNCanUndo(TXNObject object);
Boolean TXNCanRedo(TXNObject object);
void TXNForgetChanges(TXNObject object);  // so that they stay

}  // namespace zv
