// The compositor: lays windows, menus and drag images over each other.
#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "platform/base/clock.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/fine_pixels.h"
#include "platform/ui/ui_display.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_window_list.h"

namespace zv {
namespace {

// At most 125 frames a second, unless a frame is forced.
constexpr uint64_t kFrameMicroseconds = 8000;
constexpr uint32_t kDesktopColor = 0xA4ABB3;  // outlines invert it
constexpr int kShadowWidth = 10;
constexpr int kShadowDrop = 3;

// The state of the compositor. Bounds, damage and layers count in points, the image in pixels:
// each point is a square of DrawFineness() pixels a side. `lastFrame` and `heldUntil` are
// microseconds, `lastDrawing` is ticks; a `heldUntil` of 0 means that no frame is held.
struct Screen {
  cairo_surface_t* image = nullptr;
  Rect bounds{};
  // Not owned: each layer enters itself when it is made and leaves when it is destroyed.
  std::vector<HostLayer*> layers;  // back to front
  OwnedRegion damage = MakeRegion();
  const BitMap* overlay = nullptr;  // what free ports show now
  uint64_t lastFrame = 0, heldUntil = 0;
  uint32_t lastDrawing = 0;
};

Screen& TheScreen() {
  static auto* screen = new Screen;  // outlives every layer
  return *screen;
}

void AddDamage(const Rect& area) {
  if (EmptyRect(&area)) return;
  const OwnedRegion region = MakeRegion(area);
  Screen& screen = TheScreen();
  UnionRgn(screen.damage.get(), region.get(), screen.damage.get());
  screen.lastDrawing = TickCount();
}

Rect SizeOf(CGrafPtr port) {
  const Rect& map = (*port->map)->bounds;
  return {0, 0, static_cast<int16_t>(map.bottom - map.top),
          static_cast<int16_t>(map.right - map.left)};
}

Rect At(Rect size, Point place) {
  OffsetRect(&size, place.h, place.v);
  return size;
}

// In points, though it may have more pixels.
cairo_surface_t* SurfaceOver(CGrafPtr port) {
  // The surface borrows the port's pixels without copying them, so it must be gone before they
  // are.
  const Rect size = SizeOf(port);
  const PixMap& map = DrawShownPixels(port, size);
  const int width = map.bounds.right - map.bounds.left;
  cairo_surface_t* surface = cairo_image_surface_create_for_data(
      reinterpret_cast<unsigned char*>(map.baseAddr), CAIRO_FORMAT_RGB24, width,
      map.bounds.bottom - map.bounds.top, RowBytesOf(map));
  // A port 100 points wide with 200 pixels in a row gives 2. The inner max prevents a division by
  // 0 for an empty port, the outer one a scale of 0.
  const int scale = std::max(width / std::max<int>(size.right, 1), 1);
  cairo_surface_set_device_scale(surface, scale, scale);
  return surface;
}

// Of pixels, not points.
uint32_t* ScreenRow(int v) {
  cairo_surface_t* image = TheScreen().image;
  return reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(image) +
                                     static_cast<ptrdiff_t>(v) *
                                         cairo_image_surface_get_stride(image));
}

RegionBox InPixels(const RegionBox& box) {
  // With a fineness of 2, points 10 to 15 become pixels 20 to 30; right and bottom stay exclusive.
  const int fineness = DrawFineness();
  return {box.left * fineness, box.top * fineness, box.right * fineness, box.bottom * fineness};
}

void FillBoxes(RgnHandle region, uint32_t color) {
  for (const RegionBox& points : RegionBoxes(region)) {
    const RegionBox box = InPixels(points);
    for (int v = box.top; v < box.bottom; ++v)
      std::fill(ScreenRow(v) + box.left, ScreenRow(v) + box.right, color);
  }
}

// The pixels of a port whose top left lies at the place.
void CopyBoxes(RgnHandle region, CGrafPtr port, Point at) {
  // The region is in screen points; shifted by the port's place, its bounds name the part of the
  // port that is needed. Nothing is clipped here: the region must lie within both the port and the
  // screen.
  Rect area;
  GetRegionBounds(region, &area);
  OffsetRect(&area, -at.h, -at.v);
  const PixMap& map = DrawShownPixels(port, area);
  const int fineness = DrawFineness();
  for (const RegionBox& points : RegionBoxes(region)) {
    const RegionBox box = InPixels(points);
    for (int v = box.top; v < box.bottom; ++v) {
      const char* row =
          map.baseAddr + static_cast<ptrdiff_t>(v - at.v * fineness) * RowBytesOf(map);
      // With a fineness of 2 and a port at h 100, pixel 220 of the screen comes from pixel 20 of
      // the port's row.
      const auto* from = reinterpret_cast<const uint32_t*>(row) + (box.left - at.h * fineness);
      std::copy_n(from, box.right - box.left, ScreenRow(v) + box.left);
    }
  }
}

// How far a point lies outside the rectangle: 0 inside, 1 beside its outermost pixels.
int DistanceFrom(const Rect& r, int h, int v) {
  // The larger of the two directions counts, so the pixel diagonally off a corner is at 1 as well.
  // For left 10 and right 20, h 19 gives 0, and both 9 and 20 give 1.
  return std::max({0, r.left - h, h - (r.right - 1), r.top - v, v - (r.bottom - 1)});
}

// What is left of the light, of 256, by the distance from the lowered rectangle; and beside the
// window itself.
struct ShadowLight {
  uint32_t soft[kShadowWidth + 1], edge[kShadowWidth + 1];
};
constexpr ShadowLight kShadowLight = [] {
  constexpr double kDarkest = 0.16, kEdge = 0.25;
  ShadowLight light{};
  for (int i = 0; i <= kShadowWidth; ++i) {
    // Falls from 1 at the window to 0 at the shadow's end, and squared below, so that the shadow
    // fades out gently. Distance 0 gives 215 of 256, distance 5 gives 245, distance 10 the full
    // 256; at the edge, distance 0 gives 161.
    const double near = 1 - i / static_cast<double>(kShadowWidth);
    const double soft = 1 - kDarkest * near * near;
    light.soft[i] = static_cast<uint32_t>(soft * 256);
    light.edge[i] = static_cast<uint32_t>(soft * (1 - kEdge) * 256);
  }
  return light;
}();

// A thin edge all round, and a soft shadow below it.
void ShadeBoxes(RgnHandle region, const Rect& r) {
  // Three points down. The distance to this rectangle sets the shadow, so it reaches further below
  // the window than above it; the edge goes by the window's own rectangle and is the same all
  // round.
  const Rect lower = At(r, {kShadowDrop, 0});
  const int fineness = DrawFineness();
  for (const RegionBox& box : RegionBoxes(region))
    for (int row = box.top * fineness; row < box.bottom * fineness; ++row) {
      uint32_t* pixel = ScreenRow(row) + box.left * fineness;
      for (int h = box.left, v = row / fineness; h < box.right; ++h) {
        const bool beside = DistanceFrom(r, h, v) == 1;
        const int distance = std::min(DistanceFrom(lower, h, v), kShadowWidth);
        const uint32_t light = (beside ? kShadowLight.edge : kShadowLight.soft)[distance];
        // Red and blue are multiplied together and green apart, so that no product runs into the
        // next channel: 0xFF00FF * 256 still fits in 32 bits. A channel of 200 at light 215
        // becomes 167.
        for (int i = 0; i < fineness; ++i, ++pixel)
          *pixel = ((*pixel & 0xFF00FF) * light >> 8 & 0xFF00FF) |
                   ((*pixel & 0x00FF00) * light >> 8 & 0x00FF00);
      }
    }
}

// What free ports drew in exclusive-or mode lies above all layers and inverts them.
void InvertOverlay(const RegionBox& box) {
  // The overlay has one bit for each point, which inverts a whole square of pixels. Inverting
  // twice would undo it, so this relies on boxes that don't overlap and on pixels that were
  // composed just before.
  const BitMap* overlay = TheScreen().overlay;
  if (!overlay) return;
  const Rect& o = overlay->bounds;
  const int fineness = DrawFineness();
  // Cut to the overlay; if nothing is left, the loops don't run.
  const int left = std::max<int>(box.left, o.left), right = std::min<int>(box.right, o.right);
  const int top = std::max<int>(box.top, o.top), bottom = std::min<int>(box.bottom, o.bottom);
  for (int pixelRow = top * fineness; pixelRow < bottom * fineness; ++pixelRow) {
    uint32_t* pixels = ScreenRow(pixelRow);
    const auto* row = reinterpret_cast<const uint8_t*>(overlay->baseAddr) +
                      static_cast<ptrdiff_t>(pixelRow / fineness - o.top) * RowBytesOf(*overlay);
    for (int h = left; h < right; ++h) {
      const int bit = h - o.left;
      // The highest bit is the leftmost point: index 10 is 0x20 of the second byte. If that byte
      // is 0, h moves to index 15 and the loop goes on at 16.
      if (row[bit >> 3] & 0x80 >> (bit & 7))
        for (int i = 0; i < fineness; ++i) pixels[h * fineness + i] ^= kPixelMask;
      else if (!row[bit >> 3])
        h = o.left + (bit | 7);  // on to the next byte
    }
  }
}

}  // namespace

// The steps of a frame: CollectDamage gathers what changed, then Compose divides the damage among
// the layers from front to back and paints them from back to front.
struct HostCompositor {
  static void CollectDamage() {
    const OwnedRegion dirty = MakeRegion();
    Screen& screen = TheScreen();
    for (HostLayer* layer : screen.layers) {
      for (const HostLayer::Piece& piece : layer->fPieces) {
        // Hidden layers are asked too, but their answer is dropped: Show damages the whole layer
        // when it appears. The region is reused and shifted in place, so each call must replace
        // what it held.
        DrawTakeDirty(piece.port, dirty.get());
        if (EmptyRgn(dirty.get()) || !layer->fShown) continue;
        // From the port's points to those of the screen.
        OffsetRgn(dirty.get(), piece.at.h, piece.at.v);
        UnionRgn(screen.damage.get(), dirty.get(), screen.damage.get());
        screen.lastDrawing = TickCount();
      }
    }
    DrawTakeOverlayDirty(dirty.get());
    if (EmptyRgn(dirty.get())) return;
    screen.overlay = DrawOverlay();
    UnionRgn(screen.damage.get(), dirty.get(), screen.damage.get());
    screen.lastDrawing = TickCount();
  }

  // What shows of a layer in the damaged part of the screen.
  struct View {
    const HostLayer* layer;
    OwnedRegion pixels, shadow;
  };

  static OwnedRegion AreaOf(const HostLayer& layer) {
    // Pieces alone decide the area if there are any, and the image is then cut to them. A layer of
    // just an image takes the image's rectangle.
    if (layer.fPieces.empty()) return MakeRegion(layer.Bounds());
    OwnedRegion area = MakeRegion();
    for (const HostLayer::Piece& piece : layer.fPieces)
      UnionRgn(area.get(), MakeRegion(At(SizeOf(piece.port), piece.at)).get(), area.get());
    return area;
  }

  // Takes from `open` what the layer covers.
  static View ViewOf(const HostLayer& layer, RgnHandle open) {
    const OwnedRegion area = AreaOf(layer);
    View view{&layer, MakeRegion(), MakeRegion()};
    SectRgn(open, area.get(), view.pixels.get());
    if (layer.fShadow) {
      // The layer's own area is taken out, so a shadow never darkens the layer that casts it.
      const OwnedRegion shaded = MakeRegion(layer.WithShadow());
      DiffRgn(shaded.get(), area.get(), shaded.get());
      SectRgn(open, shaded.get(), view.shadow.get());
    }
    // Covered parts needn't be painted further back. Translucent layers, those of just an image,
    // and shadows leave `open` as it is, because what lies below shows through them.
    if (layer.fAlpha >= 1 && !layer.fPieces.empty()) DiffRgn(open, area.get(), open);
    return view;
  }

  static void DrawPieces(cairo_t* cr, const HostLayer& layer) {
    for (const HostLayer::Piece& piece : layer.fPieces) {
      cairo_surface_t* pixels = SurfaceOver(piece.port);
      cairo_set_source_surface(cr, pixels, piece.at.h, piece.at.v);
      const Rect r = At(SizeOf(piece.port), piece.at);
      cairo_rectangle(cr, r.left, r.top, r.right - r.left, r.bottom - r.top);
      cairo_fill(cr);
      // Drops our reference; cairo holds its own for as long as the surface is its source.
      cairo_surface_destroy(pixels);
    }
  }

  static void DrawImage(cairo_t* cr, const HostLayer& layer) {
    if (!layer.fImage) return;
    cairo_set_source_surface(cr, layer.fImage, layer.fImageAt.h, layer.fImageAt.v);
    cairo_paint(cr);
  }

  // Mixes what `draw` paints with the pixels below.
  template <class Draw>
  static void Blend(RgnHandle area, double alpha, const Draw& draw) {
    if (EmptyRgn(area)) return;
    // The other steps write to the image's memory directly. Cairo must be told of that before it
    // draws, and flushed afterwards, before they write again.
    cairo_surface_mark_dirty(TheScreen().image);
    cairo_t* cr = cairo_create(TheScreen().image);
    for (const RegionBox& box : RegionBoxes(area))
      cairo_rectangle(cr, box.left, box.top, box.right - box.left, box.bottom - box.top);
    cairo_clip(cr);
    // Pieces and image are first laid over each other at full strength, and the result is mixed in
    // once. With the alpha applied to each of them, the pieces would shine through the image.
    cairo_push_group(cr);
    draw(cr);
    cairo_pop_group_to_source(cr);
    cairo_paint_with_alpha(cr, alpha);
    cairo_destroy(cr);
    cairo_surface_flush(TheScreen().image);
  }

  static void Draw(const View& view) {
    const HostLayer& layer = *view.layer;
    ShadeBoxes(view.shadow.get(), layer.Bounds());
    // Often just the shadow of a layer lies in the damage.
    if (EmptyRgn(view.pixels.get())) return;
    if (layer.fAlpha < 1) {
      return Blend(view.pixels.get(), layer.fAlpha, [&layer](cairo_t* cr) {
        DrawPieces(cr, layer);
        DrawImage(cr, layer);
      });
    }
    // An opaque layer needs no mixing, so its pixels are copied. Where pieces overlap, the later
    // one wins.
    for (const HostLayer::Piece& piece : layer.fPieces) {
      const OwnedRegion part = MakeRegion(At(SizeOf(piece.port), piece.at));
      SectRgn(part.get(), view.pixels.get(), part.get());
      CopyBoxes(part.get(), piece.port, piece.at);
    }
    // The image may have transparent dots, so it goes through cairo even on an opaque layer.
    const OwnedRegion over = MakeRegion(layer.ImageBounds());
    SectRgn(over.get(), view.pixels.get(), over.get());
    Blend(over.get(), 1, [&layer](cairo_t* cr) { DrawImage(cr, layer); });
  }

  static void Compose(RgnHandle damage) {
    // The part of the damage that no opaque layer has covered yet. Once it is empty, the layers
    // further back can't show and the walk ends.
    const OwnedRegion open = MakeRegion();
    CopyRgn(damage, open.get());
    std::vector<View> views;  // front to back
    const auto& layers = TheScreen().layers;
    for (auto layer = layers.rbegin(); layer != layers.rend() && !EmptyRgn(open.get()); ++layer) {
      // A rough test with the margin for a shadow, whether or not the layer has one; ViewOf finds
      // the exact parts.
      const Rect area = (*layer)->WithShadow();
      if ((*layer)->fShown && RectInRgn(&area, open.get()))
        views.push_back(ViewOf(**layer, open.get()));
    }
    // What is left after the walk has no opaque layer over it. It must be filled first, as
    // translucent layers and shadows mix with it.
    FillBoxes(open.get(), kDesktopColor);
    for (auto view = views.rbegin(); view != views.rend(); ++view) Draw(*view);
    for (const RegionBox& box : RegionBoxes(damage)) InvertOverlay(box);
  }

  static void Sort() {
    auto& layers = TheScreen().layers;
    // Stable, so layers of equal order keep their turn, and a new one, added at the end, lies in
    // front of its equals.
    std::stable_sort(layers.begin(), layers.end(),
                     [](const HostLayer* a, const HostLayer* b) { return a->fOrder < b->fOrder; });
  }
};

HostLayer::HostLayer(int32_t order, double alpha) : fOrder(order), fAlpha(alpha) {
  TheScreen().layers.push_back(this);
  HostCompositor::Sort();
}

HostLayer::~HostLayer() {
  // Damages the place while the layer still has its contents, so that the next frame shows what
  // lay behind.
  Show(false);
  std::erase(TheScreen().layers, this);
  if (fImage) cairo_surface_destroy(fImage);
}

void HostLayer::SetPieces(std::vector<Piece> pieces) {
  // Damaged before and after, since the old and the new pieces may cover different places.
  Damage();
  fPieces = std::move(pieces);
  Damage();
}

void HostLayer::SetImage(cairo_surface_t* image, Point at) {
  Damage();
  // Referenced before the old one is released: if both are the same image, it would otherwise be
  // freed in between.
  if (image) cairo_surface_reference(image);
  if (fImage) cairo_surface_destroy(fImage);
  fImage = image;
  fImageAt = at;
  Damage();
}

void HostLayer::SetOrder(int32_t order) {
  if (order == fOrder) return;
  fOrder = order;
  HostCompositor::Sort();
  // Once is enough, as the area stays the same.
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

void HostLayer::Show(bool shown) {
  if (shown == fShown) return;
  // Damage does nothing for a hidden layer, so of the two calls just the one on the shown side
  // takes effect.
  Damage();
  fShown = shown;
  Damage();
}

Rect HostLayer::ImageBounds() const {
  if (!fImage) return {};
  const Point size = SurfaceSizeOf(fImage);
  return At({0, 0, size.v, size.h}, fImageAt);
}

Rect HostLayer::Bounds() const {
  Rect all{};
  // Empty rectangles are left out, because their corner would stretch the union.
  const auto add = [&all](const Rect& r) {
    if (EmptyRect(&all))
      all = r;
    else if (!EmptyRect(&r))
      UnionRect(&all, &r, &all);
  };
  for (const Piece& piece : fPieces) add(At(SizeOf(piece.port), piece.at));
  add(ImageBounds());
  return all;
}

void HostLayer::Damage() const {
  if (fShown) AddDamage(fShadow ? WithShadow() : Bounds());
}

Rect HostLayer::WithShadow() const {
  Rect area = Bounds();
  // 13 points on each side. The bottom needs the most, where the lowered shadow ends; one margin
  // serves for all four.
  InsetRect(&area, -kShadowWidth - kShadowDrop, -kShadowWidth - kShadowDrop);
  return area;
}

void HostPresent(bool force) {
  Screen& screen = TheScreen();
  if (!screen.image) return;
  HostCompositor::CollectDamage();
  if (EmptyRgn(screen.damage.get())) return;
  // The damage is kept, and a later call shows it together with what has been added by then.
  if (!force && HostMicrosecondsToPresent() > 0 && !TestClockIsOn()) return;

  const OwnedRegion whole = MakeRegion(screen.bounds);
  // The drawing steps write to the image's memory without clipping, so nothing outside the screen
  // may remain in the region.
  SectRgn(screen.damage.get(), whole.get(), screen.damage.get());
  // A view into the region, so it has to be copied to `changed` before the region is emptied.
  const std::span<const RegionBox> boxes = RegionBoxes(screen.damage.get());
  HostCompositor::Compose(screen.damage.get());
  std::vector<Rect> changed;
  for (const RegionBox& box : boxes)
    changed.push_back({static_cast<int16_t>(box.top), static_cast<int16_t>(box.left),
                       static_cast<int16_t>(box.bottom), static_cast<int16_t>(box.right)});
  SetEmptyRgn(screen.damage.get());
  Microseconds(&screen.lastFrame);
  screen.heldUntil = 0;
  HostShow(reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(screen.image)),
           screen.bounds.right, screen.bounds.bottom, changed);
}

bool HostPointsAtOwnLayer(Point mouse) {
  const std::vector<HostLayer*>& layers = TheScreen().layers;
  return std::any_of(layers.begin(), layers.end(), [mouse](const HostLayer* layer) {
    const Rect bounds = layer->Bounds();
    return layer->Order() >= kMenuBarBand && layer->Order() != kDragBand && layer->IsShown() &&
           PtInRect(mouse, &bounds);
  });
}

int64_t HostMicrosecondsToPresent() {
  Screen& screen = TheScreen();
  // Knows just the damage collected so far, which is why HostPresent collects before it asks. The
  // largest value means that nothing waits to be shown, 0 that a frame is due.
  if (EmptyRgn(screen.damage.get())) return INT64_MAX;
  uint64_t now;
  Microseconds(&now);
  // With the last frame at 100000 and the time at 103000, 5000 are left; a hold until 150000 makes
  // that 47000.
  const uint64_t next = std::max(screen.lastFrame + kFrameMicroseconds, screen.heldUntil);
  return next > now ? static_cast<int64_t>(next - now) : 0;
}

void HostHoldFrames(bool hold) {
  constexpr uint64_t kLongestHold = 50'000;
  uint64_t& until = TheScreen().heldUntil;
  if (!hold) until = 0;
  // Holding again doesn't prolong a hold: the 50 milliseconds count from the first call, until a
  // frame is shown or the hold is released.
  if (!hold || until != 0) return;
  Microseconds(&until);
  until += kLongestHold;
}

uint32_t HostLastDrawing() { return TheScreen().lastDrawing; }
Rect HostScreenBounds() { return TheScreen().bounds; }

PixMap HostScreenPixels(const Rect* part) {
  // Forced, so that the pixels are up to date. The answer points into the screen's image without a
  // copy: later frames change it, and a resize frees it.
  HostPresent(true);
  const Screen& screen = TheScreen();
  PixMap map{};
  map.bounds = screen.bounds;
  if (part) SectRect(part, &screen.bounds, &map.bounds);
  map.bounds = PointGrid{{}, DrawFineness()}.At(map.bounds);
  // Starts at the part's top left, while the row length below stays that of the whole image.
  map.baseAddr = reinterpret_cast<char*>(ScreenRow(map.bounds.top) + map.bounds.left);
  SetRowBytes(map, cairo_image_surface_get_stride(screen.image));
  map.pixelType = 16;
  map.pixelSize = 32;
  map.cmpCount = 3;
  map.cmpSize = 8;
  return map;
}

void HostNeedsRedraw() { AddDamage(TheScreen().bounds); }

void HostScreenResized(int16_t width, int16_t height) {
  Screen& screen = TheScreen();
  const Rect old = screen.bounds;
  screen.bounds = {0, 0, height, width};
  if (screen.image) cairo_surface_destroy(screen.image);
  const int fineness = FinenessFor(HostPixelsOfPoint());
  // Set before the image is made: InPixels multiplies by this value to find places in the image,
  // so the two must agree.
  DrawSetFineness(fineness);
  screen.image =
      cairo_image_surface_create(CAIRO_FORMAT_RGB24, width * fineness, height * fineness);
  // Lets cairo draw in points, while ScreenRow counts pixels.
  cairo_surface_set_device_scale(screen.image, fineness, fineness);
  DrawSetScreens(std::span(&screen.bounds, 1));
  // Fetched after the screens are set, so that it fits the new bounds.
  screen.overlay = DrawOverlay();
  DrawSetPresenter([] { HostPresent(true); });
  HostNeedsRedraw();
  // Comes last, so that whoever reacts to it finds the new bounds and image in place.
  UiScreenChanged(old, screen.bounds);
}

}  // namespace zv
