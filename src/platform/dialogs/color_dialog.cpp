/*
 * Lets the user mix a colour with three sliders from 0 to 255 and shows the old and the new one
 * side by side. The sliders write into an array that the picture reads whenever it is drawn. A
 * prepared test answer takes the place of the form.
 */
#include <array>
#include <cstdlib>
#include <string>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_screen.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_form.h"
#include "platform/ui/ui_test.h"

namespace zv {
namespace {

constexpr int kOK = 1;

uint32_t PixelOfParts(const std::array<int, 3>& parts) {
  return static_cast<uint32_t>(parts[0] << 16 | parts[1] << 8 | parts[2]);
}

void DrawSample(const Rect& box, uint32_t color) {
  PaintTheme(box, [&](_cairo* cairo) {
    FillBox(cairo, box, color);
    FrameBox(cairo, box, 0x808080);
  });
}

}  // namespace

// Tests prepare "cancel" or a colour as "RRGGBB".
Boolean GetColor(Point where, ConstStr255Param prompt, const RGBColor* start, RGBColor* out) {
  *out = *start;
  if (std::string answer; UiTakeAnswer("color", answer)) {
    // `out` holds the start colour by now, here as after Cancel in the form.
    if (answer == "cancel") return false;
    *out = ColorOf(static_cast<uint32_t>(std::strtoul(answer.c_str(), nullptr, 16)) & kPixelMask);
    return true;
  }
  std::array<int, 3> parts{start->red >> 8, start->green >> 8, start->blue >> 8};
  const std::array<int, 3> before = parts;
  UiForm form(prompt && prompt[0] ? prompt : "Color"_p);
  form.AddPicture(48, [&](const Rect& box) {
    const int middle = (box.left + box.right) / 2;
    DrawSample(RectOf(box.left, box.top, middle, box.bottom), PixelOfParts(before));
    DrawSample(RectOf(middle, box.top, box.right, box.bottom), PixelOfParts(parts));
  });
  form.AddSlider(u"Red:", 255, &parts[0]);
  form.AddSlider(u"Green:", 255, &parts[1]);
  form.AddSlider(u"Blue:", 255, &parts[2]);
  form.AddButton("OK"_p, kOK);
  form.AddButton("Cancel"_p, 0);
  if (form.Run({}, where) != kOK) return false;
  // The sliders have only the high byte of each part: 0x1234 becomes 0x12. Without this test, OK
  // on an untouched form would lose the low byte 0x34.
  if (parts != before) *out = ColorOf(PixelOfParts(parts));
  return true;
}

}  // namespace zv
