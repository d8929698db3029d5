/*
 * Draws one element of a label into the current port, at the place and with the content that the
 * caller gives. DrawLabelElement saves colours and font, sets the pen mode and the fill colours
 * and then goes by the kind; its helpers rely on that state, so they can't be called on their own.
 * The rest translates between label colours and those of menus, and measures text with the same
 * font settings that drawing uses.
 */
#include "labels/label_drawing.h"

#include <algorithm>
#include <cstdlib>

#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/script_manager.h"
#include "platform/ui/theme_text.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/graphics/quickdraw/text_boxes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// Width and height of the oval at the corners, so their radius is 8. Ground and frame must use the
// same number to fit each other.
constexpr int kCorner = 16;

PicHandle AsPicture(const LabelPicture& picture) {
  return reinterpret_cast<PicHandle>(picture.get());
}

// Black has two numbers: labels were always drawn in the one that the program's palette has for
// another colour.
int32_t NumberToDraw(int16_t colour) {
  return colour == kLabelBlack ? int32_t{kBlackColour} : colour;
}

// A background of black is drawn white, and a negative one, which means none, becomes 0. That the
// ground then shows through is up to the pen and text modes the callers set.
void UseColours(int16_t foreground, int16_t background) {
  SetStandardColor(NumberToDraw(foreground), background == kLabelBlack
                                                 ? int32_t{kWhiteColour}
                                                 : std::max<int>(background, 0));
}

void UseFont(const LabelLook& look) {
  int16_t font = 0;
  GetFNum(look.fontName, &font);
  constexpr int16_t kApplicationFont = 1;
  // GetFNum gives 0 for the system font and for unknown names alike. A name that leads to 0 gets
  // the application font; only an empty name keeps 0.
  TextFont(font == 0 && !look.fontName.IsEmpty() ? kApplicationFont : font);
  TextSize(look.fontSize);
  TextFace(look.textStyle);
}

// The numbers 0 and 2 change places between fields and other text: for fields 0 is left and 2 goes
// by the system, for the others it is the other way round. Anything unknown is left.
int16_t JustificationOf(const LabelElement& element) {
  constexpr int16_t kBySystem = 2;  // of fields
  const bool hasFields = element.kind == LabelKind::kFields;
  switch (element.justification) {
    case kJustifyCenter:
    case kJustifyRight: return element.justification;
    case 0: return hasFields ? kJustifyLeft : kJustifyDefault;
    case kBySystem: return hasFields ? kJustifyDefault : kJustifyLeft;
    default: return kJustifyLeft;
  }
}

void DrawText(const LabelElement& element, const Rect& place, std::string_view text) {
  UseFont(element);
  // Without a background the letters are added to what is there; with one their ground is
  // overwritten too. Colours must be set beforehand, and the mode is put back to kSrcOr at the
  // end.
  TextMode(element.fillBackColor < 0 ? kSrcOr : kSrcCopy);
  DrawTextInBox(text, place, JustificationOf(element));
  TextMode(kSrcOr);
}

// Uses the pen mode and colours in force. A line has no ground; text, fields and plain rectangles
// share the default.
void PaintGround(const LabelElement& element, const Rect& place) {
  PenPat(&element.fillPattern);
  switch (element.kind) {
    case LabelKind::kRoundRectangle: PaintRoundRect(&place, kCorner, kCorner); break;
    case LabelKind::kOval: PaintOval(&place); break;
    case LabelKind::kLine: break;
    default: PaintRect(&place); break;
  }
}

// Lines have no text, so their justification holds the direction. Upright and level ones run one
// unit inside the left or upper edge: with left at 10 the line is drawn at 11.
void DrawLine(const LabelElement& element, const Rect& place) {
  switch (element.justification) {
    case kFallingLine:
      MoveTo(place.left, place.top);
      LineTo(place.right, place.bottom);
      break;
    case kRisingLine:
      MoveTo(place.left, place.bottom);
      LineTo(place.right, place.top);
      break;
    case kVerticalLine:
      MoveTo(place.left + 1, place.top);
      LineTo(place.left + 1, place.bottom);
      break;
    case kHorizontalLine:
      MoveTo(place.left, place.top + 1);
      LineTo(place.right, place.top + 1);
      break;
    default: break;
  }
}

void DrawFrame(const LabelElement& element, const Rect& place) {
  // A thickness of 0 means no frame, and for a line that nothing is drawn at all.
  if (element.lineThickness <= 0) return;
  UseColours(element.frameForeColor, element.frameBackColor);
  PenPat(&element.framePattern);
  PenSize(element.lineThickness, element.lineThickness);
  switch (element.kind) {
    case LabelKind::kRectangle: FrameRect(&place); break;
    case LabelKind::kRoundRectangle: FrameRoundRect(&place, kCorner, kCorner); break;
    case LabelKind::kOval: FrameOval(&place); break;
    case LabelKind::kLine: DrawLine(element, place); break;
    default: break;
  }
}

void DrawMissingPicture(const LabelElement& element, const Rect& place) {
  UseColours(element.fillForeColor, element.fillBackColor);
  PenNormal();
  FrameRect(&place);
  MoveTo(place.left, place.top);
  // The pen hangs to the right of and below its position, so the cross ends one unit early: in a
  // box from 0 to 20 it goes to 19 and stays inside the frame.
  LineTo(place.right - 1, place.bottom - 1);
  MoveTo(place.left, place.bottom - 1);
  LineTo(place.right - 1, place.top);
}

// Such a picture keeps its own size, unlike one that belongs to the label and is fitted to its
// place. It is moved to the upper left corner, and the clip cuts off what is larger.
void DrawRecordPicture(const Rect& place, const LabelPicture& picture) {
  Rect frame{};
  QDGetPictureBounds(AsPicture(picture), &frame);
  OffsetRect(&frame, place.left - frame.left, place.top - frame.top);
  ClipSaver clip;
  clip.ClipTo(place);
  DrawPicture(AsPicture(picture), &frame);
}

// The ground reaches a little beyond the text.
void DrawFields(const LabelElement& element, const Rect& place, const LabelContent& content) {
  const auto around = std::max<int16_t>(element.lineThickness, 1);
  Rect ground = place;
  // Negative insets enlarge: a thickness of 3 gives 3 on each side, and 0 still gives 1.
  InsetRect(&ground, -around, -around);
  UseColours(element.frameForeColor, element.frameBackColor);
  // The outline is for the screen only. A field without a frame gets a grey one there, so that it
  // can be seen while empty.
  if (!IsDrawingOnPaper()) {
    Pattern grey;
    PenPat(element.lineThickness > 0 ? &element.framePattern : GetQDGlobalsGray(&grey));
    PenSize(around, around);
    FrameRect(&ground);
  }
  PenSize(1, 1);
  PaintGround(element, ground);
  // For fields the frame colours serve outline and ground, and the fill colours are those of the
  // text. If a record should have a picture and has none, the ground is all that is drawn.
  UseColours(element.fillForeColor, element.fillBackColor);
  if (!content.isRecordPicture) return DrawText(element, place, content.text);
  if (content.picture) DrawRecordPicture(place, content.picture);
}

}  // namespace

void DrawLabelElement(const LabelElement& element, const Rect& place, const LabelContent& content) {
  const StPortColors colours;
  const FontSaver font;
  PenNormal();
  // Has to follow PenNormal, which would set the mode back.
  PenMode(element.fillBackColor < 0 ? kPatOr : kPatCopy);
  UseColours(element.fillForeColor, element.fillBackColor);
  switch (element.kind) {
    case LabelKind::kText:
      // Empty text leaves no ground either.
      if (content.text.empty()) break;
      PaintGround(element, place);
      DrawText(element, place, content.text);
      break;
    case LabelKind::kRectangle:
    case LabelKind::kRoundRectangle:
    case LabelKind::kOval:
    case LabelKind::kLine:
      PaintGround(element, place);
      // The frame has a background of its own, which may be absent where the fill has one, so the
      // mode is chosen anew.
      PenMode(element.frameBackColor < 0 ? kPatOr : kPatCopy);
      DrawFrame(element, place);
      break;
    case LabelKind::kPicture:
      if (content.picture)
        DrawPicture(AsPicture(content.picture), &place);
      else
        DrawMissingPicture(element, place);
      break;
    case LabelKind::kFields: DrawFields(element, place, content); break;
  }
  PenNormal();
}

uint32_t MenuColourOfLabel(int16_t colour) {
  // A negative number is shown in the menu as the colour of its positive counterpart.
  const int32_t number = NumberToDraw(static_cast<int16_t>(std::abs(colour)));
  return static_cast<uint32_t>(LongFromRGB(LongToRGB(GetColorByIndex(number, 0).foreground)));
}

int16_t LabelColourOfMenu(uint32_t colour) {
  const RGBColor rgb = RGBFromLong(static_cast<int32_t>(colour));
  if (rgb == kBlackRGB) return kLabelBlack;
  const auto number = static_cast<int16_t>(kPaletteColours + FindPaletteEntry(rgb, 0));
  // The palette entry with the number of kLabelBlack would be drawn black by NumberToDraw, so its
  // neighbour is used for that colour.
  return number == kLabelBlack ? int16_t{kLabelBlack - 1} : number;  // the colour beside it
}

int16_t LabelLineHeight(const LabelLook& look) {
  constexpr int16_t kAround = 2;
  const FontSaver font;
  UseFont(look);
  FontInfo metrics;
  GetFontInfo(&metrics);
  // An ascent of 12, a descent of 3 and a leading of 1 make a height of 18.
  return static_cast<int16_t>(metrics.ascent + metrics.descent + metrics.leading + kAround);
}

int32_t LabelTextWidth(const LabelLook& look, std::string_view text) {
  const FontSaver font;
  UseFont(look);
  int32_t widest = 0;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\r'));
    // Takes the return away with its line; the last line has none, hence the minimum. For
    // "ab\rcde" first 3 and then 3 characters go, and the wider of the two lines counts. Empty
    // text has the width 0.
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    constexpr size_t kMeasured = INT16_MAX;
    widest = std::max<int32_t>(
        widest, TextWidth(line.data(), 0, static_cast<int>(std::min(line.size(), kMeasured))));
  }
  return widest;
}

}  // namespace zv
