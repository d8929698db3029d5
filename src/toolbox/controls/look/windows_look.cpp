/*
 * Draws buttons, marks, pop-ups, grips and list headers in the look of Windows, from plain lines,
 * rectangles and ovals. Elements, colours and metrics not given here come from VMacLookHandler,
 * the arrow icons among them. The helpers take colours as roles, so a changed colour belongs in
 * GetColor and not in the drawing code.
 */
#include "toolbox/controls/look/windows_look.h"

#include <algorithm>

#include "toolbox/controls/look/element_painter.h"

namespace zv {
namespace {

bool IsOn(int32_t state) {
  return state == kElementChecked || state == kElementPushedChecked ||
         state == kElementDisabledChecked;
}
bool IsMixed(int32_t state) {
  return state == kElementMixed || state == kElementPushedMixed || state == kElementDisabledMixed;
}

// The box is 13 square, 4 from the left and centred in height: in a row 21 high it starts 4 down.
// The caption begins at 20, which leaves 3 after the box.
void DrawMark(ElementPainter& painter, VPainter& port, bool isRadio, int32_t state,
              const VRect& place) {
  constexpr int32_t kSize = 13, kLeft = 4, kLabel = 20, kDot = 5;
  const VRect box(place.GetX() + kLeft, place.GetY() + (place.GetHeight() - kSize) / 2, kSize,
                  kSize);
  const int32_t ink = IsDisabled(state) ? int32_t{kDisabledTextRole} : int32_t{kLookBlackRole};
  // Only a mark that is neither pushed, disabled nor mixed has a white ground. Mixed gets the same
  // dot or tick as on, so the grey ground is what tells them apart.
  const bool isWhite = !IsPushed(state) && !IsDisabled(state) && !IsMixed(state);
  port.SetFillColorIndex(isWhite ? int32_t{kLookWhiteRole} : int32_t{kFaceRole});
  if (isRadio) {
    port.PaintOval(box.GetX(), box.GetY(), kSize, kSize);
    port.SetLineColorIndex(kShadowEdgeRole);
    port.FrameOval(box.GetX(), box.GetY(), kSize, kSize);
  } else {
    port.FillRect(box);
    ElementPainter(port, state, box, nullptr).Edges(kSunkenEdges);
    ElementPainter(port, state, box, nullptr).Edges({kLookBlackRole, kLightEdgeRole}, 1);
  }
  if (isRadio && (IsOn(state) || IsMixed(state))) {
    port.SetFillColorIndex(ink);
    // (13 - 5) / 2 = 4 on each side puts the dot in the exact middle.
    port.PaintOval(box.GetX() + (kSize - kDot) / 2, box.GetY() + (kSize - kDot) / 2, kDot, kDot);
  } else if (IsOn(state) || IsMixed(state)) {
    // The tick is drawn three times, each a pixel lower, for its thickness. Within the box the
    // first goes from (3, 5) down to (5, 7) and up to (9, 3); the last reaches row 9, still
    // inside.
    for (int32_t thickness = 0; thickness < 3; ++thickness) {
      const int32_t top = box.GetY() + 5 + thickness;
      painter.Line(ink, box.GetX() + 3, top, 2, 2);
      painter.Line(ink, box.GetX() + 5, top + 2, 4, -4);
    }
  }
  painter.EtchedCaption(kButtonFont, IsDisabled(state) ? kDisabledTextRole : kTextRole, kAlignStart,
                        kLabel);
}

// The captions of headers are not drawn here.
void DrawHeader(ElementPainter& painter, int32_t state, const VRect& place, int32_t flags) {
  constexpr int32_t kBehindBottomRight = 22;
  painter.Fill(kFaceRole);
  if (IsPushed(state)) {
    painter.Edges({kShadowEdgeRole, kShadowEdgeRole});
  } else {
    painter.Edges({kLightEdgeRole, kBehindBottomRight});
    painter.Edges({kNoRole, kShadowEdgeRole}, 1);
  }
  if (!(flags & (kHeaderSortsUp | kHeaderSortsDown))) return;
  constexpr int32_t kLines = 4, kFromRight = 9;
  const int32_t middle = place.GetRight() - kFromRight;
  const int32_t top = place.GetY() + (place.GetHeight() - kLines) / 2;
  for (int32_t line = 0; line < kLines; ++line) {
    // Upwards, the lines are 0, 2, 4 and 6 long from the top, so the point is above; downwards it
    // is the reverse. If both flags are set, up wins.
    const int32_t half = flags & kHeaderSortsUp ? line : kLines - 1 - line;
    painter.Line(kShadowEdgeRole, middle - half, top + line, 2 * half, 0);
  }
}

}  // namespace

int32_t VWinLookHandler::DrawElement(VPainter& painter, int32_t element, int32_t state, int32_t x,
                                     int32_t y, int32_t width, int32_t height, const VString* text,
                                     const void* extra) {
  const VRect place(x, y, width, height);
  ElementPainter own(painter, state, place, text);
  switch (element) {
    case kFlatButtonElement:
    case kBevelButtonElement: {
      // Mixed and disabled buttons count as not down, even when checked.
      const bool isDown =
          state == kElementChecked || state == kElementPushed || state == kElementPushedChecked;
      const bool isFlat = state == kElementNormal || state == kElementDisabled;
      own.Fill(kFaceRole);
      // A bevel button has edges in every state, a flat one only when it is not at rest.
      if (element == kBevelButtonElement || !isFlat)
        own.Edges(isDown ? kSunkenEdges : kRaisedEdges);
      own.ButtonCaption();
      break;
    }
    case kRadioButtonElement:
    case kCheckBoxElement:
      DrawMark(own, painter, element == kRadioButtonElement, state, place);
      break;
    case kGripElement: {
      constexpr int32_t kThickness = 3;
      // The grip is a bar 3 thick along the longer side. A square place gets a horizontal one.
      const bool isVertical = width < height;
      const VRect bar(isVertical ? x + (width - kThickness) / 2 : x,
                      isVertical ? y : y + (height - kThickness) / 2,
                      isVertical ? kThickness : width, isVertical ? height : kThickness);
      ElementPainter(painter, state, bar, nullptr).Edges({kLookWhiteRole, kShadowEdgeRole});
      break;
    }
    case kShadeElement: own.Fill(kSelectedMenuRole); break;
    case kPopUpElement:
    case kComboBoxElement: {
      constexpr int32_t kInset = 2;
      const int32_t side = height - 2 * kInset;
      own.Draw(kTextFieldElement);
      // Drawn over the field, 2 inside its edges. With width 100 and height 20 the arrow is 16
      // square and starts at 82, so it ends at 98.
      DrawElement(painter, kPopUpArrowElement, state, x + width - height + kInset, y + kInset, side,
                  side, nullptr, nullptr);
      break;
    }
    case kPopUpFaceElement:
    case kNarrowPopUpFaceElement: own.Draw(kFlatCaptionElement); break;
    case kHeaderButtonElement:
    case kHeaderButtonElement + 1:
    case kHeaderButtonElement + 2:
      DrawHeader(own, state, place, extra ? *static_cast<const int32_t*>(extra) : 0);
      break;
    default:
      return VMacLookHandler::DrawElement(painter, element, state, x, y, width, height, text,
                                          extra);
  }
  return 1;
}

// Ranges of roles, both ends included, that differ from the grey look. They do not overlap, so
// their order is free. Red is the lowest byte, which makes 0x800000 a dark blue.
int32_t VWinLookHandler::GetColor(int32_t role) {
  constexpr struct {
    int32_t first, last, color;
  } kOwn[] = {{17, 18, 0xC0C0C0}, {19, 20, 0xE0E0E0}, {21, 22, 0x7F7F7F}, {24, 24, 0},
              {28, 28, 0xFFFFFF}, {29, 29, 0xAAAAAA}, {30, 30, 0x800000}, {33, 33, 0xC0C0C0},
              {34, 34, 0x800000}, {59, 59, 0xE0E0E0}, {60, 60, 0x505050}, {61, 61, 0xFFFFFF},
              {62, 62, 0x800000}, {65, 65, 0xAAAAAA}};
  for (const auto& range : kOwn) {
    if (role >= range.first && role <= range.last) return range.color;
  }
  return VMacLookHandler::GetColor(role);
}

// Never answers false: unknown roles get the small font too.
bool VWinLookHandler::GetFont(int32_t role, VString& name, int16_t& size, bool& bold,
                              bool& italic) {
  const bool isApplicationFont = role == kApplicationFontRole;
  name.FromCString(isApplicationFont ? "New York" : "Geneva");
  size = isApplicationFont ? 10 : 9;
  bold = italic = false;
  return true;
}

int32_t VWinLookHandler::GetMetric(int32_t role) {
  switch (role) {
    case kProportionalThumbMetric: return 1;
    case kThumbLengthMetric: return 10;
    // The inherited table has no entry for this role and would give 0.
    case kListHeaderHeightMetric: return 17;
    default: return VMacLookHandler::GetMetric(role);
  }
}

}  // namespace zv
