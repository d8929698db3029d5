// A text as the theme measures and draws it, in the font of the current port.
#pragma once

#include <utility>

#include "platform/base/core_foundation.h"
#include "platform/ui/theme_text.h"

namespace zv {

class ThemeTextLine {
 public:
  explicit ThemeTextLine(CFOwned<CFString> text) : fText(std::move(text)) { Measure(0); }

  int Width() const { return fSize.h; }
  int Height() const { return fSize.v; }

  void Wrap(int width) {
    fIsWrapped = true;
    Measure(width);
  }
  void Truncate(int width) {
    TruncateThemeText(fText.get(), kThemeCurrentPortFont, kThemeStateActive,
                      static_cast<int16_t>(width), nullptr);
    Measure(0);
  }
  // Makes it fit: on several lines when these have room, else with "…".
  void FitInto(int width, int height) {
    if (Width() <= width) return;
    if (height >= 2 * Height()) {
      Wrap(width);
    } else {
      Truncate(width);
    }
  }

  // Vertically centred in the box.
  void Draw(Rect box, int16_t justification) const {
    box.top = static_cast<int16_t>(box.top + (box.bottom - box.top - Height()) / 2);
    box.bottom = static_cast<int16_t>(box.top + Height());
    DrawThemeTextBox(fText.get(), kThemeCurrentPortFont, kThemeStateActive, fIsWrapped, &box,
                     justification, nullptr);
  }

 private:
  void Measure(int width) {
    fSize = {0, static_cast<int16_t>(width)};
    GetThemeTextDimensions(fText.get(), kThemeCurrentPortFont, kThemeStateActive, fIsWrapped,
                           &fSize, nullptr);
  }

  CFOwned<CFString> fText;
  Point fSize{};
  bool fIsWrapped = false;
};

}  // namespace zv
