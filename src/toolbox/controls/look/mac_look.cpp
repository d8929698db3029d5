#include "toolbox/controls/look/mac_look.h"

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/colours.h"
#include "toolbox/core/icons.h"
#include "toolbox/core/start_steps.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/host/screens.h"

namespace zv {
namespace {

struct Roles {
  int32_t topLeft, bottomRight;
};
constexpr Roles kRaised{kLightEdgeRole, kShadowEdgeRole}, kSunken{kShadowEdgeRole, kLightEdgeRole};
constexpr int32_t kNoRole = -1;

// One element being drawn.
class Element {
 public:
  Element(VPainter& painter, int32_t state, const VRect& place, const VString* text)
      : fPainter(painter), fState(state), fPlace(place), fText(text) {
    painter.SetFillPattern(kPatternSolid);
    painter.SetLinePattern(kPatternSolid);
    painter.SetLineWidth(1);
    painter.SetTransferMode(kPaintCopy);
  }

  void Draw(int32_t element);

 private:
  int32_t X() const { return fPlace.GetX(); }
  int32_t Y() const { return fPlace.GetY(); }
  int32_t Width() const { return fPlace.GetWidth(); }
  int32_t Height() const { return fPlace.GetHeight(); }
  bool IsVertical() const { return Width() < Height(); }
  // The role that suits the state.
  int32_t Choose(int32_t normal, int32_t pushed, int32_t disabled) const {
    return IsDisabled(fState) ? disabled : IsPushed(fState) ? pushed : normal;
  }

  void Fill(int32_t role, int32_t inset = 0);
  void FillGrey(int32_t role, int32_t inset = 0);
  void Edges(Roles roles, int32_t inset = 0);
  void Line(int32_t role, int32_t x, int32_t y, int32_t dx, int32_t dy);
  void Caption(int32_t font, int32_t role, int32_t horizontal, int32_t indent = 0,
               int32_t down = 0);
  void EtchedCaption(int32_t font, int32_t role, int32_t horizontal, int32_t indent = 0);

  void EtchedLine();
  void TextField();
  void MenuItem(bool small);
  void Button(bool showsEdges);
  void ButtonCaption();
  void Mark();
  void Grip();
  void Separator();
  void RaisedBox();
  void PopUp();

  VPainter& fPainter;
  int32_t fState;
  VRect fPlace;
  const VString* fText;
};

void Element::Fill(int32_t role, int32_t inset) {
  fPainter.SetFillColorIndex(role);
  fPainter.PaintRectCoords(X() + inset, Y() + inset, Width() - 2 * inset, Height() - 2 * inset);
}

void Element::FillGrey(int32_t role, int32_t inset) {
  fPainter.SetFillPattern(kPatternGrey);
  Fill(role, inset);
  fPainter.SetFillPattern(kPatternSolid);
}

void Element::Edges(Roles roles, int32_t inset) {
  const int32_t left = X() + inset, top = Y() + inset;
  const int32_t right = X() + Width() - 1 - inset, bottom = Y() + Height() - 1 - inset;
  if (roles.topLeft != kNoRole) {
    fPainter.SetLineColorIndex(roles.topLeft);
    fPainter.DrawTwoSegmentsTo(left, bottom, left, top, right, top);
  }
  if (roles.bottomRight != kNoRole) {
    fPainter.SetLineColorIndex(roles.bottomRight);
    fPainter.DrawTwoSegmentsTo(right, top, right, bottom, left, bottom);
  }
}

void Element::Line(int32_t role, int32_t x, int32_t y, int32_t dx, int32_t dy) {
  fPainter.SetLineColorIndex(role);
  fPainter.DrawLineBy(x, y, dx, dy);
}

void Element::Caption(int32_t font, int32_t role, int32_t horizontal, int32_t indent,
                      int32_t down) {
  if (!fText) return;
  fPainter.SetFontByIndex(font);
  fPainter.SetTextColorIndex(role);
  fPainter.DrawTextBox(*fText, horizontal, kAlignCenter, X() + indent + down, Y() + down,
                       Width() - indent, Height(), true);
}

void Element::EtchedCaption(int32_t font, int32_t role, int32_t horizontal, int32_t indent) {
  if (IsDisabled(fState)) Caption(font, kLightEdgeRole, horizontal, indent, 1);
  Caption(font, role, horizontal, indent);
}

void Element::EtchedLine() {
  const bool isVertical = Width() == 0;
  const int32_t dx = isVertical ? 0 : Width(), dy = isVertical ? Height() : 0;
  Line(kShadowEdgeRole, X(), Y(), dx, dy);
  Line(kLightEdgeRole, X() + isVertical, Y() + !isVertical, dx, dy);
}

void Element::TextField() {
  Fill(kFieldRole);
  Edges(kSunken);
  Edges({kLookBlackRole, 19}, 1);
  const int32_t face = IsPushed(fState) ? int32_t{kPushedFaceRole} : int32_t{kLookWhiteRole};
  Fill(face, 4);
  Caption(kButtonFont, Choose(kTextRole, kPushedTextRole, kDisabledTextRole), kAlignStart, 4);
}

void Element::MenuItem(bool small) {
  Fill(IsPushed(fState) ? kSelectedMenuRole : kMenuRole);
  EtchedCaption(small ? kSmallMenuFont : kMenuFont,
                Choose(kMenuTextRole, kPushedTextRole, kDisabledTextRole), kAlignCenter);
}

void Element::Button(bool showsEdges) {
  const bool isGrey =
      fState == kStateChecked || fState == kStateMixed || fState == kStatePushedMixed;
  fPainter.SetBackColorIndex(kLookWhiteRole);
  if (isGrey) {
    FillGrey(kFaceRole, fState == kStateMixed ? 1 : 0);
  } else {
    Fill(kFaceRole);
  }
  if (!showsEdges) return;
  const bool isDown =
      fState == kStateChecked || fState == kStatePushed || fState == kStatePushedChecked;
  if (isDown) {
    Edges({kLookBlackRole, kLightEdgeRole});
    Edges({kShadowEdgeRole, kNoRole}, 1);
  } else {
    Edges({kLightEdgeRole, kLookBlackRole});
    Edges({kNoRole, kShadowEdgeRole}, 1);
  }
}

void Element::ButtonCaption() {
  const bool isDown = fState == kStatePushed || fState == kStateChecked;
  if (isDown) return Caption(kButtonFont, kTextRole, kAlignCenter, 0, 1);
  const bool isGrey = fState == kStateMixed || IsDisabled(fState);
  EtchedCaption(kButtonFont, isGrey ? kDisabledTextRole : kTextRole, kAlignCenter);
}

void Element::Mark() {
  constexpr int32_t kSize = 12, kLeft = 4, kLabel = 20;
  const int32_t x = X() + kLeft, y = Y() + (Height() - kSize) / 2;
  const bool isMixed =
      fState == kStateMixed || fState == kStatePushedMixed || fState == kStateDisabledMixed;
  const bool isOn =
      fState == kStateChecked || fState == kStatePushedChecked || fState == kStateDisabledChecked;
  constexpr int32_t kMixedGrey = 3;
  const int32_t ink = IsDisabled(fState) ? int32_t{kDisabledTextRole} : int32_t{kLookBlackRole};
  fPainter.SetFillColorIndex(isMixed ? kMixedGrey : int32_t{kLookWhiteRole});
  fPainter.SetLineColorIndex(ink);
  fPainter.DrawRect(x, y, kSize, kSize);
  if (isOn) {
    Line(ink, x, y, kSize - 1, kSize - 1);
    Line(ink, x, y + kSize - 1, kSize - 1, 1 - kSize);
  }
  Caption(kButtonFont, IsDisabled(fState) ? kDisabledTextRole : kTextRole, kAlignStart, kLabel);
}

void Element::Grip() {
  constexpr int32_t kGap = 5;
  fPainter.SaveClip();
  fPainter.ClipToRect(fPlace, true);
  for (int32_t at = 0; at < Width() + Height(); at += kGap) {
    Line(kShadowEdgeRole, X() + at, Y(), -Height(), Height());
    Line(kLightEdgeRole, X() + at + 1, Y(), -Height(), Height());
  }
  fPainter.RestoreClip();
}

void Element::Separator() {
  const int32_t x = IsVertical() ? X() + Width() / 2 : X();
  const int32_t y = IsVertical() ? Y() : Y() + Height() / 2;
  const int32_t dx = IsVertical() ? 0 : Width(), dy = IsVertical() ? Height() : 0;
  Line(kShadowEdgeRole, x, y, dx, dy);
  Line(kLightEdgeRole, x + IsVertical(), y + !IsVertical(), dx, dy);
}

void Element::RaisedBox() {
  Fill(kFaceRole);
  Edges({kNoRole, kLookBlackRole});
  fPlace.SetSize(Width() - 1, Height() - 1);
  Edges(kRaised);
}

// With a shadow at the right and at the bottom.
void Element::PopUp() {
  fPainter.SetFillColorIndex(kLookWhiteRole);
  fPainter.SetLineColorIndex(kLookBlackRole);
  fPainter.DrawRect(X(), Y(), Width() - 1, Height() - 1);
  const int32_t right = X() + Width() - 1, bottom = Y() + Height() - 1;
  fPainter.DrawTwoSegmentsTo(right, Y() + 2, right, bottom, X() + 2, bottom);
}

void Element::Draw(int32_t element) {
  switch (element) {
    case kPanelElement: Fill(kFaceRole); break;
    case kEtchedLineElement: EtchedLine(); break;
    case kSunkenCaptionElement:
      Fill(kFaceRole);
      Edges(kSunken);
      Caption(kSmallMenuFont, fState == kStateNormal ? kTextRole : kDisabledTextRole, kAlignCenter);
      break;
    case kFlatCaptionElement:
      Fill(IsPushed(fState) ? kPushedFaceRole : kFieldRole);
      Caption(kButtonFont, Choose(kTextRole, kPushedTextRole, kDisabledTextRole), kAlignStart);
      break;
    case kTextFieldElement: TextField(); break;
    case kMenuItemElement: MenuItem(false); break;
    case kSmallMenuItemElement:
    case kMenuTitleElement: MenuItem(true); break;
    case kMenuSeparatorElement:
      Fill(kMenuRole);
      Line(kDisabledTextRole, X(), Y() + Height() / 2, Width(), 0);
      break;
    case kButtonElement:
    case kFlatButtonElement: {
      const bool isIdle = fState == kStateNormal || fState == kStateDisabled;
      Button(element == kButtonElement || !isIdle);
      ButtonCaption();
      break;
    }
    case kCaptionElement: ButtonCaption(); break;
    case kRadioButtonElement:
    case kCheckBoxElement: Mark(); break;
    case kGripElement: Grip(); break;
    case kSeparatorElement: Separator(); break;
    case kRaisedFrameElement: Edges(kRaised); break;
    case kSunkenFrameElement: Edges(kSunken); break;
    case kGroupFrameElement:
      fPainter.SetLineColorIndex(kLightEdgeRole);
      fPainter.FrameRectCoords(X() + 1, Y() + 1, Width() - 1, Height() - 1);
      fPainter.SetLineColorIndex(kShadowEdgeRole);
      fPainter.FrameRectCoords(X(), Y(), Width() - 1, Height() - 1);
      break;
    case kTrackElement:
    case kPageTrackElement:
      fPainter.SetBackColorIndex(kFieldRole);
      FillGrey(IsPushed(fState) ? kPushedTrackRole : kTrackRole);
      break;
    case kRaisedBoxElement:
    case kThumbElement:
    case kBoxElement24:
    case kBoxElement25: RaisedBox(); break;
    case kNoElement23: break;
    case kLeftArrowElement:
    case kRightArrowElement:
    case kUpArrowElement:
    case kDownArrowElement:
    case kPopUpArrowElement:
      if (IsPushed(fState)) {
        Fill(kFaceRole);
        fPainter.SetLineColorIndex(kShadowEdgeRole);
        fPainter.FrameRect(fPlace);
      } else {
        RaisedBox();
      }
      break;
    case kShadeElement: {
      constexpr int32_t kDarkGrey = 7;
      Fill(kDarkGrey);
      break;
    }
    case kPopUpElement: PopUp(); break;
    case kPopUpFaceElement:
      fPlace.SetSize(Width() - Height(), Height());
      MenuItem(true);
      break;
    case kNarrowPopUpFaceElement:
      fPlace.SetSize(Width() - Height() - 6, Height());
      MenuItem(true);
      break;
    case kComboBoxElement: {
      constexpr int32_t kGap = 6;
      const VRect whole = fPlace;
      fPlace.SetSize(whole.GetWidth() - whole.GetHeight() - kGap, whole.GetHeight());
      TextField();
      fPlace = VRect(whole.GetRight() - whole.GetHeight(), whole.GetY(), whole.GetHeight(),
                     whole.GetHeight());
      PopUp();
      break;
    }
    default:
      fPainter.SetFillColorIndex(kLookWhiteRole);
      fPainter.SetLineColorIndex(kLookBlackRole);
      fPainter.DrawRectShape(fPlace);
      break;
  }
}

void DrawArrow(VPainter& painter, CIconHandle arrow, int32_t state, int32_t x, int32_t y) {
  painter.PrepareText();  // makes the port current
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  Rect frame;
  const Rect bounds = (*arrow)->pixMap.bounds;
  VRect(h + x, v + y, bounds.right - bounds.left, bounds.bottom - bounds.top).ToQDRect(frame);
  if (IsDisabled(state)) {
    DrawColorIconEtched(frame, arrow);
  } else if (IsPushed(state)) {
    DrawColorIconShaded(frame, arrow, false);
  } else {
    DrawColorIcon(frame, arrow);
  }
}

int32_t HighlightColor() {
  RGBColor colour;
  LMGetHiliteRGB(&colour);
  return LongFromRGB(colour);
}

}  // namespace

int32_t VMacLookHandler::DrawElement(VPainter& painter, int32_t element, int32_t state, int32_t x,
                                     int32_t y, int32_t width, int32_t height, const VString* text,
                                     const void*) {
  Element(painter, state, VRect(x, y, width, height), text).Draw(element);
  if (element >= kLeftArrowElement && element <= kPopUpArrowElement) {
    if (CIconHandle arrow = GetArrow(element)) DrawArrow(painter, arrow, state, x + 1, y + 1);
  }
  return 1;
}

CIconHandle VMacLookHandler::GetArrow(int32_t element) {
  constexpr const char* kNames[] = {"ArrowLeftMac", "ArrowRightMac", "ArrowTopMac",
                                    "ArrowBottomMac"};
  const size_t place = std::min<size_t>(element - kLeftArrowElement, std::size(kNames) - 1);
  if (!fArrows[place]) {
    VStr<31> name;
    name.FromCString(kNames[place]);
    fArrows[place] = std::make_unique<VIcon>(VEngine::GetHostResFile(), name);
  }
  return fArrows[place]->GetIcon();
}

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
  constexpr int32_t kInactiveSelection = 60, kInk = 61, kGreyText = 65;
  switch (role) {
    case kPushedFaceRole:
    case kSelectionRole: return HighlightColor();
    case kInactiveSelection: return 0xB4B4B4;
    case kInk: return 0;
    case kGreyText: return 0x888888;
    default:
      return role < 0 || role >= static_cast<int32_t>(std::size(kColors)) ? -1 : kColors[role];
  }
}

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

int32_t VMacLookHandler::GetMetric(int32_t role) {
  constexpr int32_t kMetrics[] = {0, 16, 16, 16, 0, 16, 0, 16, 16, 16, 18, 12};
  return role < 0 || role >= static_cast<int32_t>(std::size(kMetrics)) ? 0 : kMetrics[role];
}

void InstallLooks() {
  constexpr int32_t kLooks = 7;
  AtToolboxStart(
      kStartLooks,
      [] {
        for (int32_t look = 1; look <= kLooks; ++look) {
          SetLookHandler(look, std::make_unique<VMacLookHandler>());
        }
        return true;
      },
      [] {
        for (int32_t look = 1; look <= kLooks; ++look) SetLookHandler(look, nullptr);
      });
}

}  // namespace zv
