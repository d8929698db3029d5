/*
 * Draws interface elements in the grey look and answers which colours, fonts and sizes belong to
 * it. DrawElement leaves the body of an element to ElementPainter and lays an icon over it for
 * arrows; the icons are loaded on first use and kept in the handler. GetColor and GetMetric are
 * tables indexed by role, so their order is tied to the enums. InstallLooks enters a handler for
 * each look number, and each of these has its own icons.
 */
#include "toolbox/controls/look/mac_look.h"

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/element_painter.h"
#include "toolbox/controls/look/theme_look.h"
#include "toolbox/controls/look/windows_look.h"
#include "toolbox/core/start_steps.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/icons.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/host/screens.h"

namespace zv {
namespace {

int32_t HighlightColor() {
  RGBColor colour;
  LMGetHiliteRGB(&colour);
  return LongFromRGB(colour);
}

}  // namespace

// Answers 1 for every element, known or not, and ignores the extra data.
int32_t VMacLookHandler::DrawElement(VPainter& painter, int32_t element, int32_t state, int32_t x,
                                     int32_t y, int32_t width, int32_t height, const VString* text,
                                     const void*) {
  ElementPainter(painter, state, VRect(x, y, width, height), text).Draw(element);
  // Relies on the five arrow elements being numbered without a gap. The icon comes second, or the
  // button would cover it.
  if (element >= kLeftArrowElement && element <= kPopUpArrowElement) {
    DrawArrow(painter, element, state, VRect(x, y, width, height));
  }
  return 1;
}

void VMacLookHandler::DrawArrow(VPainter& painter, int32_t element, int32_t state,
                                const VRect& button) {
  const CIconHandle arrow = GetArrow(element);
  if (!arrow) return;
  painter.PrepareText();  // makes the port current
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  Rect frame;
  const Rect bounds = (*arrow)->pixMap.bounds;
  const int32_t width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
  // Icons are drawn in coordinates of the port, so its origin is added. An icon 12 wide in a
  // button 20 wide starts 4 from its left; one larger than the button sticks out on both sides.
  VRect(h + button.GetX() + (button.GetWidth() - width) / 2,
        v + button.GetY() + (button.GetHeight() - height) / 2, width, height)
      .ToQDRect(frame);
  if (IsDisabled(state)) {
    DrawColorIconIn(frame, arrow, IconLook::kDisabled);
  } else if (IsPushed(state)) {
    DrawColorIconShaded(frame, arrow, false);
  } else {
    DrawColorIcon(frame, arrow);
  }
}

CIconHandle VMacLookHandler::GetArrow(int32_t element) {
  constexpr const char* kNames[] = {"ArrowLeftMac", "ArrowRightMac", "ArrowTopMac",
                                    "ArrowBottomMac"};
  // The pop-up arrow, 30 - 26 = 4, has no icon of its own and is cut to 3, the down arrow.
  const size_t place = std::min<size_t>(element - kLeftArrowElement, std::size(kNames) - 1);
  if (!fArrows[place]) {
    VStr<31> name;
    name.FromCString(kNames[place]);
    fArrows[place] = std::make_unique<VIcon>(VEngine::GetHostResFile(), name);
  }
  return fArrows[place]->GetIcon();
}

// Colours have red in the lowest byte: kRedRole is 0x0000FF. Roles without a colour give -1.
int32_t VMacLookHandler::GetColor(int32_t role) {
  constexpr int32_t kGrey = 0x010101;
  // From white on.
  constexpr int32_t kColors[] = {
      0xFFFFFF,   230 * kGrey, 204 * kGrey, 179 * kGrey, 153 * kGrey, 128 * kGrey, 104 * kGrey,
      77 * kGrey, 52 * kGrey,  26 * kGrey,  0,           0x0000FF,    0x00FF00,    0xFF0000,
      0x00FFFF,   0xFF0FFF,    0xFFFF00,    0xDDDDDD,    0xDDDDDD,    0xEEEEEE,    0xEEEEEE,
      0x666666,   0x666666,    0x999999,    0xFFFFFF,    0,           0,           0xFFFFFF,
      0,          0x888888,    -1,          0,           0xFFFFFF,    0xDDDDDD,    0x666666,
      0xFFFFFF,   0xAAFFFF};
  // These roles come before the table: those from 60 on lie past its end, and kPushedFaceRole has
  // only -1 there. The highlight colour is read anew at each call, so a changed setting shows at
  // the next drawing.
  switch (role) {
    case kPushedFaceRole:
    case kSelectionRole: return HighlightColor();
    case kSelectionBehindRole: return 0xB4B4B4;
    case kSelectedRowTextRole: return 0;
    case kGreyTextRole: return 0x888888;
    default:
      return role < 0 || role >= static_cast<int32_t>(std::size(kColors)) ? -1 : kColors[role];
  }
}

// For an unknown role it answers false and leaves the results untouched.
bool VMacLookHandler::GetFont(int32_t role, VString& name, int16_t& size, bool& bold,
                              bool& italic) {
  if (role < kMenuFont || role > kSystemFontRole) return false;
  const bool isSystemFont = role == kMenuFont || role == kButtonFont;
  Str255 family;
  zv::GetFontName(isSystemFont ? kSystemFont : kApplicationFont, family);
  name.FromPString(family);
  size = isSystemFont ? VSystem::GetSystemFontSize() : role == kApplicationFontRole ? 10 : 9;
  bold = italic = false;
  return true;
}

// The table ends at role 11, so kListHeaderHeightMetric gets 0 here.
int32_t VMacLookHandler::GetMetric(int32_t role) {
  constexpr int32_t kMetrics[] = {0, 16, 16, 16, 0, 16, 0, 16, 16, 16, 18, 12};
  return role < 0 || role >= static_cast<int32_t>(std::size(kMetrics)) ? 0 : kMetrics[role];
}

void InstallLooks() {
  constexpr int32_t kLooks = 7;
  AtToolboxStart(
      kStartLooks,
      [] {
        // Looks that share a class still get separate handlers.
        for (const int32_t look : {1, 7}) SetLookHandler(look, std::make_unique<VMacLookHandler>());
        for (const int32_t look : {2, 3}) SetLookHandler(look, std::make_unique<VWinLookHandler>());
        for (const int32_t look : {4, 5, 6})
          SetLookHandler(look, std::make_unique<VMacThemeLookHandler>());
        return true;
      },
      [] {
        for (int32_t look = 1; look <= kLooks; ++look) SetLookHandler(look, nullptr);
      });
}

}  // namespace zv
