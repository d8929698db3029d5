/*
 * Draws the fixed objects of a form, such as shapes, pictures, static text and group boxes.
 * DrawStoredObject saves the colours and state of the port, sets the object's colours and picks a
 * function by the kind of the record. Where the object has a border style, DrawByLook tries it
 * first; the shapes differ in whether its success replaces the fill, the frame or neither. Scope
 * objects hold changes of colours, font and clip, so that a function may return early.
 */
#include "forms/model/runtime/stored_drawing.h"

#include <algorithm>

#include "forms/look/edges.h"
#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_painter.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/form_object.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/graphics/quickdraw/hilite.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr RGBColor kGray{0xAAAA, 0xAAAA, 0xAAAA};

int16_t Word(int value) { return static_cast<int16_t>(value); }

// Printers draw the lines between two such comments as thin as they can.
class HairlineScope {
 public:
  explicit HairlineScope(bool isHairline) : fIsHairline(isHairline) {
    if (fIsHairline) PutLineWidth({1, 4});
  }
  ~HairlineScope() {
    if (!fIsHairline) return;
    // The width set by a comment holds until the next one, so it has to be put back for whatever
    // is drawn later.
    PutLineWidth({1, 1});
    PenSize(1, 1);
  }
  HairlineScope(const HairlineScope&) = delete;
  HairlineScope& operator=(const HairlineScope&) = delete;

 private:
  static void PutLineWidth(Point width) {
    constexpr int16_t kSetLineWidth = 182;
    // Picture data is big-endian on every processor.
    const bePoint stored{be16(width.v), be16(width.h)};
    const OwnedHandle data(NewHandleOf(&stored, sizeof stored));
    PicComment(kSetLineWidth, sizeof stored, data.get());
  }

  bool fIsHairline;
};

// Highlighted rows of lists shine through what is filled.
class FillColours {
 public:
  // fBefore is built before this body runs, so it holds the old colours and can restore them after
  // the fill.
  explicit FillColours(const VFormObject& object) {
    PortColors colours = SavePortColors();
    if (object.ComputeDrawColours(colours.foreground, colours.background)) SetPortColors(colours);
  }

 private:
  StPortColors fBefore;
};

void UsePenOf(const ShapeSettings& shape) {
  PenSize(shape.penWidth, shape.penHeight);
  PenPat(&shape.penPattern);
}

// False: the look has no such frame, and the caller draws it.
bool DrawByLook(VFormObject& object, Rect* area = nullptr) {
  // `area` goes both ways: the look starts from it and may change it, and the caller then fills
  // and frames what comes back. Without a border style it stays as it was.
  if (object.GetBorderStyle() == 0) return false;
  VIObj context(object);
  if (area) context.SetBounds(*area);
  context.Draw();
  if (area) *area = context.bounds;
  return !context.notDrawn;
}

// 3D frames, by the number in place of the pen's width.
void DrawRelief(const Rect& area, int16_t relief) {
  constexpr int16_t kEtched = -1, kDeep = -2, kSunken = -3;
  constexpr int32_t kInnerShade = 501;
  const bool is3D = LookColorsActive();
  const RGBColor shade = is3D ? kWhiteRGB : kGray;
  PenNormal();
  if (relief == kEtched && is3D) {
    // Two frames a pixel apart: an area of 0 to 10 gets a dark one at 0 to 9 and a light one at 1
    // to 10. The dark one comes last, to lie on top where they cross.
    Rect dark = area, light = area;
    dark.right = Word(dark.right - 1), dark.bottom = Word(dark.bottom - 1);
    light.left = Word(light.left + 1), light.top = Word(light.top + 1);
    DrawEdges(light, kWhiteRGB, kWhiteRGB);
    DrawEdges(dark, kBlackRGB, kBlackRGB);
  } else if (relief == kEtched) {
    const Rect inner = InsetBy(area, 1);
    DrawEdges(inner, kGray, kGray);
    FrameRect(&area);
  } else if (relief == kDeep) {
    const StPortColors white(kWhiteRGB, kWhiteRGB);
    PaintRect(&area);
    DrawEdges(area, kBlackRGB, kWhiteRGB);
    // The right side is exclusive: with 100, the last column is 99, and this line runs in 98, just
    // inside the edge.
    const int right = area.right - 2, bottom = area.bottom - 2;
    SetStandardColor(kInnerShade, kBlackColour);
    StrokeLines({{area.left + 1, bottom}, {right, bottom}, {right, area.top + 1}});
  } else if (relief == kSunken) {
    DrawEdges(area, kBlackRGB, shade);
  } else {
    // Other negative numbers get the colours of the sunken frame, swapped.
    DrawEdges(area, shade, kBlackRGB);
  }
}

void DrawRectangleRecord(VFormObject& object, const ShapeRecord& shape, Rect area) {
  if (shape.penWidth < 0) return DrawRelief(area, shape.penWidth);
  // The answer is ignored: fill and frame follow in any case, within the bounds that the look
  // gives back.
  DrawByLook(object, &area);
  if (shape.isFilled) {
    const FillColours colours(object);
    FillRect(&area, &shape.fillPattern);
  }
  if (!shape.hasFrame) return;
  const HairlineScope hairline(shape.isHairline);
  UsePenOf(shape);
  FrameRect(&area);
}

void DrawRoundRectRecord(VFormObject& object, const ShapeRecord& shape, Rect area) {
  constexpr int kFillCorner = 15, kFrameCorner = 10;
  // Unlike with plain rectangles, a look that draws replaces the fill as well as the frame.
  if (DrawByLook(object, &area)) return;
  if (shape.isFilled) {
    const FillColours colours(object);
    // The larger corner cuts more off the fill than off the frame, so the fill doesn't stick out
    // at the corners.
    FillRoundRect(&area, kFillCorner, kFillCorner, &shape.fillPattern);
  }
  if (!shape.hasFrame) return;
  const HairlineScope hairline(shape.isHairline);
  UsePenOf(shape);
  FrameRoundRect(&area, kFrameCorner, kFrameCorner);
}

void DrawOvalRecord(VFormObject& object, const ShapeRecord& shape, const Rect& area) {
  if (shape.isFilled) {
    const FillColours colours(object);
    FillOval(&area, &shape.fillPattern);
  }
  // The fill is there already, so the look replaces the frame alone.
  if (DrawByLook(object) || !shape.hasFrame) return;
  const HairlineScope hairline(shape.isHairline);
  UsePenOf(shape);
  FrameOval(&area);
}

void DrawEtchedLine(const Rect& area) {
  PenNormal();
  // A line with any height is drawn upright along its left side. The far ends are drawn in by one,
  // since QuickDraw also paints the pixel at the end point.
  if (area.top == area.bottom) {
    StrokeLines(kBlackRGB, {{area.left, area.top}, {area.right - 1, area.top}});
    StrokeLines(kWhiteRGB, {{area.left, area.top + 1}, {area.right - 1, area.top + 1}});
  } else {
    StrokeLines(kBlackRGB, {{area.left, area.top}, {area.left, area.bottom - 1}});
    StrokeLines(kWhiteRGB, {{area.left + 1, area.top}, {area.left + 1, area.bottom - 1}});
  }
}

void DrawLineRecord(VFormObject& object, const ShapeRecord& line, Rect area) {
  if (line.penWidth < 0) return DrawEtchedLine(area);
  if (DrawByLook(object, &area) || !line.hasFrame) return;
  const HairlineScope hairline(line.isHairline);
  UsePenOf(line);
  DrawLineInRect(area, line.penWidth, line.penHeight,
                 line.IsRising() ? int16_t{kLineRises} : int16_t{0});
}

void DrawDividingLine(VFormObject& object, const MatrixRecord& matrix, LinePoint from,
                      LinePoint to) {
  if (object.GetBorderStyle() == 0) {
    const bool isVertical = from.h == to.h;
    // The pen hangs to the right of and below its point, so the end is drawn back by its size: a
    // line to 100 with a pen 2 wide stops at 98 and paints up to 99.
    return StrokeLines({from, isVertical ? LinePoint{to.h, to.v - matrix.penHeight}
                                         : LinePoint{to.h - matrix.penWidth, to.v}});
  }
  VIObj line(object);
  line.style = kStyleLine;
  SetRect(&line.bounds, from.h, from.v, to.h, to.v);
  line.Draw();
}

void DrawMatrixRecord(VFormObject& object, const MatrixRecord& matrix, const Rect& area) {
  const HairlineScope hairline(matrix.isHairline);
  if (matrix.isFilled) {
    const FillColours colours(object);
    FillRect(&area, &matrix.fillPattern);
  }
  UsePenOf(matrix);
  if (!DrawByLook(object)) FrameRect(&area);
  int x = area.left, y = area.top;
  for (int left = matrix.columns; left > 1; --left) {
    // Dividing what is left by the columns left spreads the rounding: a width of 101 in 3 columns
    // gives lines at 33 and 67. With one column or none the loop doesn't run.
    x += (area.right - x) / left;
    DrawDividingLine(object, matrix, {x, area.top}, {x, area.bottom});
  }
  for (int left = matrix.rows; left > 1; --left) {
    y += (area.bottom - y) / left;
    DrawDividingLine(object, matrix, {area.left, y}, {area.right, y});
  }
}

Rect CentredIn(const Rect& area, const Rect& picture) {
  const int width = picture.right - picture.left, height = picture.bottom - picture.top;
  // A picture larger than the area sticks out on both sides: 140 in an area of 0 to 100 starts at
  // -20. The clip set in DrawPictureRecord cuts it off.
  const int left = (area.left + area.right - width) / 2,
            top = (area.top + area.bottom - height) / 2;
  return {Word(top), Word(left), Word(top + height), Word(left + width)};
}

void DrawMissingPicture(const Rect& area) {
  constexpr int kArm = 4;
  const StPortColors gray(kGray, kWhiteRGB);
  PenNormal();
  StrokeLines({{area.left - kArm, area.top}, {area.left + kArm, area.top}});
  StrokeLines({{area.left, area.top - kArm}, {area.left, area.top + kArm}});
  FrameRect(&area);
}

void DrawPictureRecord(const PictureRecord& record, const Rect& area) {
  ClipSaver clip;
  clip.ClipTo(area);
  if (!record.isTransparent && !gDisplaySettings[kKeepsPictureBackground]) {
    // EraseRect paints with the background colour, so white has to be set for it first.
    const StPortColors white(kBlackRGB, kWhiteRGB);
    EraseRect(&area);
  }
  if (!record.GetPicture()) return DrawMissingPicture(area);

  const auto picture = reinterpret_cast<PicHandle>(record.GetPicture());
  Rect frame;
  QDGetPictureBounds(picture, &frame);
  // A picture without extent can't be scaled or laid out, so nothing more is drawn.
  if (EmptyRect(&frame)) return;
  if (record.placement == PictureRecord::kTiled)
    return DrawPictureTransparent(picture, area, record.isTransparent);
  const bool isCentred = record.placement == PictureRecord::kCentred;
  DrawPictureWithBitsProc(picture, isCentred ? CentredIn(area, frame) : area, record.isTransparent);
}

void PaintBehindText(VFormObject& object, const TextRecord& record, const Rect& area) {
  if (!record.isPainted) return;
  const FillColours colours(object);
  if (record.hasLookBackground) {
    // Takes the background colour without the record's own pattern.
    EraseRect(&area);
  } else {
    FillRect(&area, &record.backPattern);
  }
}

void DrawStaticTextRecord(VFormObject& object, const TextRecord& record, Rect area) {
  // Comes before the painting, so that background and text share the enlarged rectangle.
  FitRectToOneLine(area, record.text);
  const FontSaver font;
  PaintBehindText(object, record, area);
  UseFontOf(record.text);
  VIObj context(object);
  VI_Handler::DrawTextInRect(context, record.characters, area, record.text.justification, true);
  // The frame goes round the object's own bounds, not the enlarged ones, and without a look there
  // is none.
  DrawByLook(object);
}

void DrawGroupRecord(VFormObject& object) { DrawByLook(object); }

// Goes round DrawByLook, so a box with border style 0 is handed to the look too.
void DrawGroupBoxRecord(VFormObject& object) { VIObj(object).Draw(); }

}  // namespace

void FitRectToOneLine(Rect& area, const TextLook& text) {
  if (!IsDrawingOnPaper()) return;
  area.top = std::min(area.top, Word(area.bottom - LineHeight(text)));
}

void DrawStoredObject(VFormObject& object) {
  FormObjectRecord& record = object.GetRecord();
  const Rect area = object.GetWindowRect();
  // Both scopes have to stand before SetDrawingColours, or they would save the object's colours
  // instead of the caller's.
  const StPortColors colours;
  const StNormalizeDrawingState state;
  object.SetDrawingColours(false);
  switch (record.kind) {
    case kRectangleObject: return DrawRectangleRecord(object, *AsShapeRecord(&record), area);
    case kRoundRectObject: return DrawRoundRectRecord(object, *AsShapeRecord(&record), area);
    case kOvalObject: return DrawOvalRecord(object, *AsShapeRecord(&record), area);
    case kLineObject: return DrawLineRecord(object, *AsShapeRecord(&record), area);
    case kMatrixObject:
      return DrawMatrixRecord(object, static_cast<const MatrixRecord&>(record), area);
    case kPictureObject:
    case kLibraryPictureObject:
      return DrawPictureRecord(static_cast<const PictureRecord&>(record), area);
    case kTextObject: return DrawStaticTextRecord(object, *AsTextRecord(&record), area);
    case kGroupObject: return DrawGroupRecord(object);
    case kGroupBoxObject: return DrawGroupBoxRecord(object);
    default: return;
  }
}

}  // namespace zv
