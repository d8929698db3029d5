/*
 * Draws grips as rows of bumps and supplies this look's own colours, leaving the other elements
 * and roles to VMacLookHandler. GetColor first answers the roles that depend on the system's
 * highlight colour, then reads a table, and falls back on the base class for roles outside it.
 */
#include "toolbox/controls/look/copland_look.h"

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "toolbox/controls/look/element_painter.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int32_t kNone = -1, kWhite = 0xFFFFFF, kBlack = 0;

// Rows of small bumps, as wide as the narrower side allows.
void DrawGrip(VPainter& painter, const VRect& place) {
  constexpr int32_t kThickness = 6, kStep = 3;
  const bool isLevel = place.GetWidth() > place.GetHeight();
  const int32_t width = isLevel ? place.GetWidth() : std::min(place.GetWidth(), kThickness),
                height = isLevel ? std::min(place.GetHeight(), kThickness) : place.GetHeight();
  painter.SetFillPattern(kPatternSolid);
  // All light dots come first, then the dark ones one pixel further right and down, which makes
  // each pair look raised.
  for (const bool isLight : {true, false}) {
    painter.SetFillColorIndex(isLight ? kLightEdgeRole : kShadowEdgeRole);
    const int32_t shift = isLight ? 0 : 1;
    // The + 1 leaves room for the dark dot: a height of 6 gives light dots at 0 and 3 and dark
    // ones at 1 and 4.
    for (int32_t v = 0; v + 1 < height; v += kStep)
      for (int32_t h = 0; h + 1 < width; h += kStep)
        painter.PaintRectCoords(place.GetX() + h + shift, place.GetY() + v + shift, 1, 1);
  }
}

}  // namespace

int32_t VCopLookHandler::DrawElement(VPainter& painter, int32_t element, int32_t state, int32_t x,
                                     int32_t y, int32_t width, int32_t height, const VString* text,
                                     const void* extra) {
  if (element != kGripElement)
    return VMacLookHandler::DrawElement(painter, element, state, x, y, width, height, text, extra);
  DrawGrip(painter, VRect(x, y, width, height));
  return 1;
}

int32_t VCopLookHandler::GetColor(int32_t role) {
  constexpr int32_t kFirst = kFaceRole;
  // Up to here all looks agree.
  constexpr int32_t kColours[] = {
      0xDDDDDD, 0xDDDDDD, 0xEEEEEE, 0xFFFFFF, 0x888888, 0x666666, 0x999999,  // 17 to 23
      0xFFFFFF, 0x000000, 0x000000, 0xFFFFFF, kNone,    0x888888, kNone,     // 24 to 30
      0x000000, 0xFFFFFF, 0xDDDDDD, 0x993333, 0xFFFFFF, 0xAAFFFF, 0xEEEEEE,  // 31 to 37
      0xDDDDDD, 0xCCCCCC, 0xBBBBBB, 0xAAAAAA, 0x999999, 0x888888, 0x777777,  // 38 to 44
      0x666666, kNone,    0x444444, 0x222222, 0xEEEEEE, 0xFFCCCC, 0xFF9999,  // 45 to 51
      0xCC6666, 0x993333, 0x880000, 0x550000, 0x000000, 0xCC6666, 0x880000,  // 52 to 58
      kNone,    0xBBBBBB, kNone,    0xBBBBBB, kNone,    kNone,    0x888888,  // 59 to 65
  };
  // Read on each call, so a changed highlight colour counts from the next drawing on.
  RGBColor highlight;
  LMGetHiliteRGB(&highlight);
  const int32_t colour = LongFromRGB(highlight);
  switch (role) {
    // A white highlight wouldn't stand out, so the face turns black, and the text role below then
    // gives white to match.
    case kPushedFaceRole: return colour == kWhite ? kBlack : colour;
    case kPushedTextRole:
    case kSelectedRowTextRole: return colour == kWhite || colour == kBlack ? kWhite : kBlack;
    default: break;
  }
  // The table begins at kFaceRole, so role 20 is entry 3, 0xFFFFFF. A kNone entry is returned as
  // it is and doesn't reach the base class.
  const int32_t place = role - kFirst;
  return place < 0 || place >= static_cast<int32_t>(std::size(kColours))
             ? VMacLookHandler::GetColor(role)
             : kColours[place];
}

}  // namespace zv
