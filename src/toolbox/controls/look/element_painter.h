// Elements of the classic looks, which other looks share where they don't differ.
#pragma once

#include <cstdint>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

// Colour roles for the two halves of a frame. With kNoRole, Edges leaves that half undrawn, which
// lets two calls with different insets build an uneven border.
struct EdgeRoles {
  int32_t topLeft, bottomRight;
};
constexpr EdgeRoles kRaisedEdges{kLightEdgeRole, kShadowEdgeRole},
    kSunkenEdges{kShadowEdgeRole, kLightEdgeRole};
constexpr int32_t kNoRole = -1;

// One element being drawn.
class ElementPainter {
 public:
  // Puts the painter into a known state, so the result doesn't depend on what was drawn before.
  // The old settings aren't restored. Painter and text are borrowed and must outlive this object.
  ElementPainter(VPainter& painter, int32_t state, const VRect& place, const VString* text)
      : fPainter(painter), fState(state), fPlace(place), fText(text) {
    painter.SetFillPattern(kPatternSolid);
    painter.SetLinePattern(kPatternSolid);
    painter.SetLineWidth(1);
    painter.SetTransferMode(kPaintCopy);
  }

  void Draw(int32_t element);

  // The role that suits the state.
  int32_t Choose(int32_t normal, int32_t pushed, int32_t disabled) const {
    // Disabled wins over pushed when a state counts as both.
    return IsDisabled(fState) ? disabled : IsPushed(fState) ? pushed : normal;
  }

  void Fill(int32_t role, int32_t inset = 0);
  void FillGrey(int32_t role, int32_t inset = 0);
  void Edges(EdgeRoles roles, int32_t inset = 0);
  void Line(int32_t role, int32_t x, int32_t y, int32_t dx, int32_t dy);
  void Caption(int32_t font, int32_t role, int32_t horizontal, int32_t indent = 0,
               int32_t down = 0);
  void EtchedCaption(int32_t font, int32_t role, int32_t horizontal, int32_t indent = 0);
  void ButtonCaption();

 private:
  int32_t X() const { return fPlace.GetX(); }
  int32_t Y() const { return fPlace.GetY(); }
  int32_t Width() const { return fPlace.GetWidth(); }
  int32_t Height() const { return fPlace.GetHeight(); }
  // A square place counts as level, since the height has to be greater.
  bool IsVertical() const { return Width() < Height(); }

  void EtchedLine();
  void TextField();
  void MenuItem(bool small);
  void Button(bool showsEdges);
  void Mark();
  void Grip();
  void Separator();
  void RaisedBox();
  void PopUp();
  void ComboBox();
  void GroupFrame();
  void ArrowFace();

  VPainter& fPainter;
  int32_t fState;
  // Changes during Draw: RaisedBox, ComboBox and the pop-up faces set it to the part they draw
  // next.
  VRect fPlace;
  // May be null, in which case Caption draws nothing.
  const VString* fText;
};

}  // namespace zv
