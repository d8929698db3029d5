/*
 * Works out the ground and text colours of a row from its state, the current look and the row's
 * own colours. DrawRowGround passes in the port's colours and leaves the results set there for the
 * text that follows.
 */
#include "toolbox/controls/look/row_colours.h"

#include "platform/draw/draw_shapes.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

bool IsWhite(const RGBColor& colour) {
  return colour.red == 0xFFFF && colour.green == 0xFFFF && colour.blue == 0xFFFF;
}

// Green counts twice, so white gives 4 * 0xFFFF and dark is below half of that.
bool IsDark(const RGBColor& colour) {
  return colour.red + 2 * colour.green + colour.blue < 2 * 0xFFFF;
}

}  // namespace

RowColours GetRowColours(RowState state, const RowColours& own) {
  constexpr int32_t kWeight = 150;  // of 255
  VLookHandler* look = GetCurrentLookHandler();
  if (state == RowState::kPlain || !look) return own;
  const bool hasFocus = state == RowState::kSelected;
  const RGBColor selection =
      RGBFromLong(look->GetColor(hasFocus ? kSelectionRole : kSelectionBehindRole));
  const RGBColor ground =
      IsWhite(own.ground) ? selection : BlendColours(selection, own.ground, kWeight);
  // Behind, 0xB4B4B4 is light and keeps the row's text; 0x505050 is dark and takes the look's.
  const bool hasOwnText = !hasFocus && !IsDark(ground);
  return {ground, hasOwnText ? own.text : RGBFromLong(look->GetColor(kSelectedRowTextRole))};
}

RGBColor BlendColours(const RGBColor& a, const RGBColor& b, int32_t weight) {
  const auto blend = [weight](uint16_t x, uint16_t y) {
    // With weight 150, 0 over 0xFF gives 105, widened to 0x6969.
    const int32_t part = ((y & 0xFF) * (255 - weight) + (x & 0xFF) * weight) / 255;
    return static_cast<uint16_t>(part * 0x101);
  };
  return {blend(a.red, b.red), blend(a.green, b.green), blend(a.blue, b.blue)};
}

void DrawRowGround(const Rect& area, RowState state) {
  const PortColors port = SavePortColors();
  const RowColours row = GetRowColours(state, {port.background, port.foreground});
  SetPortColors({row.ground, row.text});
  EraseRect(&area);
}

}  // namespace zv
