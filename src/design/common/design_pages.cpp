/*
 * Draws the header and footer of a printed page into the current port and returns the height each
 * takes, so that the caller can place the design between them.
 */
#include "design/common/design_pages.h"

#include <string>

#include "data/structure/structure_prefs.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/date_time.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

constexpr int16_t kLineHeight = 16, kBaseline = 12, kGap = 6;

void UseFont(uint8_t face) {
  constexpr int16_t kSize = 10;
  TextFont(1);
  TextSize(kSize);
  TextFace(face);
}

void DrawRule(const Rect& page, int16_t v) {
  MoveTo(page.left, v);
  LineTo(page.right, v);
}

}  // namespace

int16_t DrawPrintHeader(const Rect& page, int32_t pageNumber, PView title) {
  constexpr uint8_t kPrintsTitles = 0x10;
  const StructurePrefs* prefs = GetStructurePrefs();
  // Without preferences the header is printed. If they turn it off, 0 tells the caller that no
  // room is taken.
  if (prefs && !(prefs->options[0] & kPrintsTitles)) return 0;
  const auto baseline = static_cast<int16_t>(page.top + kBaseline);
  const FontSaver font;
  UseFont(kFacePlain);
  const PStr<31> number(std::to_string(pageNumber));
  MoveTo(page.left, baseline);
  uint32_t now;
  GetDateTime(&now);
  Str255 date;
  DateString(now, kShortDate, date, nullptr);
  DrawString(date);
  MoveTo(static_cast<int16_t>(page.right - StringWidth(number)), baseline);
  DrawString(number);

  UseFont(kFaceBold);
  const PStr<255> text(title);
  // StringWidth measures in the current font, so bold has to be set before the title is centred.
  // On a page from 0 to 500, a title 100 wide starts at 200.
  MoveTo(static_cast<int16_t>((page.left + page.right - StringWidth(text)) / 2), baseline);
  DrawString(text);
  DrawRule(page, static_cast<int16_t>(page.top + kLineHeight));
  return kLineHeight + kGap;
}

int16_t DrawPrintFooter(const Rect& page) {
  // Drawn one pixel above the bottom edge to stay inside the page: a bottom of 800 puts it at 799.
  DrawRule(page, static_cast<int16_t>(page.bottom - 1));
  return kGap;
}

}  // namespace zv
