/*
 * Draws the elements of the classic looks from colour roles, with plain fills, lines and captions.
 * Draw picks a routine by element number; the routines build on shared helpers and read the state,
 * the place and the text from the object. Some of them shrink or replace the place while they
 * work, so an object serves for one element. Later strokes cover earlier ones, which makes the
 * order of the calls part of the result.
 */
#include "toolbox/controls/look/element_painter.h"

namespace zv {

void ElementPainter::Fill(int32_t role, int32_t inset) {
  fPainter.SetFillColorIndex(role);
  // An inset takes away from both sides: a width of 20 with inset 4 leaves 12.
  fPainter.PaintRectCoords(X() + inset, Y() + inset, Width() - 2 * inset, Height() - 2 * inset);
}

// The gaps of the pattern show the painter's back colour, so callers set that first. The solid
// pattern is put back because Fill relies on it.
void ElementPainter::FillGrey(int32_t role, int32_t inset) {
  fPainter.SetFillPattern(kPatternGrey);
  Fill(role, inset);
  fPainter.SetFillPattern(kPatternSolid);
}

void ElementPainter::Edges(EdgeRoles roles, int32_t inset) {
  const int32_t left = X() + inset, top = Y() + inset;
  // The last pixel inside the place: x 10 and width 20 give 29, or 28 with inset 1.
  const int32_t right = X() + Width() - 1 - inset, bottom = Y() + Height() - 1 - inset;
  if (roles.topLeft != kNoRole) {
    fPainter.SetLineColorIndex(roles.topLeft);
    fPainter.DrawTwoSegmentsTo(left, bottom, left, top, right, top);
  }
  // Drawn second, so this colour takes the two corners that both strokes touch.
  if (roles.bottomRight != kNoRole) {
    fPainter.SetLineColorIndex(roles.bottomRight);
    fPainter.DrawTwoSegmentsTo(right, top, right, bottom, left, bottom);
  }
}

void ElementPainter::Line(int32_t role, int32_t x, int32_t y, int32_t dx, int32_t dy) {
  fPainter.SetLineColorIndex(role);
  fPainter.DrawLineBy(x, y, dx, dy);
}

// The indent moves the left side and narrows the box by as much, so the right side stays put. The
// down value shifts the text both right and down. Without text nothing is drawn.
void ElementPainter::Caption(int32_t font, int32_t role, int32_t horizontal, int32_t indent,
                             int32_t down) {
  if (!fText) return;
  fPainter.SetFontByIndex(font);
  fPainter.SetTextColorIndex(role);
  fPainter.DrawTextBox(*fText, horizontal, kAlignCenter, X() + indent + down, Y() + down,
                       Width() - indent, Height(), true);
}

void ElementPainter::EtchedCaption(int32_t font, int32_t role, int32_t horizontal, int32_t indent) {
  // A light copy one pixel lower and further right goes under the disabled text, so it must come
  // before the real caption.
  if (IsDisabled(fState)) Caption(font, kLightEdgeRole, horizontal, indent, 1);
  Caption(font, role, horizontal, indent);
}

void ElementPainter::EtchedLine() {
  // A width of zero is what marks the line as upright; any other width gives a level one.
  const bool isVertical = Width() == 0;
  const int32_t dx = isVertical ? 0 : Width(), dy = isVertical ? Height() : 0;
  Line(kShadowEdgeRole, X(), Y(), dx, dy);
  // The flags serve as offsets of 0 or 1, which puts the light line right beside or below the dark
  // one.
  Line(kLightEdgeRole, X() + isVertical, Y() + !isVertical, dx, dy);
}

void ElementPainter::TextField() {
  Fill(kFieldRole);
  Edges(kSunkenEdges);
  Edges({kLookBlackRole, 19}, 1);
  const int32_t face = IsPushed(fState) ? int32_t{kPushedFaceRole} : int32_t{kLookWhiteRole};
  // The edges take insets 0 and 1 and the face begins at 4, so a ring of the field colour stays
  // visible at 2 and 3.
  Fill(face, 4);
  Caption(kButtonFont, Choose(kTextRole, kPushedTextRole, kDisabledTextRole), kAlignStart, 4);
}

void ElementPainter::MenuItem(bool small) {
  Fill(IsPushed(fState) ? kSelectedMenuRole : kMenuRole);
  EtchedCaption(small ? kSmallMenuFont : kMenuFont,
                Choose(kMenuTextRole, kPushedTextRole, kDisabledTextRole), kAlignCenter);
}

void ElementPainter::Button(bool showsEdges) {
  const bool isGrey =
      fState == kElementChecked || fState == kElementMixed || fState == kElementPushedMixed;
  // Shows through the grey pattern, which mixes the face colour with white.
  fPainter.SetBackColorIndex(kLookWhiteRole);
  if (isGrey) {
    FillGrey(kFaceRole, fState == kElementMixed ? 1 : 0);
  } else {
    Fill(kFaceRole);
  }
  if (!showsEdges) return;
  // Both mixed states are missing here, so they keep raised edges although their face is grey.
  const bool isDown =
      fState == kElementChecked || fState == kElementPushed || fState == kElementPushedChecked;
  if (isDown) {
    Edges({kLookBlackRole, kLightEdgeRole});
    Edges({kShadowEdgeRole, kNoRole}, 1);
  } else {
    // The outer stroke is light and black, and the inner one adds a shadow at the right and the
    // bottom alone. A button that is down reverses this.
    Edges({kLightEdgeRole, kLookBlackRole});
    Edges({kNoRole, kShadowEdgeRole}, 1);
  }
}

void ElementPainter::ButtonCaption() {
  const bool isDown = fState == kElementPushed || fState == kElementChecked;
  // The caption moves one pixel right and down along with the pressed face.
  if (isDown) return Caption(kButtonFont, kTextRole, kAlignCenter, 0, 1);
  const bool isGrey = fState == kElementMixed || IsDisabled(fState);
  EtchedCaption(kButtonFont, isGrey ? kDisabledTextRole : kTextRole, kAlignCenter);
}

void ElementPainter::Mark() {
  constexpr int32_t kSize = 12, kLeft = 4, kLabel = 20;
  // Centres the box in the height: 20 gives an offset of 4. The box ends 16 pixels from the left
  // and the label begins at 20, which leaves a gap of 4.
  const int32_t x = X() + kLeft, y = Y() + (Height() - kSize) / 2;
  const bool isMixed =
      fState == kElementMixed || fState == kElementPushedMixed || fState == kElementDisabledMixed;
  const bool isOn = fState == kElementChecked || fState == kElementPushedChecked ||
                    fState == kElementDisabledChecked;
  constexpr int32_t kMixedGrey = 3;
  const int32_t ink = IsDisabled(fState) ? int32_t{kDisabledTextRole} : int32_t{kLookBlackRole};
  fPainter.SetFillColorIndex(isMixed ? kMixedGrey : int32_t{kLookWhiteRole});
  fPainter.SetLineColorIndex(ink);
  fPainter.DrawRect(x, y, kSize, kSize);
  // The cross runs between the corner pixels, 11 steps each way. The second line starts at the
  // bottom and so has a negative dy.
  if (isOn) {
    Line(ink, x, y, kSize - 1, kSize - 1);
    Line(ink, x, y + kSize - 1, kSize - 1, 1 - kSize);
  }
  Caption(kButtonFont, IsDisabled(fState) ? kDisabledTextRole : kTextRole, kAlignStart, kLabel);
}

void ElementPainter::Grip() {
  constexpr int32_t kGap = 5;
  fPainter.SaveClip();
  // The slanted lines reach past the place on both sides, so the clip is needed, and it has to be
  // restored below.
  fPainter.ClipToRect(fPlace, true);
  // Lines start on the top edge and run down to the left. Going on to width plus height fills the
  // lower right corner: with 10 by 20, the line from 25 ends at 5 on the bottom edge.
  for (int32_t at = 0; at < Width() + Height(); at += kGap) {
    Line(kShadowEdgeRole, X() + at, Y(), -Height(), Height());
    Line(kLightEdgeRole, X() + at + 1, Y(), -Height(), Height());
  }
  fPainter.RestoreClip();
}

void ElementPainter::Separator() {
  // The longer side sets the direction, and the line runs through the middle of the shorter one.
  const int32_t x = IsVertical() ? X() + Width() / 2 : X();
  const int32_t y = IsVertical() ? Y() : Y() + Height() / 2;
  const int32_t dx = IsVertical() ? 0 : Width(), dy = IsVertical() ? Height() : 0;
  Line(kShadowEdgeRole, x, y, dx, dy);
  Line(kLightEdgeRole, x + IsVertical(), y + !IsVertical(), dx, dy);
}

void ElementPainter::RaisedBox() {
  Fill(kFaceRole);
  Edges({kNoRole, kLookBlackRole});
  // Makes the raised edges fall inside the black lines just drawn, instead of over them. The
  // smaller place stays in force afterwards.
  fPlace.SetSize(Width() - 1, Height() - 1);
  Edges(kRaisedEdges);
}

// With a shadow at the right and at the bottom.
void ElementPainter::PopUp() {
  fPainter.SetFillColorIndex(kLookWhiteRole);
  fPainter.SetLineColorIndex(kLookBlackRole);
  fPainter.DrawRect(X(), Y(), Width() - 1, Height() - 1);
  const int32_t right = X() + Width() - 1, bottom = Y() + Height() - 1;
  // The shadow begins two pixels in from the corners, so the box seems to lie above it.
  fPainter.DrawTwoSegmentsTo(right, Y() + 2, right, bottom, X() + 2, bottom);
}

void ElementPainter::ComboBox() {
  constexpr int32_t kGap = 6;
  const VRect whole = fPlace;
  // The field leaves a square for the button and a gap of 6. In 100 by 20 it is 74 wide and the
  // square begins at 80. TextField and PopUp draw in fPlace, so it is set anew for each.
  fPlace.SetSize(whole.GetWidth() - whole.GetHeight() - kGap, whole.GetHeight());
  TextField();
  fPlace = VRect(whole.GetRight() - whole.GetHeight(), whole.GetY(), whole.GetHeight(),
                 whole.GetHeight());
  PopUp();
}

void ElementPainter::GroupFrame() {
  fPainter.SetLineColorIndex(kLightEdgeRole);
  // The light frame lies one pixel lower and further right, and the dark one is drawn over it.
  // Both are one pixel smaller than the place, so the pair just fits.
  fPainter.FrameRectCoords(X() + 1, Y() + 1, Width() - 1, Height() - 1);
  fPainter.SetLineColorIndex(kShadowEdgeRole);
  fPainter.FrameRectCoords(X(), Y(), Width() - 1, Height() - 1);
}

void ElementPainter::ArrowFace() {
  if (!IsPushed(fState)) return RaisedBox();
  Fill(kFaceRole);
  fPainter.SetLineColorIndex(kShadowEdgeRole);
  fPainter.FrameRect(fPlace);
}

void ElementPainter::Draw(int32_t element) {
  constexpr int32_t kDarkGrey = 7;
  switch (element) {
    case kPanelElement: Fill(kFaceRole); break;
    case kEtchedLineElement: EtchedLine(); break;
    case kSunkenCaptionElement:
      Fill(kFaceRole);
      Edges(kSunkenEdges);
      // Here each state other than the normal one greys the text, not just the disabled ones.
      Caption(kSmallMenuFont, fState == kElementNormal ? kTextRole : kDisabledTextRole,
              kAlignCenter);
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
      const bool isIdle = fState == kElementNormal || fState == kElementDisabled;
      // A flat button shows its edges once it leaves the normal and disabled states.
      Button(element == kButtonElement || !isIdle);
      ButtonCaption();
      break;
    }
    case kCaptionElement: ButtonCaption(); break;
    case kRadioButtonElement:
    case kCheckBoxElement: Mark(); break;
    case kGripElement: Grip(); break;
    case kSeparatorElement: Separator(); break;
    case kRaisedFrameElement: Edges(kRaisedEdges); break;
    case kSunkenFrameElement: Edges(kSunkenEdges); break;
    case kGroupFrameElement: GroupFrame(); break;
    case kTrackElement:
    case kPageTrackElement:
      // Has to be set before FillGrey, whose pattern lets it show through.
      fPainter.SetBackColorIndex(kFieldRole);
      FillGrey(IsPushed(fState) ? kPushedTrackRole : kTrackRole);
      break;
    case kRaisedBoxElement:
    case kThumbElement:
    case kBoxElement24:
    case kBoxElement25: RaisedBox(); break;
    // Listed so that it draws nothing, instead of the box of the default case.
    case kNoElement23: break;
    case kLeftArrowElement:
    case kRightArrowElement:
    case kUpArrowElement:
    case kDownArrowElement:
    case kPopUpArrowElement: ArrowFace(); break;
    case kShadeElement: Fill(kDarkGrey); break;
    case kPopUpElement: PopUp(); break;
    case kPopUpFaceElement:
      // Leaves a square at the right end free: 100 by 20 draws 80 wide.
      fPlace.SetSize(Width() - Height(), Height());
      MenuItem(true);
      break;
    case kNarrowPopUpFaceElement:
      // Also leaves the 6 pixels that ComboBox keeps between field and button, so 100 by 20 draws
      // 74 wide.
      fPlace.SetSize(Width() - Height() - 6, Height());
      MenuItem(true);
      break;
    case kComboBoxElement: ComboBox(); break;
    // An unknown element still becomes visible, as a white shape with a black outline.
    default:
      fPainter.SetFillColorIndex(kLookWhiteRole);
      fPainter.SetLineColorIndex(kLookBlackRole);
      fPainter.DrawRectShape(fPlace);
      break;
  }
}

}  // namespace zv
