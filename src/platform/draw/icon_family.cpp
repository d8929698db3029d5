/*
 * Holds icons as the bytes of an 'icns' family with a count of owners, and converts between that
 * form and pixels. The bytes come from a resource, or MakeFamily draws a sheet or folder and packs
 * it with PackPlane. FindElement and UnpackPixels undo the packing for GetIconFamilyData and for
 * plotting. Colours are stored without being multiplied by alpha, which stands apart in the mask,
 * so MakeFamily divides it out and plotting multiplies it in again.
 */
#include "platform/draw/icon_family.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/fine_pixels.h"
#include "platform/files/catalog.h"
#include "platform/files/resources.h"

namespace zv {

struct SysIcon {
  std::string family;  // 'icns': type, length, elements
  // Starts at 1 for whoever made the icon; ReleaseIconRef deletes it at 0.
  int count = 1;
};

namespace {

constexpr uint32_t kFamily = "icns"_4;

struct IconSize {
  int side;
  IconElement pixels, mask;
};
// Must ascend by side: PlotIconRefInContext stops at the first one large enough.
constexpr IconSize kSizes[] = {{16, kSmallPixels, kSmallMask},
                               {32, kLargePixels, kLargeMask},
                               {48, kHugePixels, kHugeMask},
                               {128, kThumbnailPixels, kThumbnailMask}};

// The bytes of an element; empty when the family has none.
std::string_view FindElement(std::string_view family, OSType element) {
  constexpr uint32_t kHead = 8;
  ByteReader data(family);
  if (data.U32() != kFamily) return {};
  data.Skip(4);
  while (data.Left() && data.Ok()) {
    const OSType type = data.U32();
    const uint32_t length = data.U32();
    // The stored length includes the head of 8 bytes, so 20 means 12 bytes of content. A length
    // below 8 would wrap round in the subtraction; it asks for more than any data holds instead.
    const std::string_view bytes = data.Bytes(length < kHead ? SIZE_MAX : length - kHead);
    if (type == element) return bytes;
  }
  return {};
}

// Three planes, red first. A count below 128 stands before count + 1 bytes as they are, any other
// before one byte to repeat count - 125 times.
std::vector<uint32_t> UnpackPixels(std::string_view bytes, OSType element, int side) {
  ByteReader data(bytes);
  // The largest size has four more bytes before its planes; MakeFamily writes them as 0.
  if (element == kThumbnailPixels) data.Skip(4);
  const size_t size = static_cast<size_t>(side) * side;
  std::vector<uint32_t> pixels(size);
  // `at` runs through all three planes in one go, so a run may cross from one into the next. With
  // 16 by 16 pixels, 300 is pixel 44 of the second plane, which is shifted by 8 as green.
  for (size_t at = 0; at < 3 * size && data.Ok();) {
    const int count = data.U8();
    const std::string_view run = data.Bytes(count < 128 ? count + 1 : 1);
    const size_t length = count < 128 ? run.size() : count - 125;
    for (size_t i = 0; i < length && !run.empty() && at < 3 * size; ++i, ++at)
      pixels[at % size] |= static_cast<uint8_t>(run[i % run.size()]) << (16 - 8 * (at / size));
  }
  // Data that ends too early gives no pixels at all, and callers treat that as a missing element.
  return data.Ok() ? pixels : std::vector<uint32_t>();
}

void PackPlane(ByteWriter& out, const std::string& plane) {
  // Both limits come from the count byte: 130 + 125 is 255, and 128 plain bytes are written as
  // 127.
  constexpr size_t kMostRepeated = 130, kMostPlain = 128;
  const auto runAt = [&](size_t at) {
    // The search answers npos when the run reaches the end of the plane, so the size is the limit.
    const size_t end = plane.find_first_not_of(plane[at], at);
    return std::min(std::min(end, plane.size()) - at, kMostRepeated);
  };
  for (size_t at = 0; at < plane.size();) {
    // The smallest repeat is 3, written as 128; shorter ones go among the plain bytes. Five A and
    // one B become 130, A, 0, B.
    if (const size_t run = runAt(at); run >= 3) {
      out.U8(static_cast<uint8_t>(run + 125));
      out.U8(plane[at]);
      at += run;
      continue;
    }
    // The run at `at` is shorter than 3 here, so the loop takes at least one byte and the count
    // below can't fall under 0.
    size_t end = at;
    while (end < plane.size() && end - at < kMostPlain && runAt(end) < 3) ++end;
    out.U8(static_cast<uint8_t>(end - at - 1));
    out.Bytes(std::string_view(plane).substr(at, end - at));
    at = end;
  }
}

// --- The icons of files that have none: drawn on a square of 16 units ---

void Fill(CGContextRef context, std::initializer_list<Point> outline, double gray, double scale) {
  CGContextSetRGBFillColor(context, gray, gray, gray, 1);
  CGContextBeginPath(context);
  for (const Point& p : outline) {
    // `scale` is pixels per unit: at 128 pixels it is 8, and coordinate 32 lands on 128.
    const double x = p.h * scale / 2, y = p.v * scale / 2;  // in half units
    if (&p == outline.begin())
      CGContextMoveToPoint(context, x, y);
    else
      CGContextAddLineToPoint(context, x, y);
  }
  CGContextClosePath(context);
  CGContextFillPath(context);
}

// Later shapes cover earlier ones: the white sheet lies inside the grey one and leaves its rim as
// an outline, and the folded corner comes last.
void DrawSheet(CGContextRef context, double scale) {
  Fill(context, {{0, 4}, {32, 4}, {32, 20}, {24, 28}, {0, 28}}, 0.55, scale);
  Fill(context, {{1, 5}, {31, 5}, {31, 19}, {23, 27}, {1, 27}}, 1, scale);
  Fill(context, {{32, 20}, {24, 28}, {24, 20}}, 0.78, scale);
}

void DrawFolder(CGContextRef context, double scale) {
  Fill(context, {{4, 1}, {27, 1}, {27, 12}, {24, 15}, {24, 31}, {4, 31}}, 0.45, scale);
  Fill(context, {{5, 2}, {26, 2}, {26, 11}, {23, 14}, {23, 30}, {5, 30}}, 0.72, scale);
  Fill(context, {{5, 2}, {20, 2}, {20, 30}, {5, 30}}, 0.82, scale);
}

std::string MakeFamily(void (*draw)(CGContextRef, double scale)) {
  ByteWriter family;
  family.U32(kFamily);
  family.U32(0);
  // The length is known only after `write` has run, so a 0 is put first and replaced. It counts
  // the type and length fields too, as FindElement expects.
  const auto element = [&](OSType type, auto write) {
    const size_t start = family.Size();
    family.U32(type);
    family.U32(0);
    write();
    family.SetU32(start + 4, static_cast<uint32_t>(family.Size() - start));
  };
  for (const IconSize& size : kSizes) {
    std::vector<uint32_t> pixels(static_cast<size_t>(size.side) * size.side);
    CGContextRef context =
        CGBitmapContextCreate(pixels.data(), size.side, size.side, size.side * 4);
    draw(context, size.side / 16.0);
    CGContextRelease(context);
    element(size.pixels, [&] {
      if (size.pixels == kThumbnailPixels) family.U32(0);
      for (int shift : {16, 8, 0}) {
        std::string plane;
        for (uint32_t pixel : pixels) {
          // The bitmap's colours are multiplied by alpha. Dividing restores them: 64 at alpha 128
          // becomes 127. At least 1 avoids dividing by zero in clear pixels, and the cap keeps the
          // result in a byte.
          const uint32_t alpha = std::max<uint32_t>(pixel >> 24, 1);
          plane +=
              static_cast<char>(std::min<uint32_t>((pixel >> shift & 0xFF) * 255 / alpha, 255));
        }
        PackPlane(family, plane);
      }
    });
    element(size.mask, [&] {
      for (uint32_t pixel : pixels) family.U8(static_cast<uint8_t>(pixel >> 24));
    });
  }
  family.SetU32(4, static_cast<uint32_t>(family.Size()));
  return std::string(family.View());
}

}  // namespace

OSStatus RegisterIconRefFromResource(OSType, OSType, const FSSpec& file, int16_t id,
                                     SysIconRef* icon) {
  *icon = nullptr;
  // Opening a file makes it the current one, so the caller's is noted and put back at the end.
  const int16_t before = CurResFile();
  const int16_t number = FSpOpenResFile(file, kPermRead);
  if (number == -1) return ResError();
  // Looks in the newly opened file alone. The bytes are copied into the icon because the resource
  // goes when its file is closed.
  if (Handle family = Get1Resource(kFamily, id))
    *icon = new SysIcon{std::string(*family, GetHandleSize(family))};
  const OSErr result = *icon ? 0 : kErrResNotFound;
  CloseResFile(number);
  UseResFile(before);
  return result;
}

OSStatus GetIconRefFromFile(const FSSpec& file, SysIconRef* icon) {
  *icon = nullptr;
  FSRef ref;
  FSCatalogInfo info;
  OSErr result = FSpMakeFSRef(file, &ref);
  if (!result) result = FSGetCatalogInfo(ref, kCatNodeFlags, &info);
  if (result) return result;
  *icon = new SysIcon{MakeFamily(info.nodeFlags & kNodeFolder ? DrawFolder : DrawSheet)};
  return 0;
}

// Needs an icon, whereas ReleaseIconRef accepts null.
OSStatus AcquireIconRef(SysIconRef icon) {
  ++icon->count;
  return 0;
}

void ReleaseIconRef(SysIconRef icon) {
  if (icon && !--icon->count) delete icon;
}

OSErr IconRefToIconFamily(SysIconRef icon, Handle* family) {
  *family = NewHandleOf(icon->family.data(), icon->family.size());
  return MemError();
}

OSErr GetIconFamilyData(Handle family, OSType element, Handle data) {
  std::string_view bytes =
      FindElement({*family, static_cast<size_t>(GetHandleSize(family))}, element);
  // Declared outside the loop because `bytes` points into it once an element is unpacked.
  std::vector<uint32_t> pixels;
  for (const IconSize& size : kSizes) {
    // Masks match no entry here and are handed out as stored.
    if (element != size.pixels || bytes.empty()) continue;
    pixels = UnpackPixels(bytes, element, size.side);
    bytes = {reinterpret_cast<const char*>(pixels.data()), pixels.size() * 4};
  }
  if (bytes.empty()) return kIconElementMissing;
  SetHandleSize(data, static_cast<Size>(bytes.size()));
  if (OSErr error = MemError()) return error;
  std::memcpy(*data, bytes.data(), bytes.size());
  return 0;
}

OSStatus PlotIconRefInContext(CGContextRef context, CGRect box, SysIconRef icon) {
  const IconSize* best = nullptr;
  for (const IconSize& size : kSizes) {
    if (FindElement(icon->family, size.pixels).empty()) continue;
    best = &size;
    // Takes the first size that covers the longer side in device pixels, or else the largest there
    // is. A box of 40 at fineness 1 takes 48, then 128, and 32 only if both are missing.
    if (size.side >= std::max(box.width, box.height) * DrawFineness()) break;
  }
  if (!best) return kIconElementMissing;
  const std::string_view mask = FindElement(icon->family, best->mask);
  const std::vector<uint32_t> pixels =
      UnpackPixels(FindElement(icon->family, best->pixels), best->pixels, best->side);
  if (pixels.empty()) return kIconElementMissing;
  CGImageRef image = MakeCGImage(best->side, best->side, [&](int h, int v) {
    // Pixels beyond the end of the mask, or all of them without one, count as opaque.
    const size_t at = static_cast<size_t>(v) * best->side + h;
    return PremultipliedPixel(pixels[at], at < mask.size() ? static_cast<uint8_t>(mask[at]) : 255);
  });
  if (!image) return kDrawMemoryError;
  CGContextDrawImage(context, box, image);
  CGImageRelease(image);
  return 0;
}

}  // namespace zv
