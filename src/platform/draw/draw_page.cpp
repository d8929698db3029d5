// Drawing on printed pages: the same operations as on pixels, as vectors.
#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/base/bytes.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_vectors.h"

namespace zv {
namespace {

// What is drawn between two comments is turned around a point, as a whole.
struct PageTurn {
  double centreH = 0, centreV = 0;
  double radians = 0;  // clockwise
  OwnedRegion outer;   // the clip from before, which isn't turned; null: it hasn't begun
};
enum TurnComment { kTurnBegins = 200, kTurnEnds = 201, kTurnCentre = 202 };

constexpr uint32_t kClear = 0;  // leaves what is on the page

uint32_t Opaque(uint32_t color) { return 0xFF000000 | color; }

uint32_t Translucent(uint32_t color, const RGBColor& op) {
  // The mean of the three 16-bit weights, cut to 8 bits: 0x8000 in each gives 128. The channels
  // are multiplied by it because cairo's ARGB32 pixels are premultiplied.
  const uint32_t alpha = (op.red + op.green + op.blue) / 3 >> 8;
  uint32_t pixel = alpha << 24;
  for (int shift : {0, 8, 16}) pixel |= (color >> shift & 0xFF) * alpha / 255 << shift;
  return pixel;
}

// Blending stands for what the modes do with the bits of pixels that are there.
cairo_operator_t OperatorOf(const Ink& ink) {
  if (ink.swapsHighlight || ink.mode == kHighlight) return CAIRO_OPERATOR_MULTIPLY;
  // Must agree with PagePixel, which supplies the pixel that leaves the page alone under each
  // operator: white for MULTIPLY, black for DIFFERENCE and SCREEN, clear for OVER.
  switch (ink.mode < 8 ? ink.mode & 3 : ink.mode) {
    case kSrcOr: return ink.twoColour ? CAIRO_OPERATOR_OVER : CAIRO_OPERATOR_MULTIPLY;
    case kSrcXor: return CAIRO_OPERATOR_DIFFERENCE;
    case kSrcBic: return ink.twoColour ? CAIRO_OPERATOR_OVER : CAIRO_OPERATOR_SCREEN;
    case kAddMax: return CAIRO_OPERATOR_LIGHTEN;
    case kAddMin: return CAIRO_OPERATOR_DARKEN;
    default: return CAIRO_OPERATOR_OVER;
  }
}

// What a source pixel becomes for that operator, premultiplied.
uint32_t PagePixel(uint32_t source, const Ink& ink) {
  source &= kPixelMask;
  // Modes 4 to 7 take the inverted source, as in CopyRowBits.
  if (ink.mode < 8 && ink.mode >= 4) source ^= kPixelMask;
  // All ones for black, 0 for white. A two-colour source has just these two, so `key` tells
  // foreground from background.
  const uint32_t key = ~source & kPixelMask;
  if (ink.swapsHighlight || ink.mode == kHighlight) return key ? Opaque(ink.highlight) : kClear;
  // The mean of both colours. Masking with 0x7F keeps a channel's lowest bit from sliding into the
  // next one: black on white gives 0x7F7F7F.
  if (ink.mode == kGreyText)
    return key ? Opaque((ink.fore >> 1 & 0x7F7F7F) + (ink.back >> 1 & 0x7F7F7F)) : kClear;
  if (ink.mode < 8) {
    // Black becomes the foreground colour and white the background one; black on white leaves a
    // coloured source as it was.
    const uint32_t colored = (key & ink.fore) | (source & ink.back);
    switch (ink.mode & 3) {
      case kSrcCopy: return Opaque(colored);
      case kSrcOr:
        if (ink.twoColour) return key ? Opaque(ink.fore) : kClear;
        // White stays white, which MULTIPLY ignores, and black becomes the foreground colour.
        return Opaque(source | (key & ink.fore));
      // A black source turns white here, and the difference to white inverts the page; a white
      // source turns black and changes nothing.
      case kSrcXor: return Opaque(key);
      default:
        if (ink.twoColour) return key ? Opaque(ink.back) : kClear;
        // White becomes black, which SCREEN ignores.
        return Opaque(key & ink.back);
    }
  }
  const uint32_t color = !ink.twoColour ? source : key ? ink.fore : ink.back;
  if (ink.mode == kBlend) return Translucent(color, ink.op);
  // Pixels in the background colour are left out in transparent mode.
  return ink.mode == kTransparent && color == ink.back ? kClear : Opaque(color);
}

struct SurfaceDeleter {
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};
using Surface = std::unique_ptr<cairo_surface_t, SurfaceDeleter>;

// `pixelAt` (column, row) gives the pixels of a new image.
template <class PixelAt>
Surface MakeSurface(int width, int height, PixelAt pixelAt) {
  // If cairo can't make the image, its data pointer is null and the loop doesn't run.
  Surface surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
  unsigned char* row = cairo_image_surface_get_data(surface.get());
  for (int y = 0; row && y < height; ++y, row += cairo_image_surface_get_stride(surface.get()))
    for (int x = 0; x < width; ++x) reinterpret_cast<uint32_t*>(row)[x] = pixelAt(x, y);
  // Cairo has to be told about pixels that were written past it.
  cairo_surface_mark_dirty(surface.get());
  return surface;
}

// Documents hold equal images once, such as the logo on every page.
void ShareInDocument(cairo_surface_t* image) {
  const size_t size =
      size_t{1} * cairo_image_surface_get_stride(image) * cairo_image_surface_get_height(image);
  const std::string_view pixels(reinterpret_cast<char*>(cairo_image_surface_get_data(image)), size);
  // The same size and hash give the same id, by which cairo's document surfaces recognise an image
  // they already hold. Cairo keeps the string with the surface and deletes it through the
  // callback.
  auto* id = new std::string(std::to_string(size) + ' ' +
                             std::to_string(std::hash<std::string_view>()(pixels)));
  cairo_surface_set_mime_data(
      image, CAIRO_MIME_TYPE_UNIQUE_ID, reinterpret_cast<const unsigned char*>(id->data()),
      id->size(), [](void* made) { delete static_cast<std::string*>(made); }, id);
}

using Box = VectorBox;

Box BoxOf(const Rect& r) {
  return {double(r.left), double(r.top), double(r.right), double(r.bottom)};
}

void AddRegion(cairo_t* page, RgnHandle region) {
  for (const RegionBox& b : RegionBoxes(region))
    cairo_rectangle(page, b.left, b.top, b.right - b.left, b.bottom - b.top);
}

// The pen rectangle swept from one point to the other.
void AddLine(cairo_t* page, Point from, Point to, double penWidth, double penHeight) {
  // With the upper end first, the six corners run clockwise for lines to either side. Overlapping
  // lines of a polygon then add up under the winding rule. From (0, 0) to (10, 20) with a 2 x 2
  // pen they are (0, 0), (2, 0), (12, 20), (12, 22), (10, 22), (0, 2).
  if (to.v < from.v) std::swap(from, to);
  const double x0 = from.h, y0 = from.v, x1 = to.h, y1 = to.v;
  const bool falls = x1 >= x0;
  cairo_move_to(page, x0, y0);
  cairo_line_to(page, x0 + penWidth, y0);
  if (falls) cairo_line_to(page, x1 + penWidth, y1);
  if (!falls) cairo_line_to(page, x0 + penWidth, y0 + penHeight);
  cairo_line_to(page, x1 + penWidth, y1 + penHeight);
  cairo_line_to(page, x1, y1 + penHeight);
  cairo_line_to(page, falls ? x0 : x1, falls ? y0 + penHeight : y1);
  cairo_close_path(page);
}

Rect SweptBox(Point from, Point to, double penWidth, double penHeight) {
  // A broken pen size is rounded up so that the box holds the whole line: 10 with a pen of 1.5
  // ends at 12. The limit keeps the result within 16 bits.
  const auto end = [](int16_t place, double pen) {
    return static_cast<int16_t>(std::min(place + std::ceil(pen), 32767.0));
  };
  return {std::min(from.v, to.v), std::min(from.h, to.h), end(std::max(from.v, to.v), penHeight),
          end(std::max(from.h, to.h), penWidth)};
}

// The outline of a shape whose sides are moved in; false when nothing is left.
bool AddShape(cairo_t* page, const DrawShape& shape, double insetWidth, double insetHeight) {
  Box box = BoxOf(shape.box);
  box = {box.left + insetWidth, box.top + insetHeight, box.right - insetWidth,
         box.bottom - insetHeight};
  if (box.IsEmpty()) return false;
  switch (shape.kind) {
    case DrawShape::rect:
      cairo_rectangle(page, box.left, box.top, box.Width(), box.Height());
      break;
    case DrawShape::roundRect:
      // Corner ovals lose the inset at both ends, as in InsetShape.
      AddRoundRect(page, box, shape.ovalWidth - 2 * insetWidth, shape.ovalHeight - 2 * insetHeight);
      break;
    default:
      // Without a new sub-path cairo would draw a line from the last point to the start of the
      // arc.
      cairo_new_sub_path(page);
      AddOvalPart(page, box, 0, 360);
      cairo_close_path(page);
  }
  return true;
}

void AddWedge(cairo_t* page, const DrawShape& arc) {
  const Box box = BoxOf(arc.box);
  if (box.IsEmpty()) return;
  // Starting at the centre lets cairo add the first side itself, and closing the path adds the
  // other.
  cairo_move_to(page, (box.left + box.right) / 2, (box.top + box.bottom) / 2);
  AddOvalPart(page, box, arc.start, arc.start + arc.extent);
  cairo_close_path(page);
}

void AddRing(cairo_t* page, const DrawShape& arc, double penWidth, double penHeight) {
  const Box box = BoxOf(arc.box), inner{box.left + penWidth, box.top + penHeight,
                                        box.right - penWidth, box.bottom - penHeight};
  // When the pen fills the whole box there is no hole, and the frame is the full wedge.
  if (inner.IsEmpty()) return AddWedge(page, arc);
  cairo_new_sub_path(page);
  AddOvalPart(page, box, arc.start, arc.start + arc.extent);
  // The inner arc runs backwards, so the two arcs and the joins between their ends enclose the
  // band alone. The straight sides of the wedge get no frame.
  AddOvalPart(page, inner, arc.start + arc.extent, arc.start);
  cairo_close_path(page);
}

bool IsWholeTurn(const DrawShape& arc) { return std::abs(arc.extent) >= 360; }

void AddFilled(cairo_t* page, const DrawShape& shape) {
  if (shape.kind == DrawShape::region) {
    AddRegion(page, shape.rgn);
  } else if (shape.kind == DrawShape::polygon) {
    // With no current point cairo_line_to acts as a move, so the first point opens the path. That
    // needs an empty path, which the clipping in DrawOnPage leaves behind.
    for (const Point& p : PolygonPoints(shape.poly)) cairo_line_to(page, p.h, p.v);
    cairo_close_path(page);
  } else if (shape.kind == DrawShape::arc && !IsWholeTurn(shape)) {
    AddWedge(page, shape);
  } else {
    AddShape(page, shape, 0, 0);
  }
}

bool IsWhite(const Pattern& pattern, const Ink& ink) {
  const bool isEmpty = pattern == Pattern{};
  // An empty pattern shows the background colour and a solid one the foreground. Other operators
  // and patterns are ruled out, since their result isn't plain white.
  return (isEmpty || pattern == kSolid) && OperatorOf(ink) == CAIRO_OPERATOR_OVER &&
         PagePixel(isEmpty ? kPixelMask : 0, ink) == Opaque(kPixelMask);
}

bool IsBlankPaper(CGrafPtr port, const Rect& area) {
  const Rect& map = (*port->map)->bounds;
  Rect touched;
  SectRect(&area, &map, &touched);
  // The dirty region counts from the corner of the map, so the area is moved there first.
  OffsetRect(&touched, -map.left, -map.top);
  // A port without a dirty region never counts as blank, so its white fills are drawn.
  return port->dirty && !RectInRgn(&touched, port->dirty);
}

// The path lies within the box. White grounds of fields are left out where the paper is white.
template <class AddPath>
void FillPath(CGrafPtr port, const Rect& box, const Pattern& pattern, int mode,
              cairo_fill_rule_t rule, AddPath addPath) {
  const Ink ink = DrawPortInk(port, mode);
  // A skipped white fill isn't marked dirty either, so the paper stays blank for later ones.
  if (ink.mode == kModeNothing || (IsWhite(pattern, ink) && IsBlankPaper(port, box))) return;
  DrawOnPage(port, nullptr, [&](cairo_t* page) {
    SetCairoSource(page, pattern, ink);
    cairo_set_fill_rule(page, rule);
    addPath(page);
    cairo_fill(page);
  });
  // Later white fills over this box must now be drawn, or what lies here would show through.
  DrawMarkDirty(port, box);
}

class PageTarget : public DrawTarget {
 public:
  // Begins with the first centre or begin comment and lasts until the end comment or a new page
  // context. DrawOnPage applies it to each operation once `outer` is set.
  std::optional<PageTurn> turn;

  void Line(CGrafPtr port, Point from, Point to) override {
    // Smoothing may take the line over; if it declines, the line is drawn here as usual.
    if (port->smooth && DrawSmoothLine(port, from, to)) return;
    const double width = PenWidth(port), height = PenHeight(port);
    FillPath(port, SweptBox(from, to, width, height), port->penPat, port->penMode,
             CAIRO_FILL_RULE_WINDING,
             [&](cairo_t* page) { AddLine(page, from, to, width, height); });
  }

  void Shape(CGrafPtr port, GrafVerb verb, const DrawShape& shape) override {
    if (port->smooth && DrawSmoothShape(port, verb, shape)) return;
    const auto fill = [&](const Pattern& pattern, int mode) {
      // The box must enclose regions and polygons too, since the test for blank paper and the
      // dirty mark rely on it alone.
      FillPath(port, shape.box, pattern, mode, CAIRO_FILL_RULE_EVEN_ODD,
               [&](cairo_t* page) { AddFilled(page, shape); });
    };
    switch (verb) {
      case kVerbFrame: return Frame(port, shape);
      case kVerbPaint: return fill(port->penPat, port->penMode);
      case kVerbErase: return fill(port->backPat, kPatCopy);
      case kVerbInvert: return fill(kSolid, kPatXor);
      case kVerbFill: return fill(port->fillPat, kPatCopy);
    }
  }

  void Bits(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to, int mode,
            RgnHandle mask) override {
    Ink ink = DrawPortInk(port, mode);
    // Here the source decides, not the port: only a plain bit map has the two colours that
    // PagePixel treats separately.
    ink.twoColour = !IsPixMap(source);
    const DeepPixels pixels(source, from, DeepPixels::kRead);
    // May be a smaller part than `from`, so positions on the page are worked out from the
    // difference between the two.
    const Rect& held = pixels.Box();
    if (ink.mode == kModeNothing || EmptyRect(&held) || EmptyRect(&to)) return;
    const int width = held.right - held.left, height = held.bottom - held.top;
    const Surface image = MakeSurface(width, height, [&](int x, int y) {
      return PagePixel(*pixels.At(held.left + x, held.top + y), ink);
    });
    ShareInDocument(image.get());
    const double scaleH = double(to.right - to.left) / (from.right - from.left);
    const double scaleV = double(to.bottom - to.top) / (from.bottom - from.top);
    DrawOnPage(port, mask, [&](cairo_t* page) {
      // When 100 columns are drawn 200 wide and the held part starts at column 10, the image
      // begins 20 to the right of `to`.
      cairo_translate(page, to.left + (held.left - from.left) * scaleH,
                      to.top + (held.top - from.top) * scaleV);
      cairo_scale(page, scaleH, scaleV);
      cairo_set_operator(page, OperatorOf(ink));
      cairo_set_source_surface(page, image.get(), 0, 0);
      // At full size pixels stay as they are; scaled images keep cairo's smoothing filter.
      if (scaleH == 1 && scaleV == 1)
        cairo_pattern_set_filter(cairo_get_source(page), CAIRO_FILTER_NEAREST);
      cairo_rectangle(page, 0, 0, width, height);
      cairo_fill(page);
    });
    DrawMarkDirty(port, to);
  }

  void Comment(CGrafPtr port, int kind, int size, Handle data) override {
    // Turns need the target's own state, so they are tried first, and the other comments go on to
    // DrawObeyComment.
    if (!ObeyTurnComment(port, kind, size, data)) DrawObeyComment(port, kind, size, data);
  }

 private:
  bool ObeyTurnComment(CGrafPtr port, int kind, int size, Handle data) {
    if (kind == kTurnEnds) return turn.reset(), true;
    // Both comments must carry the two 32-bit numbers read below, though a begin uses just the
    // first. A shorter one is passed on as not handled.
    if ((kind != kTurnBegins && kind != kTurnCentre) || !data || size < 8) return false;
    ByteReader words(*data, static_cast<size_t>(size));
    const int32_t first = words.S32(), second = words.S32();
    // The centre may come before or after the begin; whichever is first creates the turn. Without
    // a centre it is the local origin.
    if (!turn) turn.emplace();
    if (kind == kTurnCentre) {  // from the pen on
      // Distances are in 1/65536, the vertical one first: 98304 means 1.5 below the pen.
      turn->centreV = port->pen.v + first / 65536.0;
      turn->centreH = port->pen.h + second / 65536.0;
    } else {
      turn->radians = first % 360 * M_PI / 180;
      // Kept from before the turn so that DrawOnPage can apply it upright; its presence also marks
      // the turn as begun.
      turn->outer = DrawDeviceClip(port, nullptr);
      // Turned drawing can land outside the boxes marked for it, so the whole page stops counting
      // as blank.
      DrawMarkDirty(port, port->bounds);
    }
    return true;
  }

  static double PenWidth(CGrafPtr port) { return port->penSize.h * port->lineScale; }
  static double PenHeight(CGrafPtr port) { return port->penSize.v * port->lineScale; }

  static void Frame(CGrafPtr port, const DrawShape& shape) {
    const double width = PenWidth(port), height = PenHeight(port);
    if (width <= 0 || height <= 0) return;
    const bool lines = shape.kind == DrawShape::polygon;
    const Rect& box = shape.box;
    // The pen hangs over the right and lower side of a polygon's box, while other frames stay
    // inside theirs.
    const Rect touched =
        lines ? SweptBox({box.top, box.left}, {box.bottom, box.right}, width, height) : box;
    FillPath(port, touched, port->penPat, port->penMode,
             lines ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD, [&](cairo_t* page) {
               if (lines) {
                 const std::vector<Point> points = PolygonPoints(shape.poly);
                 for (size_t i = 1; i < points.size(); ++i)
                   AddLine(page, points[i - 1], points[i], width, height);
               } else if (shape.kind == DrawShape::region) {
                 // Regions are framed in whole pixels by the pen size, without the line scale.
                 AddRegion(page, FrameArea(shape, port->penSize).get());
               } else if (shape.kind == DrawShape::arc && !IsWholeTurn(shape)) {
                 AddRing(page, shape, width, height);
               } else if (AddShape(page, shape, 0, 0)) {
                 AddShape(page, shape, width, height);
               }
             });
  }
};

// Only pages are drawn on as such.
PageTarget& TargetOf(CGrafPtr port) { return static_cast<PageTarget&>(*port->device); }

}  // namespace

void SetCairoSource(cairo_t* page, const Pattern& pattern, const Ink& ink) {
  cairo_set_operator(page, OperatorOf(ink));
  const bool isEmpty = pattern == Pattern{};
  // The pixel is premultiplied but cairo_set_source_rgba expects plain channels. For opaque and
  // clear pixels both are the same; blending would apply its alpha twice, so it takes the tile
  // below.
  if ((pattern == kSolid || isEmpty) && ink.mode != kBlend) {
    const uint32_t pixel = PagePixel(isEmpty ? kPixelMask : 0, ink);
    const auto part = [pixel](int shift) { return (pixel >> shift & 0xFF) / 255.0; };
    cairo_set_source_rgba(page, part(16), part(8), part(0), part(24));
    return;
  }
  const Surface tile = MakeSurface(8, 8, [&](int x, int y) {
    // The highest bit is the leftmost column. A set bit stands for black and so for the foreground
    // colour.
    return PagePixel(pattern.pat[y] << x & 0x80 ? 0 : kPixelMask, ink);
  });
  // Cairo keeps its own reference to the tile, so it may go out of scope here. The pattern starts
  // at the origin of the current coordinates and not at the shape.
  cairo_set_source_surface(page, tile.get(), 0, 0);
  cairo_pattern_set_extend(cairo_get_source(page), CAIRO_EXTEND_REPEAT);
  cairo_pattern_set_filter(cairo_get_source(page), CAIRO_FILTER_NEAREST);
}

void AddOvalPart(cairo_t* page, const VectorBox& box, double start, double end) {
  cairo_matrix_t before;
  cairo_get_matrix(page, &before);
  // Draws a unit circle stretched to the box, which therefore must have a width and a height: a
  // scale of 0 would put the context into an error state. Cairo transforms points as they are
  // added, so the matrix can be set back before the path is filled.
  cairo_translate(page, (box.left + box.right) / 2, (box.top + box.bottom) / 2);
  cairo_scale(page, box.Width() / 2, box.Height() / 2);
  // Cairo counts from three o'clock, this code from twelve: 0 becomes -90 degrees. Both go
  // clockwise, as v points down.
  const double from = (start - 90) * M_PI / 180, to = (end - 90) * M_PI / 180;
  (end < start ? cairo_arc_negative : cairo_arc)(page, 0, 0, 1, from, to);
  cairo_set_matrix(page, &before);
}

void AddRoundRect(cairo_t* page, const VectorBox& box, double width, double height) {
  // `width` and `height` are those of the whole corner oval, of which each corner draws a quarter,
  // so they may reach the size of the box but not exceed it.
  width = std::min(width, box.Width());
  height = std::min(height, box.Height());
  if (width <= 0 || height <= 0)
    return cairo_rectangle(page, box.left, box.top, box.Width(), box.Height());
  const double left = box.left + width, top = box.top + height;
  const double right = box.right - width, bottom = box.bottom - height;
  cairo_new_sub_path(page);
  // The quarters follow each other clockwise, and cairo joins their ends with the straight sides.
  AddOvalPart(page, {right, box.top, box.right, top}, 0, 90);
  AddOvalPart(page, {right, bottom, box.right, box.bottom}, 90, 180);
  AddOvalPart(page, {box.left, bottom, left, box.bottom}, 180, 270);
  AddOvalPart(page, {box.left, box.top, left, top}, 270, 360);
  cairo_close_path(page);
}

std::unique_ptr<DrawTarget> MakePageTarget() { return std::make_unique<PageTarget>(); }

CGrafPtr DrawMakePagePort(cairo_t* page, const Rect& bounds) {
  auto port = std::make_unique<CGrafPort>(PortKind::page);
  if (!port->map) return nullptr;
  port->bounds = bounds;
  // The map describes the page's bounds but has no pixels behind it.
  DrawSetDeepPixels(*port->map, nullptr, bounds);
  port->page = page;
  // The caller owns the port from here on.
  return port.release();
}

void DrawOnPage(CGrafPtr port, RgnHandle mask, const std::function<void(cairo_t*)>& draw) {
  cairo_t* page = port->page;
  // A port between pages has no context, and drawing on it does nothing.
  if (!page) return;
  const OwnedRegion clip = DrawDeviceClip(port, mask);
  if (EmptyRgn(clip.get())) return;
  const Rect& local = (*port->map)->bounds;
  cairo_save(page);
  // Puts the corner of the map at the page's origin, so that the clips and the drawing below can
  // use local coordinates.
  cairo_translate(page, -local.left, -local.top);
  const auto clipTo = [page](RgnHandle region) {
    cairo_new_path(page);
    AddRegion(page, region);
    cairo_set_antialias(page, CAIRO_ANTIALIAS_NONE);  // smoothed rows would leave gaps between them
    cairo_clip(page);
  };
  const std::optional<PageTurn>& turn = TargetOf(port).turn;
  const bool isTurned = turn && turn->outer;
  if (isTurned) {
    // The outer clip must be set before the rotation, since cairo fixes a clip in the coordinates
    // of that moment. The three steps after it turn the page around the centre instead of the
    // origin.
    clipTo(turn->outer.get());
    cairo_translate(page, turn->centreH, turn->centreV);
    cairo_rotate(page, turn->radians);
    cairo_translate(page, -turn->centreH, -turn->centreV);
  }
  // A clip unchanged since the turn began is already in force upright; applying it again would cut
  // the drawing along turned edges. One that was changed since then turns with the drawing.
  if (!isTurned || !EqualRgn(clip.get(), turn->outer.get())) clipTo(clip.get());
  cairo_set_antialias(page, CAIRO_ANTIALIAS_DEFAULT);
  draw(page);
  // Takes back the clip, the turn and the source, so that no operation leaves traces for the next.
  cairo_restore(page);
}

void DrawSetPageContext(CGrafPtr port, cairo_t* page) {
  port->page = page;
  // A turn left open on one page must not carry over to the next.
  TargetOf(port).turn.reset();
}

}  // namespace zv
