// Bevel buttons: what all looks share of them.
#include "forms/look/aligned_text.h"
#include "forms/look/bevel_info.h"
#include "forms/look/edges.h"
#include "forms/look/look_drawing.h"
#include "forms/look/look_painter.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int kArrowWidth = 11, kMargin = 2;
constexpr int32_t kInkColour = -7, kDisabledColour = -15;

bool IsActive(VIObj& object) { return object.forceActive || object.Port().IsActive(); }

bool StaysOn(const VIObj& object) { return object.kind != kKindBevelButton && object.value != 0; }

// Of the four that a picture has: normal, pressed, active, disabled.
int32_t FrameOf(VIObj& object, bool byWindow) {
  if (!object.enabled || (byWindow && !IsActive(object))) return 3;
  switch (object.state) {
    case kStatePressed: return 1;
    case kStateActive: return 2;
    case kStateNormal:
    case kStatePressedOutside: return StaysOn(object) ? 1 : 0;
    default: return 0;
  }
}

Rect PartOf(const NamedPicture& picture, int32_t frame) {
  const int32_t height = picture.height / 4;
  return {static_cast<int16_t>(frame * height), 0, static_cast<int16_t>((frame + 1) * height),
          static_cast<int16_t>(picture.width)};
}

void DrawBackgroundPicture(VIObj& object, const VI_BevelInfoBlock& info) {
  if (info.kind != kBackgroundBevel && info.kind != kStretchedBackground &&
      info.kind != kTiledBackground)
    return;
  const NamedPicture picture = FindNamedPicture(info.background);
  if (!picture) return;
  const Rect whole{0, 0, static_cast<int16_t>(picture.height), static_cast<int16_t>(picture.width)};
  if (info.kind == kBackgroundBevel)
    return DrawPicturePart(picture, PartOf(picture, FrameOf(object, false)), object.bounds, false);
  if (info.kind == kStretchedBackground)
    return DrawPicturePart(picture, whole, object.bounds, false);
  ClipSaver clip;
  clip.ClipTo(object.bounds);
  for (int top = object.bounds.top; top < object.bounds.bottom; top += picture.height) {
    for (int left = object.bounds.left; left < object.bounds.right; left += picture.width) {
      Rect tile = whole;
      OffsetRect(&tile, left, top);
      DrawPicturePart(picture, whole, tile, false);
    }
  }
}

void DrawBevelTitle(VIObj& object, const VI_BevelInfoBlock& info, Rect place) {
  constexpr int kRoomForLines = 50;
  ClipSaver clip;
  clip.ClipTo(place);
  if (info.underlinesPressed && object.state >= kStatePressed && object.state <= kStateActive)
    TextFace(static_cast<uint8_t>(object.face | kFaceUnderline));
  if (info.hasSeveralLines) InsetRect(&place, -kRoomForLines, 0);
  VText text;
  text.SetChars(info.text, kMacCharSet, object.IntlMgr());
  DrawAlignedText(text, place, AlignmentToJustification(kJustCentre), !info.hasSeveralLines);
}

}  // namespace

void VI_Handler::DrawBevelButton(VIObj& object) {
  if (object.kind == kKindBevelRadioButton && object.value == 1 && object.state == kStateActive)
    object.state = kStateNormal;
  VI_BevelInfoBlock info(object.title);
  if (!info.isComplete || info.kind == kPlainBevel) {
    if (!object.enabled) EraseWithFormBackground(object.bounds);
    return DrawBevelPlain(object);
  }
  const NamedPicture picture = info.showsPicture ? FindNamedPicture(info.picture) : NamedPicture();
  LayoutBevel(object, info);
  info.Place(object, picture);
  {
    const StPortColors colours;
    DrawBevelFace(object, info);
  }
  DrawBackgroundPicture(object, info);

  const bool isMoved = info.kind == kBackgroundBevel && object.state == kStatePressed;
  const int offset = isMoved ? info.pressOffset : 0;
  if (picture) {
    Rect place = info.pictureRect;
    OffsetRect(&place, offset, offset);
    ClipSaver clip;
    clip.ClipTo(info.content);
    DrawPicturePart(picture, PartOf(picture, FrameOf(object, true)), place, true);
  }
  if (info.showsTitle && !info.text.empty()) {
    const StPortColors colours;
    if (!SetBevelTextColour(object, info) && !object.enabled) {
      RGBColor grey{};
      GetColour(kDisabledColour, grey);
      RGBForeColor(&grey);
    }
    Rect place = info.titleRect;
    OffsetRect(&place, offset, offset);
    DrawBevelTitle(object, info, place);
  }
  if (info.menu == kNoBevelMenu) return;
  const StPortColors colours;
  DrawBevelArrow(object, info);
  if (info.kind != kMenuBevel || info.menu != kMenuOnArrow || object.value != 2) return;
  RGBColor ink{};
  GetColour(kInkColour, ink);
  RGBForeColor(&ink);
  PenSize(2, 2);
  FrameRect(&info.content);
  PenNormal();
}

void VI_Handler::LayoutBevel(VIObj& object, VI_BevelInfoBlock& info) {
  info.bounds = info.content = object.bounds;
  const bool hasMenu = info.menu != kNoBevelMenu;
  if (hasMenu && info.kind != kToolBevel && info.kind != kMenuBevel) return;
  if (hasMenu) {
    info.arrow = info.bounds;
    info.arrow.left = info.bounds.right = static_cast<int16_t>(info.bounds.right - kArrowWidth);
    info.content = info.bounds;
  }
  if (hasMenu || info.kind != kFlatBevel) info.content = InsetBy(info.content, kMargin);
}

// Flat until the mouse is over it.
void VI_Handler::DrawBevelFace(VIObj& object, const VI_BevelInfoBlock& info) {
  constexpr int32_t kLit = -50, kPressed = -51, kOn = -52;
  if (info.kind != kToolBevel) return;
  const LookState state = object.forceActive ? kStateActive : object.state;
  const bool isOn = object.value != 0;
  const bool isFlat = state == kStateNormal && !isOn;
  int32_t face = state == kStatePressed ? kPressed : kLit;
  if ((state == kStateNormal || state == kStateArrowPressed) && isOn) face = kOn;
  const auto colourOf = [this](int32_t number) {
    RGBColor colour{};
    GetColour(number, colour);
    return colour;
  };
  const RGBColor ink = colourOf(kInkColour);
  if (!isFlat) {
    const StPortColors colours(ink, colourOf(face));
    EraseRect(&object.bounds);
    const bool pressesArrow =
        state == kStateArrowPressed || (state == kStatePressed && info.menu == kMenuOnArrow);
    if (pressesArrow) {
      const StPortColors ofArrow(ink, colourOf(kPressed));
      EraseRect(&info.arrow);
    }
    FrameRect(&object.bounds);
  }
  if (info.menu == kNoBevelMenu) return;
  if (info.menu == kMenuOnArrow && !isFlat)
    StrokeLines(ink, {{info.arrow.left, info.arrow.top}, {info.arrow.left, info.arrow.bottom - 1}});
  DrawDownArrow(info.arrow,
                object.enabled && IsActive(object) ? kBlackRGB : colourOf(kDisabledColour));
}

void DrawDownArrow(const Rect& area, const RGBColor& colour) {
  constexpr int kRows = 3;
  const int middle = (area.left + area.right) / 2, top = (area.top + area.bottom - kRows) / 2;
  for (int row = 0; row < kRows; ++row) {
    const int half = kRows - 1 - row;
    StrokeLines(colour, {{middle - half, top + row}, {middle + half, top + row}});
  }
}

}  // namespace zv
