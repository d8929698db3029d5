/*
 * Paints a wrapped text once into a port of its own, which a host layer then shows wherever ShowAt
 * puts it. Without a port, ShowAt does nothing.
 */
#include "platform/ui/ui_banner.h"

#include <cairo.h>

#include "platform/draw/draw_port.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_labels.h"

namespace zv {

// fHeight is declared first in the class and so is ready when the port is made with it.
Banner::Banner(std::u16string_view text, const BannerLook& look, int width)
    : fHeight(WrappedHeight(text, look.style, width - 2 * look.padding) + 2 * look.padding),
      fLayer(kTagBand),
      fPort(DrawMakeWindowPort(width, fHeight)) {
  if (!fPort) return;
  const Rect box = RectOf(0, 0, width, fHeight);
  DrawSetPortVisible(fPort, nullptr);
  DrawWithCairo(fPort, box, [&](cairo_t* cr) {
    FillBox(cr, box, look.fill);
    FrameBox(cr, box, look.edge);
  });
  DrawWrapped(fPort, text, look.style, Outset(box, -look.padding));
  fLayer.SetShadow(true);
}

Banner::~Banner() {
  // The layer's pieces refer to the port, so they go first.
  fLayer.SetPieces({});
  if (fPort) DisposePort(fPort);
}

void Banner::ShowAt(int left, int top) {
  if (!fPort) return;
  fLayer.SetPieces({{fPort, {static_cast<int16_t>(top), static_cast<int16_t>(left)}}});
  fLayer.Show(true);
}

}  // namespace zv
