// The compositor: lays windows, menus and drag images over each other.
#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "platform/clock.h"
#include "platform/draw_core.h"
#include "platform/draw_port.h"
#include "platform/draw_region.h"
#include "platform/ui_display.h"
#include "platform/ui_host.h"
#include "platform/ui_labels.h"
#include "platform/ui_window_list.h"

namespace zv {
namespace {

// Minimum spacing between unforced frames: 8000 microseconds allows at most 125 a second.
constexpr int64_t kFrameMicroseconds = 8000;
constexpr uint32_t kDesktopColor = 0x45658A;  // outlines invert it
constexpr int kShadowWidth = 10;
constexpr int kShadowDrop = 3;

// image stays null until HostScreenResized first runs. damage is in screen coordinates and piles
// up across calls until HostPresent draws and empties it.
struct Screen {
  cairo_surface_t* image = nullptr;
  Rect bounds{};
  std::vector<HostLayer*> layers;  // back to front
  OwnedRegion damage = MakeRegion();
  uint64_t lastFrame = 0;
  uint32_t lastDrawing = 0;
};

Screen& TheScreen() {
  static auto* screen = new Screen;  // outlives every layer
  return *screen;
}

// An empty area returns early, so it leaves the lastDrawing time alone as well as the damage.
void AddDamage(const Rect& area) {
  if (EmptyRect(&area)) return;
  const OwnedRegion region = MakeRegion(area);
  Screen& screen = TheScreen();
  UnionRgn(screen.damage.get(), region.get(), screen.damage.get());
  screen.lastDrawing = TickCount();
}

// A port's map may start at any origin, so only its height and width are kept; At then moves the
// result to its place on the screen.
Rect SizeOf(CGrafPtr port) {
  const Rect& map = (*port->map)->bounds;
  return {0, 0, static_cast<int16_t>(map.bottom - map.top),
          static_cast<int16_t>(map.right - map.left)};
}

Rect At(Rect size, Point place) {
  OffsetRect(&size, place.h, place.v);
  return size;
}

// The surface wraps the port's own pixels without copying them. The caller must destroy it, and
// the pixels must stay valid while it is in use.
cairo_surface_t* SurfaceOver(CGrafPtr port) {
  const PixMap& map = **port->map;
  return cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(map.baseAddr),
                                             CAIRO_FORMAT_RGB24, map.bounds.right - map.bounds.left,
                                             map.bounds.bottom - map.bounds.top, RowBytesOf(map));
}

// A faint one-pixel rim comes first, then rings that fade outwards: at i = 5, t is 0.5 and the
// opacity 0.16 * 0.25 = 0.04. Rings are shifted down by kShadowDrop, so they start at i = -2,
// whose lower edge falls on the first row below r; starting at 1 would leave a gap there. The
// half-pixel offsets centre each line on whole pixels.
void DrawShadow(cairo_t* cr, const Rect& r) {
  SetCairoColor(cr, 0, 0.25);
  cairo_rectangle(cr, r.left - 1, r.top - 1, r.right - r.left + 2, r.bottom - r.top + 2);
  cairo_fill(cr);
  for (int i = 1 - kShadowDrop; i <= kShadowWidth; ++i) {
    const double t = 1 - std::max(i, 0) / static_cast<double>(kShadowWidth);
    SetCairoColor(cr, 0, 0.16 * t * t);
    cairo_set_line_width(cr, 1);
    cairo_rectangle(cr, r.left - i + 0.5, r.top - i + 0.5 + kShadowDrop,
                    r.right - r.left + 2 * i - 1, r.bottom - r.top + 2 * i - 1);
    cairo_stroke(cr);
  }
}

// What free ports drew in exclusive-or mode lies above all layers and inverts them.
void InvertOverlay(const RegionBox& box) {
  const BitMap* overlay = DrawOverlay();
  if (!overlay) return;
  Screen& screen = TheScreen();
  auto* pixels = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(screen.image));
  // Cairo gives the stride in bytes; dividing by 4 turns it into 32-bit pixels to match the
  // pointer.
  const int stride = cairo_image_surface_get_stride(screen.image) / 4;
  const Rect& o = overlay->bounds;
  const int left = std::max<int>(box.left, o.left), right = std::min<int>(box.right, o.right);
  for (int v = std::max<int>(box.top, o.top); v < std::min<int>(box.bottom, o.bottom); ++v) {
    const auto* row = reinterpret_cast<const uint8_t*>(overlay->baseAddr) +
                      static_cast<ptrdiff_t>(v - o.top) * RowBytesOf(*overlay);
    for (int h = left; h < right; ++h) {
      const int bit = h - o.left;
      // The leftmost pixel is the high bit: bit 10 is in byte 1 under mask 0x20. Exclusive-or
      // undoes itself, so a pixel must be visited only once per composition.
      if (row[bit >> 3] & 0x80 >> (bit & 7)) pixels[v * stride + h] ^= kPixelMask;
    }
  }
}

}  // namespace

struct HostCompositor {
  static void CollectDamage() {
    const OwnedRegion dirty = MakeRegion();
    Screen& screen = TheScreen();
    for (HostLayer* layer : screen.layers) {
      for (const HostLayer::Piece& piece : layer->fPieces) {
        // Dirt is taken from hidden layers too, before fShown is tested. Dropping it loses
        // nothing, because Show damages the layer's whole area when it appears.
        DrawTakeDirty(piece.port, dirty.get());
        if (EmptyRgn(dirty.get()) || !layer->fShown) continue;
        OffsetRgn(dirty.get(), piece.at.h, piece.at.v);
        UnionRgn(screen.damage.get(), dirty.get(), screen.damage.get());
        screen.lastDrawing = TickCount();
      }
    }
    DrawTakeOverlayDirty(dirty.get());
    if (EmptyRgn(dirty.get())) return;
    UnionRgn(screen.damage.get(), dirty.get(), screen.damage.get());
    screen.lastDrawing = TickCount();
  }

  // Later pieces cover earlier ones, and the layer's image goes over them all.
  static void DrawPieces(cairo_t* cr, const HostLayer& layer) {
    for (const HostLayer::Piece& piece : layer.fPieces) {
      cairo_surface_t* pixels = SurfaceOver(piece.port);
      cairo_set_source_surface(cr, pixels, piece.at.h, piece.at.v);
      const Rect r = At(SizeOf(piece.port), piece.at);
      cairo_rectangle(cr, r.left, r.top, r.right - r.left, r.bottom - r.top);
      cairo_fill(cr);
      cairo_surface_destroy(pixels);
    }
    if (layer.fImage) {
      cairo_set_source_surface(cr, layer.fImage, layer.fImageAt.h, layer.fImageAt.v);
      cairo_paint(cr);
    }
  }

  // A translucent layer is first drawn opaque into a group and then faded as a whole; fading each
  // piece would let overlapped pieces show through. The shadow is drawn outside the group, so
  // fAlpha does not weaken it.
  static void Draw(cairo_t* cr, const HostLayer& layer) {
    if (layer.fShadow) DrawShadow(cr, layer.Bounds());
    if (layer.fAlpha >= 1) return DrawPieces(cr, layer);
    cairo_push_group(cr);
    DrawPieces(cr, layer);
    cairo_pop_group_to_source(cr);
    cairo_paint_with_alpha(cr, layer.fAlpha);
  }

  static void Compose(std::span<const RegionBox> boxes) {
    Screen& screen = TheScreen();
    cairo_t* cr = cairo_create(screen.image);
    cairo_set_antialias(cr, CAIRO_ANTIALIAS_NONE);
    for (const RegionBox& box : boxes)
      cairo_rectangle(cr, box.left, box.top, box.right - box.left, box.bottom - box.top);
    // Every shown layer is drawn again, but the clip confines the result to the damaged boxes.
    cairo_clip(cr);
    SetCairoColor(cr, kDesktopColor);
    // The old pixels must be covered first, or translucent shadows would darken further with each
    // frame.
    cairo_paint(cr);
    for (const HostLayer* layer : screen.layers)
      if (layer->fShown) Draw(cr, *layer);
    cairo_destroy(cr);
    // InvertOverlay writes to the pixels behind cairo's back, so pending drawing is flushed before
    // it and the surface marked dirty after it.
    cairo_surface_flush(screen.image);
    for (const RegionBox& box : boxes) InvertOverlay(box);
    cairo_surface_mark_dirty(screen.image);
  }

  // The sort is stable, so layers of equal order keep their sequence, and a newly built layer
  // lands in front of its equals.
  static void Sort() {
    auto& layers = TheScreen().layers;
    std::stable_sort(layers.begin(), layers.end(),
                     [](const HostLayer* a, const HostLayer* b) { return a->fOrder < b->fOrder; });
  }
};

HostLayer::HostLayer(int32_t order, double alpha) : fOrder(order), fAlpha(alpha) {
  TheScreen().layers.push_back(this);
  HostCompositor::Sort();
}

// Hiding comes first because Damage still needs the pieces and fImage to work out the area to
// repaint. The ports of a shown layer must therefore still exist here.
HostLayer::~HostLayer() {
  Show(false);
  std::erase(TheScreen().layers, this);
  if (fImage) cairo_surface_destroy(fImage);
}

// Damaging before and after the change repaints both the area left behind and the area newly
// covered. The first call still measures the old pieces, so their ports must be alive until then.
void HostLayer::SetPieces(std::vector<Piece> pieces) {
  Damage();
  fPieces = std::move(pieces);
  Damage();
}

void HostLayer::SetImage(cairo_surface_t* image, Point at) {
  Damage();
  // The layer holds its own reference. Taking it before releasing the old one keeps the image
  // alive when the same one is set again.
  if (image) cairo_surface_reference(image);
  if (fImage) cairo_surface_destroy(fImage);
  fImage = image;
  fImageAt = at;
  Damage();
}

// The bounds do not depend on the order, so one call to Damage is enough.
void HostLayer::SetOrder(int32_t order) {
  if (order == fOrder) return;
  fOrder = order;
  HostCompositor::Sort();
  Damage();
}

void HostLayer::SetAlpha(double alpha) {
  fAlpha = alpha;
  Damage();
}

void HostLayer::SetShadow(bool shadow) {
  Damage();
  fShadow = shadow;
  Damage();
}

// Damage ignores hidden layers, so only one of the two calls counts: the first when hiding, the
// second when showing.
void HostLayer::Show(bool shown) {
  if (shown == fShown) return;
  Damage();
  fShown = shown;
  Damage();
}

// The union starts from the first rectangle added, not from the zero one at the screen's corner.
// The shadow is not included; Damage adds it.
Rect HostLayer::Bounds() const {
  Rect all{};
  const auto add = [&all](const Rect& r) {
    if (EmptyRect(&all))
      all = r;
    else
      UnionRect(&all, &r, &all);
  };
  for (const Piece& piece : fPieces) add(At(SizeOf(piece.port), piece.at));
  if (fImage)
    add(At({0, 0, static_cast<int16_t>(cairo_image_surface_get_height(fImage)),
            static_cast<int16_t>(cairo_image_surface_get_width(fImage))},
           fImageAt));
  return all;
}

void HostLayer::Damage() const {
  if (!fShown) return;
  Rect area = Bounds();
  // A negative inset grows the area by 13 on each side, which is how far the shadow reaches below
  // the layer; it reaches less far on the other sides.
  if (fShadow) InsetRect(&area, -kShadowWidth - kShadowDrop, -kShadowWidth - kShadowDrop);
  AddDamage(area);
}

void HostPresent(bool force) {
  Screen& screen = TheScreen();
  if (!screen.image) return;
  HostCompositor::CollectDamage();
  if (EmptyRgn(screen.damage.get())) return;
  // Returning here keeps the damage for a later call. A forced call or a running test clock skips
  // the wait.
  if (!force && HostMicrosecondsToPresent() > 0 && !TestClockIsOn()) return;

  const OwnedRegion whole = MakeRegion(screen.bounds);
  // InvertOverlay indexes the image directly, so boxes must not reach beyond the screen.
  SectRgn(screen.damage.get(), whole.get(), screen.damage.get());
  const std::span<const RegionBox> boxes = RegionBoxes(screen.damage.get());
  HostCompositor::Compose(boxes);
  // boxes is only a view, so the rectangles are copied out before the damage region is emptied.
  std::vector<Rect> changed;
  for (const RegionBox& box : boxes)
    changed.push_back({static_cast<int16_t>(box.top), static_cast<int16_t>(box.left),
                       static_cast<int16_t>(box.bottom), static_cast<int16_t>(box.right)});
  SetEmptyRgn(screen.damage.get());
  Microseconds(&screen.lastFrame);
  HostShow(reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(screen.image)),
           screen.bounds.right, screen.bounds.bottom, changed);
}

// Tests the whole bounding rectangle, so gaps between a layer's pieces count as hits but its
// shadow does not.
bool HostPointsAtOwnLayer(Point mouse) {
  const std::vector<HostLayer*>& layers = TheScreen().layers;
  return std::any_of(layers.begin(), layers.end(), [mouse](const HostLayer* layer) {
    const Rect bounds = layer->Bounds();
    return layer->Order() >= kMenuBarBand && layer->Order() != kDragBand && layer->IsShown() &&
           PtInRect(mouse, &bounds);
  });
}

// INT64_MAX means nothing is waiting. Otherwise a frame shown 3000 microseconds ago gives 5000,
// and one shown 9000 ago gives 0. Only damage already collected is seen.
int64_t HostMicrosecondsToPresent() {
  Screen& screen = TheScreen();
  if (EmptyRgn(screen.damage.get())) return INT64_MAX;
  uint64_t now;
  Microseconds(&now);
  return std::max<int64_t>(kFrameMicroseconds - static_cast<int64_t>(now - screen.lastFrame), 0);
}

uint32_t HostLastDrawing() { return TheScreen().lastDrawing; }
Rect HostScreenBounds() { return TheScreen().bounds; }

// Presents first so that the pixels are up to date. The map points into the live screen image, so
// it is valid only until the next HostScreenResized, which must also have run once before this
// call.
PixMap HostScreenPixels(const Rect* part) {
  HostPresent(true);
  const Screen& screen = TheScreen();
  PixMap map{};
  map.bounds = screen.bounds;
  if (part) SectRect(part, &screen.bounds, &map.bounds);
  const int stride = cairo_image_surface_get_stride(screen.image);
  // The base address moves to the part's top left pixel while rowBytes stays that of the full
  // screen: top 10, left 20 gives 10 * stride + 80 bytes.
  map.baseAddr = reinterpret_cast<char*>(cairo_image_surface_get_data(screen.image)) +
                 map.bounds.top * stride + map.bounds.left * 4;
  map.rowBytes = static_cast<int16_t>(stride | kPixMapFlag);
  map.pixelType = 16;
  map.pixelSize = 32;
  map.cmpCount = 3;
  map.cmpSize = 8;
  return map;
}

void HostNeedsRedraw() { AddDamage(TheScreen().bounds); }

// The new bounds must be set before HostNeedsRedraw, which damages exactly that area. On the first
// call, old is the empty rectangle.
void HostScreenResized(int16_t width, int16_t height) {
  Screen& screen = TheScreen();
  const Rect old = screen.bounds;
  screen.bounds = {0, 0, height, width};
  if (screen.image) cairo_surface_destroy(screen.image);
  screen.image = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height);
  DrawSetScreens(std::span(&screen.bounds, 1));
  DrawSetPresenter([] { HostPresent(true); });
  HostNeedsRedraw();
  UiScreenChanged(old, screen.bounds);
}

}  // namespace zv
