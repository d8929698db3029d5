/*
 * Draws images and filled shapes through cairo, in coordinates that count upwards from the bottom
 * left. A bitmap context draws straight into the caller's memory with its own cairo, while a port
 * context borrows a cairo from DrawWithCairo for each drawing and uses its own just to collect the
 * path. Paint hides this difference, so the drawing functions hand it their steps as a lambda. The
 * fill colour therefore lives in the context and is set again for each fill. Images are counted
 * cairo surfaces, built pixel by pixel.
 */
#include "platform/draw/cg_image.h"

#include <cairo.h>

#include <functional>

#include "platform/draw/draw_core.h"
#include "platform/draw/fine_pixels.h"

namespace zv {

struct CGImage {
  cairo_surface_t* surface;
  // Owners of the image; the surface goes with the last one.
  int count;
};

// The path collects in `cairo`, which draws as well when the context has no port.
struct CGContext {
  cairo_t* cairo;
  // Borrowed; null for a bitmap context.
  CGrafPtr port;
  double red = 0, green = 0, blue = 0, alpha = 1;
};

namespace {

// Maps (x, y) to (left + x, bottom - y): with bottom 100, a y of 10 lands on 90. The translation
// has to come first, or the flip would apply to it too.
void CountFromBottom(cairo_t* cairo, double left, double bottom) {
  cairo_translate(cairo, left, bottom);
  cairo_scale(cairo, 1, -1);
}

void Paint(CGContextRef context, const std::function<void(cairo_t*)>& draw) {
  // A bitmap context was flipped once when it was made, so its cairo is used as it is.
  if (!context->port) return draw(context->cairo);
  const Rect bounds = context->port->bounds;
  DrawWithCairo(context->port, bounds, [&](cairo_t* cairo) {
    // The flip must not remain in a cairo that belongs to DrawWithCairo.
    cairo_save(cairo);
    CountFromBottom(cairo, bounds.left, bounds.bottom);
    draw(cairo);
    cairo_restore(cairo);
  });
}

void SetFillColor(CGContextRef context, cairo_t* cairo) {
  cairo_set_source_rgba(cairo, context->red, context->green, context->blue, context->alpha);
}

// The weights add up to 100, so white gives exactly 255 and black 0.
uint32_t Luminance(uint32_t pixel) {
  return (30 * (pixel >> 16 & 0xFF) + 59 * (pixel >> 8 & 0xFF) + 11 * (pixel & 0xFF)) / 100;
}

}  // namespace

// Adding 127 rounds to the nearest: a channel of 255 at alpha 128 gives 32767 / 255 = 128. Alpha
// 255 leaves channels unchanged, and none can exceed the alpha, as cairo's ARGB32 format requires.
uint32_t PremultipliedPixel(uint32_t pixel, uint32_t alpha) {
  uint32_t result = alpha << 24;
  for (int shift : {0, 8, 16}) result |= ((pixel >> shift & 0xFF) * alpha + 127) / 255 << shift;
  return result;
}

// --- Images ---

CGImageRef MakeCGImage(int width, int height, const std::function<uint32_t(int, int)>& pixelAt) {
  cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height);
  // On failure cairo returns an error surface rather than null.
  if (cairo_surface_status(surface) != CAIRO_STATUS_SUCCESS) {
    cairo_surface_destroy(surface);
    return nullptr;
  }
  // Cairo wants a flush before its pixels are touched directly and a dirty mark afterwards. Rows
  // advance by the stride, which may be wider than the pixels.
  cairo_surface_flush(surface);
  unsigned char* row = cairo_image_surface_get_data(surface);
  for (int v = 0; v < height; ++v, row += cairo_image_surface_get_stride(surface))
    for (int h = 0; h < width; ++h) reinterpret_cast<uint32_t*>(row)[h] = pixelAt(h, v);
  cairo_surface_mark_dirty(surface);
  return new CGImage{surface, 1};
}

OSStatus CreateCGImageFromPixMaps(PixMapHandle image, PixMapHandle mask, CGImageRef* out) {
  const FineSource fineImage = DrawFineSource(**image, (*image)->bounds);
  const FineSource fineMask = DrawFineSource(**mask, (*mask)->bounds);
  // Fine pixels are used only when both maps have them; otherwise image and mask would be paired
  // at different resolutions.
  const bool isFine = fineImage.map && fineMask.map;
  const PixMap& imageMap = isFine ? *fineImage.map : **image;
  const PixMap& maskMap = isFine ? *fineMask.map : **mask;
  const Rect bounds = imageMap.bounds, maskBounds = maskMap.bounds;
  const DeepPixels colors(imageMap, bounds, DeepPixels::kRead);
  const DeepPixels shares(maskMap, maskBounds, DeepPixels::kRead);
  *out = MakeCGImage(bounds.right - bounds.left, bounds.bottom - bounds.top, [&](int h, int v) {
    // Image and mask are matched by their top left corners, not by equal coordinates. Where the
    // mask does not reach, the pixel is fully clear.
    const Point at{static_cast<int16_t>(maskBounds.top + v),
                   static_cast<int16_t>(maskBounds.left + h)};
    if (!PtInRect(at, &shares.Box()) || EmptyRect(&colors.Box())) return uint32_t{0};
    return PremultipliedPixel(*colors.At(bounds.left + h, bounds.top + v),
                              255 - Luminance(*shares.At(at.h, at.v)));
  });
  if (!*out) return kDrawMemoryError;
  // With a scale of 2, a surface 64 pixels wide measures 32 units as a source in cairo.
  if (isFine)
    cairo_surface_set_device_scale((*out)->surface, fineImage.grid.scale, fineImage.grid.scale);
  return 0;
}

CGImageRef CGImageRetain(CGImageRef image) {
  if (image) ++image->count;
  return image;
}

void CGImageRelease(CGImageRef image) {
  if (!image || --image->count) return;
  cairo_surface_destroy(image->surface);
  delete image;
}

size_t CGImageGetWidth(CGImageRef image) { return SurfaceSizeOf(image->surface).h; }
size_t CGImageGetHeight(CGImageRef image) { return SurfaceSizeOf(image->surface).v; }
cairo_surface_t* DrawSurfaceOf(CGImageRef image) { return image->surface; }

// --- Vector contexts ---

OSStatus CreateCGContextForPort(CGrafPtr port, CGContextRef* out) {
  // A cairo needs some target even for collecting a path; this one pixel is never shown. The cairo
  // holds its own reference, so the surface can be released at once.
  cairo_surface_t* nowhere = cairo_image_surface_create(CAIRO_FORMAT_A8, 1, 1);
  *out = new CGContext{cairo_create(nowhere), port};
  cairo_surface_destroy(nowhere);
  return 0;
}

CGContextRef CGBitmapContextCreate(void* pixels, size_t width, size_t height, size_t rowBytes) {
  // These limits keep the casts to int exact. Cairo itself rejects an unfit row length with an
  // error surface, which leads to null below.
  if (width > INT16_MAX || height > INT16_MAX || rowBytes > INT32_MAX) return nullptr;
  cairo_surface_t* surface = cairo_image_surface_create_for_data(
      static_cast<unsigned char*>(pixels), CAIRO_FORMAT_ARGB32, static_cast<int>(width),
      static_cast<int>(height), static_cast<int>(rowBytes));
  cairo_t* cairo = nullptr;
  if (cairo_surface_status(surface) == CAIRO_STATUS_SUCCESS) {
    cairo = cairo_create(surface);
    CountFromBottom(cairo, 0, static_cast<double>(height));
  }
  cairo_surface_destroy(surface);
  return cairo ? new CGContext{cairo, nullptr} : nullptr;
}

void CGContextRelease(CGContextRef context) {
  if (!context) return;
  // The caller's memory has to be up to date before the cairo goes.
  CGContextFlush(context);
  cairo_destroy(context->cairo);
  delete context;
}

void CGContextFlush(CGContextRef context) { cairo_surface_flush(cairo_get_target(context->cairo)); }

// Ports are painted white, bitmaps become transparent. The saved state keeps source and operator
// from leaking into later drawing.
void CGContextClearRect(CGContextRef context, CGRect box) {
  Paint(context, [&](cairo_t* cairo) {
    cairo_save(cairo);
    if (context->port)
      cairo_set_source_rgb(cairo, 1, 1, 1);
    else
      cairo_set_operator(cairo, CAIRO_OPERATOR_CLEAR);
    cairo_new_path(cairo);
    cairo_rectangle(cairo, box.x, box.y, box.width, box.height);
    cairo_fill(cairo);
    cairo_restore(cairo);
  });
}

void CGContextFillRect(CGContextRef context, CGRect box) {
  Paint(context, [&](cairo_t* cairo) {
    SetFillColor(context, cairo);
    // A bitmap context collects its path in this same cairo, so rectangles belong before
    // CGContextBeginPath or after CGContextFillPath.
    cairo_new_path(cairo);
    cairo_rectangle(cairo, box.x, box.y, box.width, box.height);
    cairo_fill(cairo);
  });
}

// Merely remembered until the next fill; the channels are not multiplied by alpha, cairo does
// that.
void CGContextSetRGBFillColor(CGContextRef context, double red, double green, double blue,
                              double alpha) {
  context->red = red;
  context->green = green;
  context->blue = blue;
  context->alpha = alpha;
}

void CGContextBeginPath(CGContextRef context) { cairo_new_path(context->cairo); }

void CGContextMoveToPoint(CGContextRef context, double x, double y) {
  cairo_move_to(context->cairo, x, y);
}

void CGContextAddLineToPoint(CGContextRef context, double x, double y) {
  cairo_line_to(context->cairo, x, y);
}

void CGContextAddCurveToPoint(CGContextRef context, double x1, double y1, double x2, double y2,
                              double x, double y) {
  cairo_curve_to(context->cairo, x1, y1, x2, y2, x, y);
}

void CGContextClosePath(CGContextRef context) { cairo_close_path(context->cairo); }

void CGContextFillPath(CGContextRef context) {
  // The copy is in user coordinates, so it can be appended to a cairo with another matrix. It must
  // live until Paint returns. The collected path is then emptied, so a second fill needs a new
  // one.
  cairo_path_t* path = cairo_copy_path(context->cairo);
  Paint(context, [&](cairo_t* cairo) {
    SetFillColor(context, cairo);
    cairo_new_path(cairo);
    cairo_append_path(cairo, path);
    cairo_fill(cairo);
  });
  cairo_path_destroy(path);
  cairo_new_path(context->cairo);
}

void CGContextDrawImage(CGContextRef context, CGRect box, CGImageRef image) {
  const auto width = static_cast<double>(CGImageGetWidth(image));
  const auto height = static_cast<double>(CGImageGetHeight(image));
  if (width == 0 || height == 0) return;
  Paint(context, [&](cairo_t* cairo) {
    cairo_save(cairo);
    // Surface rows run downwards, so the image is flipped back from the top edge of the box. With
    // y 10, height 20 and 40 rows, row 0 lies at 30 and the lower end at 30 - 40 * 20 / 40 = 10.
    cairo_translate(cairo, box.x, box.y + box.height);
    cairo_scale(cairo, box.width / width, -box.height / height);
    cairo_set_source_surface(cairo, image->surface, 0, 0);
    cairo_paint(cairo);
    cairo_restore(cairo);
  });
}

}  // namespace zv
