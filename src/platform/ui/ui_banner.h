// A text in a frame that lies above all windows: help tags and notices.
#pragma once

#include <string_view>

#include "platform/draw/fonts.h"
#include "platform/ui/ui_host.h"

namespace zv {

struct BannerLook {
  TextStyle style;
  int padding;
  uint32_t fill, edge;
};

class Banner {
 public:
  // Wraps the text to `width` less the padding.
  Banner(std::u16string_view text, const BannerLook& look, int width);
  ~Banner();
  Banner(const Banner&) = delete;
  Banner& operator=(const Banner&) = delete;

  int Height() const { return fHeight; }
  void ShowAt(int left, int top);  // global
  Rect Bounds() const { return fLayer.Bounds(); }

 private:
  int fHeight;
  HostLayer fLayer;
  CGrafPtr fPort;  // null when memory is short
};

// True: the press was on a notice, which is gone now.
bool UiPressNotice(Point at);

}  // namespace zv
