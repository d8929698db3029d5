/*
 * Lets tests look at what was drawn, as text, a single pixel, a hash, a PNG or a comparison with a
 * stored picture. Ports, pages and maps are first read into an Image of plain 0xRRGGBB pixels, and
 * everything else works on that. IsSame compares within a tolerance; when it fails it leaves the
 * drawn image, and the differences if the sizes agree, in the temporary directory. DrawTestPage
 * provides a page port that draws into memory, so that pages can be read the same way.
 */
#include "platform/draw/draw_test.h"

#include <cairo.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <map>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"

namespace zv {
namespace {

struct SurfaceDeleter {
  void operator()(cairo_surface_t* surface) const { cairo_surface_destroy(surface); }
};
using Surface = std::unique_ptr<cairo_surface_t, SurfaceDeleter>;

// Rows follow each other without padding, top row first. SurfaceOf relies on this when it gives
// cairo the pixels with a row length of width * 4.
struct Image {
  Image(int imageWidth, int imageHeight)
      : width(imageWidth), height(imageHeight), pixels(static_cast<size_t>(width) * height) {}

  uint32_t& At(int x, int y) { return pixels[static_cast<size_t>(y) * width + x]; }

  int width, height;
  std::vector<uint32_t> pixels;  // 0xRRGGBB
};

// The rectangle counts from the surface's own corner and must lie inside it, as nothing is clipped
// here. Without pixel data the image stays black.
Image ReadSurface(cairo_surface_t* surface, int left, int top, int width, int height) {
  Image image(width, height);
  // Drawing that cairo still holds back has to reach the memory before it is read.
  cairo_surface_flush(surface);
  const unsigned char* data = cairo_image_surface_get_data(surface);
  const int stride = cairo_image_surface_get_stride(surface);
  for (int y = 0; data && y < height; ++y)
    for (int x = 0; x < width; ++x)
      image.At(x, y) =
          reinterpret_cast<const uint32_t*>(data + ptrdiff_t{top + y} * stride)[left + x] &
          kPixelMask;
  return image;
}

Image ReadMap(const BitMap& map, const Rect& box) {
  const DeepPixels pixels(map, box, DeepPixels::kRead);
  // The image takes its size from the box that DeepPixels reports, not from the one asked for.
  const Rect& held = pixels.Box();
  Image image(held.right - held.left, held.bottom - held.top);
  for (int y = 0; y < image.height; ++y)
    for (int x = 0; x < image.width; ++x)
      image.At(x, y) = *pixels.At(held.left + x, held.top + y) & kPixelMask;
  return image;
}

Image ReadPort(CGrafPtr port, const Rect& box) {
  if (port->kind != PortKind::page) return ReadMap(**port->map, box);
  Rect held;
  // A page's surface begins at 0, 0 whatever the bounds of its port are, so the corner is
  // subtracted: with bounds from 10, a box from 12 reads from column 2. Parts outside the page are
  // cut off first.
  SectRect(&box, &port->bounds, &held);
  return ReadSurface(cairo_get_target(port->page), held.left - port->bounds.left,
                     held.top - port->bounds.top, held.right - held.left, held.bottom - held.top);
}

// The surface uses the pixels of the image itself, so the image must outlive it and keep its
// vector unchanged.
Surface SurfaceOf(Image& image) {
  return Surface(cairo_image_surface_create_for_data(
      reinterpret_cast<unsigned char*>(image.pixels.data()), CAIRO_FORMAT_RGB24, image.width,
      image.height, image.width * 4));
}

bool WritePNG(Image& image, const std::string& path) {
  // A failure here isn't reported on its own; the write that follows fails and gives the answer.
  std::error_code error;
  std::filesystem::create_directories(std::filesystem::path(path).parent_path(), error);
  return cairo_surface_write_to_png(SurfaceOf(image).get(), path.c_str()) == CAIRO_STATUS_SUCCESS;
}

// Compares red, green and blue one by one. With tolerance 2, 0x102030 is near 0x122030 but not
// 0x132030. The casts to int keep a negative difference from wrapping.
bool IsNear(uint32_t a, uint32_t b, int tolerance) {
  return std::ranges::all_of(std::initializer_list<int>{0, 8, 16}, [=](int shift) {
    return std::abs(static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF)) <=
           tolerance;
  });
}

bool IsSame(Image image, const std::string& reference, int tolerance,
            const std::vector<Rect>& ignored) {
  const char* update = std::getenv("ZV_TEST_UPDATE");
  // Replaces the reference with what was drawn; true then means that it was written, not that
  // something was compared.
  if (update && *update == '1') return WritePNG(image, reference);

  const auto seen =
      std::filesystem::temp_directory_path() / std::filesystem::path(reference).filename();
  // Keeps the drawn image beside the message, so that it can be held against the reference.
  const auto fail = [&](const std::string& reason) {
    WritePNG(image, seen);
    std::fprintf(stderr, "%s: %s; see %s\n", reference.c_str(), reason.c_str(), seen.c_str());
    return false;
  };
  const Surface stored(cairo_image_surface_create_from_png(reference.c_str()));
  if (cairo_surface_status(stored.get()) != CAIRO_STATUS_SUCCESS)
    return fail("can't be read (ZV_TEST_UPDATE=1 writes it)");
  const int width = cairo_image_surface_get_width(stored.get());
  const int height = cairo_image_surface_get_height(stored.get());
  if (width != image.width || height != image.height)
    return fail("is " + std::to_string(width) + " x " + std::to_string(height) + ", drawn were " +
                std::to_string(image.width) + " x " + std::to_string(image.height));

  Image expected = ReadSurface(stored.get(), 0, 0, width, height), differences(width, height);
  int count = 0;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const Point p{static_cast<int16_t>(y), static_cast<int16_t>(x)};
      // A pixel in an ignored box counts as the same whatever its colour.
      const bool same =
          IsNear(expected.At(x, y), image.At(x, y), tolerance) ||
          std::ranges::any_of(ignored, [p](const Rect& box) { return PtInRect(p, &box); });
      // Equal pixels turn white and the others red, which makes the places easy to find.
      differences.At(x, y) = same ? kPixelMask : 0xFF0000;
      count += !same;
    }
  if (count == 0) return true;
  WritePNG(differences, seen.string() + ".differences.png");
  return fail(std::to_string(count) + " pixels differ");
}

}  // namespace

std::string DrawTestText(CGrafPtr port) { return DrawTestText(port, port->bounds); }

std::string DrawTestText(CGrafPtr port, const Rect& box) {
  Image image = ReadPort(port, box);
  std::map<uint32_t, char> letters{{kPixelMask, '.'}, {0, '#'}};
  std::string text;
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      // Colours get letters in the order in which they first appear. The map starts with white and
      // black, so the first other colour finds size 2 and becomes 'a', the next 'b'; from the 26th
      // on they share 'z'.
      const char next = static_cast<char>('a' + std::min<size_t>(letters.size() - 2, 25));
      // try_emplace leaves a known colour with its letter; `next` counts for new ones alone.
      text += letters.try_emplace(image.At(x, y), next).first->second;
    }
    text += '\n';
  }
  return text;
}

uint32_t DrawTestPixel(CGrafPtr port, int h, int v) {
  Rect box;
  SetRect(&box, h, v, h + 1, v + 1);
  const Image image = ReadPort(port, box);
  // A place outside the port gives an empty image and is answered as white.
  return image.pixels.empty() ? kPixelMask : image.pixels[0];
}

uint64_t DrawTestHash(CGrafPtr port, const Rect& box) {
  uint64_t hash = 0xCBF29CE484222325;
  // The order of the pixels matters, but the shape of the box doesn't enter: 2 by 3 and 3 by 2
  // pixels in the same sequence have the same hash. The product wraps at 64 bits, as unsigned
  // numbers do.
  for (const uint32_t pixel : ReadPort(port, box).pixels) hash = (hash ^ pixel) * 0x100000001B3;
  return hash;
}

bool DrawTestPNG(CGrafPtr port, const std::string& path) {
  Image image = ReadPort(port, port->bounds);
  return WritePNG(image, path);
}

bool DrawTestPNG(const BitMap& map, const std::string& path) {
  Image image = ReadMap(map, map.bounds);
  return WritePNG(image, path);
}

bool DrawTestSame(CGrafPtr port, const std::string& reference, int tolerance,
                  const std::vector<Rect>& ignored) {
  return IsSame(ReadPort(port, port->bounds), reference, tolerance, ignored);
}

bool DrawTestSame(const BitMap& map, const std::string& reference, int tolerance,
                  const std::vector<Rect>& ignored) {
  return IsSame(ReadMap(map, map.bounds), reference, tolerance, ignored);
}

DrawTestPage::DrawTestPage(const Rect& bounds) {
  const Surface surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, bounds.right - bounds.left,
                                                   bounds.bottom - bounds.top));
  cairo_t* page = cairo_create(surface.get());  // keeps the surface
  // A new surface is black in this format, so the paper has to be painted before the first
  // drawing.
  cairo_set_source_rgb(page, 1, 1, 1);
  cairo_paint(page);
  fPort = DrawMakePagePort(page, bounds);
}

DrawTestPage::~DrawTestPage() {
  // Fetched first because the port is gone after DisposePort. The page is destroyed last, and with
  // it goes the last reference to the surface.
  cairo_t* page = fPort->page;
  DisposePort(fPort);
  cairo_destroy(page);
}

}  // namespace zv
