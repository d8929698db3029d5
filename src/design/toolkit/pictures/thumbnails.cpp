/*
 * Scales library pictures down into small offscreen images, which Draw has made at first need,
 * keeps by picture number until Forget or another size clears them, and copies into the middle of
 * a square in the current port.
 */
#include "design/toolkit/pictures/thumbnails.h"

#include <algorithm>

#include "data/assets/picture_library.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {

void Thumbnails::SetSize(int size) {
  if (size != fSize) Forget();
  fSize = size;
}

OwnedWorld Thumbnails::Make(int16_t picture) const {
  const auto drawn = reinterpret_cast<PicHandle>(GetLibraryPicture(picture));
  if (!drawn) return {};
  Rect frame;
  QDGetPictureBounds(drawn, &frame);
  const int width = frame.right - frame.left, height = frame.bottom - frame.top;
  if (width <= 0 || height <= 0) return {};
  // Taking fSize into the maximum keeps small pictures from being enlarged: at 48, 200 x 100
  // becomes 48 x 24, but 20 x 10 stays as it is. Very thin ones keep at least one dot.
  const int longer = std::max({width, height, fSize});
  const Rect box{0, 0, static_cast<int16_t>(std::max(height * fSize / longer, 1)),
                 static_cast<int16_t>(std::max(width * fSize / longer, 1))};
  OwnedWorld world = MakeWorld(box);
  if (!world) return {};
  const StPort inWorld(world.get());
  DrawPicture(drawn, &box);
  return world;
}

void Thumbnails::Draw(int16_t picture, Point topLeft) {
  auto known = fKnown.find(picture);
  // A null result is kept too, so a picture that isn't there is not looked up at each drawing.
  if (known == fKnown.end()) known = fKnown.emplace(picture, Make(picture)).first;
  if (!known->second) return;
  Rect from;
  GetPortBounds(known->second.get(), &from);
  Rect to = from;
  OffsetRect(&to, topLeft.h + (fSize - from.right) / 2, topLeft.v + (fSize - from.bottom) / 2);
  CGrafPtr port;
  GetPort(&port);
  const StPortColors plain(kBlackRGB, kWhiteRGB);
  CopyBits(GetPortBitMapForCopyBits(known->second.get()), GetPortBitMapForCopyBits(port), &from,
           &to, kSrcCopy, nullptr);
}

}  // namespace zv
