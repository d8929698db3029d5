/*
 * Sets fonts, draws texts and pictures and narrows the clip, all in the current port, which the
 * caller must have chosen. The functions stand alone, except that the version line sets its font
 * by SetTextFont and puts back the font, size and face that it found.
 */
#include "toolbox/screen/port_help.h"

#include <algorithm>
#include <cstdio>
#include <vector>

#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/settings.h"

namespace zv {

void SetTextFont(int16_t font) {
  TextFont(font == kSystemFont ? GetSysFont() : font == kApplicationFont ? GetAppFont() : font);
}

void DrawTextFitting(std::string_view text, int32_t width) {
  constexpr std::string_view kEllipsis = "...";
  constexpr size_t kLongest = 32000;
  const auto count = static_cast<int16_t>(std::min(text.size(), kLongest));
  // One more than the characters: edges[i] is the width of the first i, and edges[0] is 0. The
  // limit on `count` keeps it within int16_t.
  std::vector<int16_t> edges(count + 1);
  MeasureText(count, text.data(), edges.data());
  if (edges.back() < width) {
    DrawText(text.data(), 0, count);
    return;
  }
  // With edges 0, 30, 60, 90, 120, a width of 100 and dots 12 wide, the room is 88: two characters
  // stay and the dots end at 72.
  const int32_t room = width - TextWidth(kEllipsis.data(), 0, kEllipsis.size());
  int fitting = count;
  while (fitting > 0 && edges[fitting] >= room) --fitting;
  if (fitting == 0) return;
  DrawText(text.data(), 0, fitting);
  DrawText(kEllipsis.data(), 0, kEllipsis.size());
}

void ClipToRect(RgnHandle region, const Rect& box) {
  const RgnHandle clip = NewRgn();
  RectRgn(clip, &box);
  SectRgn(clip, region, clip);
  SetClip(clip);
  // SetClip has copied the region, so this one can go; the caller's region is unchanged.
  DisposeRgn(clip);
}

Rect DrawPictureCentred(int16_t picture, const Rect& area) {
  const PicHandle data = GetPicture(picture);
  Rect frame{};
  if (data) QDGetPictureBounds(data, &frame);
  // Shifts by the distance between the centres: 10 to 60 in an area of 0 to 200 moves by 65 to 75
  // to 125.
  OffsetRect(&frame, (area.left + area.right - frame.left - frame.right) / 2,
             (area.top + area.bottom - frame.top - frame.bottom) / 2);
  if (data) DrawPictureKeepReserve(data, frame);
  return frame;
}

void DrawVersionLine() {
  constexpr uint32_t kTrialVersion = 0xB;
  const auto version = static_cast<uint32_t>(gSettings.applicationVersion);
  if (version >> 28 != kTrialVersion) return;
  CGrafPtr port;
  GetPort(&port);
  const int16_t font = GetPortTextFont(port), size = GetPortTextSize(port);
  const uint8_t face = GetPortTextFace(port);

  SetTextFont(gSettings.interfaceFont);
  TextSize(gSettings.interfaceFontSize);
  TextFace(kFaceBold);
  PenNormal();
  FontInfo info;
  GetFontInfo(&info);
  Rect bounds;
  GetPortBounds(port, &bounds);
  char text[64];
  const int length = std::snprintf(text, sizeof text, "Version %X, Beta, Not Debug",
                                   static_cast<unsigned>(version));
  MoveTo(bounds.left + 5, bounds.bottom - 5 - (info.ascent + info.descent + info.leading));
  DrawText(text, 0, length);

  // TextFont, not SetTextFont, which would replace a saved 0 or 1 by another number.
  TextFont(font);
  TextSize(size);
  TextFace(face);
}

}  // namespace zv
