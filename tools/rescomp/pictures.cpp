// Pictures, icons and cursors from PNG files.

#include "platform/draw/image_codecs.h"

#include <algorithm>
#include <functional>

#include "platform/base/bytes.h"
#include "platform/draw/draw_screen.h"
#include "tools/rescomp/bodies.h"

namespace zv {
namespace {

// 72 dots per inch as a fixed-point number with 16 bits behind the point.
constexpr uint32_t kResolution = 72 << 16;

uint8_t Alpha(uint32_t pixel) { return uint8_t(pixel >> 24); }
// One-bit masks know no half tones, so the cut is in the middle: alpha 128 is opaque, 127 is
// clear.
bool IsOpaque(uint32_t pixel) { return Alpha(pixel) >= 128; }
// The weights add up to 100, and the limit is scaled instead of dividing. Full red gives 7650 and
// is dark, full green gives 15045 and is not. Clear pixels are never dark.
bool IsDark(uint32_t pixel) {
  const uint32_t luminance =
      (pixel >> 16 & 255) * 30 + (pixel >> 8 & 255) * 59 + (pixel & 255) * 11;
  return IsOpaque(pixel) && luminance < 128 * 100;
}

// Two stored run codings: up to 128 literals behind their number - 1, or one byte behind the code
// of how often it stands there.
struct RunCoding {
  size_t shortest, longest;
  int base, step;
};
// The code of a run is base + step * length. Here 3 gives 254 and 128 gives 129; for icons 3 gives
// 128 and 130 gives 255. Both stay above the literals' codes 0 to 127, so a reader can tell them
// apart.
constexpr RunCoding kPackBits{3, 128, 257, -1};
constexpr RunCoding kIconRuns{3, 130, 125, 1};

// Goes through the bytes once and writes either a run or one more literal. With kPackBits "abcccc"
// becomes 1, a, b, 253, c.
std::string Packed(std::string_view bytes, const RunCoding& coding) {
  std::string packed;
  size_t literals = 0;  // where they begin in `packed`, 0 = none open
  for (size_t at = 0; at < bytes.size();) {
    const size_t end = std::min(bytes.find_first_not_of(bytes[at], at), bytes.size());
    // A run beyond the longest is cut, and its rest is looked at again in the next round.
    const size_t run = std::min(end - at, coding.longest);
    if (run >= coding.shortest) {
      packed += char(coding.base + coding.step * int(run));
      packed += bytes[at];
      at += run;
      literals = 0;
      continue;
    }
    // A new group of literals opens after a run or when the last one has its 128. Its code byte
    // goes in first, which also keeps `literals` above 0 while a group is open.
    if (literals == 0 || packed.size() - literals == 128) {
      packed += '\0';
      literals = packed.size();
    }
    packed += bytes[at++];
    // The code is written anew with each literal, so the group is valid wherever it ends.
    packed[literals - 1] = char(packed.size() - literals - 1);
  }
  return packed;
}

// One channel of the pixels, a byte each: shift 24 gives alpha, 16 red, 8 green and 0 blue. The
// cast drops the higher bits.
std::string Plane(const PixelImage& image, size_t firstPixel, size_t count, int shift) {
  std::string plane(count, '\0');
  for (size_t i = 0; i < count; ++i) plane[i] = char(image.pixels[firstPixel + i] >> shift);
  return plane;
}

void PutFrame(ByteWriter& out, const PixelImage& image) {
  out.Zeros(4);
  out.U16(uint16_t(image.height));
  out.U16(uint16_t(image.width));
}

// Shared by pictures and colour icons. The caller has to write the row bytes first, as they stand
// directly in front of these fields.
void PutPixMapFields(ByteWriter& out, const PixelImage& image, int packType, int pixelType,
                     int pixelSize, int components) {
  PutFrame(out, image);
  for (const int field : {0, packType, 0, 0}) out.U16(uint16_t(field));
  out.U32(kResolution);
  out.U32(kResolution);
  for (const int field : {pixelType, pixelSize, components, 8}) out.U16(uint16_t(field));
  out.Zeros(12);
}

// A row of a direct image: the red, green and blue planes in turn, packed. Rows of less than 8
// bytes are stored as they are.
void PutDirectRow(ByteWriter& out, const PixelImage& image, size_t firstPixel) {
  if (image.width == 1) return out.U32(image.pixels[firstPixel] & 0xFFFFFF);
  std::string planes;
  for (const int shift : {16, 8, 0}) planes += Plane(image, firstPixel, size_t(image.width), shift);
  const std::string packed = Packed(planes, kPackBits);
  // The size of the length field follows from the unpacked row, not the packed one: 62 pixels are
  // 248 bytes and take one byte, 63 are 252 and take two.
  if (image.width * 4 > 250)
    out.U16(uint16_t(packed.size()));
  else
    out.U8(uint8_t(packed.size()));
  out.Bytes(packed);
}

std::string PictureData(const PixelImage& image) {
  ByteWriter out;
  out.U16(0);
  PutFrame(out, image);
  for (const int word : {0x0011, 0x02FF, 0x0C00, 0xFFFE, 0}) out.U16(uint16_t(word));
  out.U32(kResolution);
  out.U32(kResolution);
  PutFrame(out, image);
  out.U32(0);
  out.U16(0x0001);  // clip
  out.U16(10);
  PutFrame(out, image);
  out.U16(0x009A);  // direct image
  out.U32(0x000000FF);
  // The top bit marks a pixel map rather than a bitmap. The width limit in ReadImageFile keeps the
  // row bytes clear of it.
  out.U16(uint16_t(0x8000 | image.width * 4));
  // The pack type must agree with PutDirectRow, which stores rows of one pixel unpacked.
  PutPixMapFields(out, image, image.width == 1 ? 1 : 4, 16, 32, 3);
  // Source and destination are the same frame, so nothing is scaled.
  PutFrame(out, image);
  PutFrame(out, image);
  out.U16(0);  // copy
  for (size_t row = 0; row < size_t(image.height); ++row)
    PutDirectRow(out, image, row * size_t(image.width));
  // The next opcode must stand at an even offset, and the packed rows may end at an odd one.
  out.Zeros(out.Size() % 2);
  out.U16(0x00FF);
  // The size at the start has only 16 bits and keeps the low ones: 70000 bytes are stored as 4464.
  out.SetU16(0, uint16_t(out.Size()));
  return std::string(out.View());
}

// For pictures that come without a mask.
PixelImage OnWhite(PixelImage image) {
  for (uint32_t& pixel : image.pixels) {
    const uint32_t alpha = Alpha(pixel);
    uint32_t mixed = kOpaque;
    // Adding 127 rounds to the nearest value. Black with alpha 128 becomes 127 in each channel.
    for (const int shift : {16, 8, 0})
      mixed |= (((pixel >> shift & 255) * alpha + 255 * (255 - alpha) + 127) / 255) << shift;
    pixel = mixed;
  }
  return image;
}

// White where the image is clear, black where it is opaque.
PixelImage MaskOf(const PixelImage& image) {
  PixelImage mask = image;
  // The factor copies one value into all three channels: alpha 55 gives 200, a light grey. Half
  // clear pixels thus stay half clear in the mask.
  for (uint32_t& pixel : mask.pixels) pixel = 0xFF000000 | (255u - Alpha(pixel)) * 0x010101;
  return mask;
}

std::string Bits(const PixelImage& image, bool (*isSet)(uint32_t)) {
  // Rows are filled up to whole 16-bit words, so 17 pixels take 4 bytes. The leftmost pixel is the
  // highest bit of its byte.
  const size_t width = size_t(image.width), rowBytes = (width + 15) / 16 * 2;
  std::string bits(rowBytes * size_t(image.height), '\0');
  for (size_t i = 0; i < image.pixels.size(); ++i)
    if (isSet(image.pixels[i]))
      bits[i / width * rowBytes + i % width / 8] |= char(0x80 >> i % width % 8);
  return bits;
}

// At most 256 colours; finer shades fall together when there are more.
std::vector<uint32_t> ReduceColors(PixelImage& image) {
  std::vector<uint32_t> colors;
  // Each round drops one more low bit per channel: 0xFFFFFF, 0xFEFEFE, 0xFCFCFC. The second mask
  // stops bits from sliding into the next channel. It ends at 0xC0C0C0 at the latest, where at
  // most 64 colours and white are left.
  for (uint32_t mask = 0xFFFFFF;; mask = mask << 1 & 0xFEFEFE) {
    // The image itself is changed, so that its pixels can be found in the table afterwards.
    for (uint32_t& pixel : image.pixels) pixel = IsOpaque(pixel) ? pixel & (0xFF000000 | mask) : 0;
    // White is put in even if the image has none, because ColorIconData gives clear pixels that
    // colour.
    colors = {0xFFFFFFFF};
    for (const uint32_t pixel : image.pixels)
      if (IsOpaque(pixel)) colors.push_back(pixel | 0xFF000000);
    // Falling order puts white at index 0.
    std::sort(colors.begin(), colors.end(), std::greater<>());
    colors.erase(std::unique(colors.begin(), colors.end()), colors.end());
    if (colors.size() <= 256) return colors;
  }
}

std::string ColorIconData(PixelImage image) {
  const std::vector<uint32_t> colors = ReduceColors(image);
  // One byte per pixel, filled up to an even number: 17 pixels take 18 bytes.
  const size_t width = size_t(image.width), rowBytes = (width + 1) / 2 * 2;
  const std::string mask = Bits(image, IsOpaque), bits = Bits(image, IsDark);
  ByteWriter out;
  out.U32(0);
  out.U16(uint16_t(0x8000 | rowBytes));
  PutPixMapFields(out, image, 0, 0, 8, 1);
  // The headers of the mask and of the black and white icon are alike; their bits follow in the
  // same order, with the row bytes that Bits uses.
  for (int bitmap = 0; bitmap < 2; ++bitmap) {
    out.U32(0);
    out.U16(uint16_t((width + 15) / 16 * 2));
    PutFrame(out, image);
  }
  out.U32(0);
  out.Bytes(mask);
  out.Bytes(bits);
  out.Zeros(6);
  out.U16(uint16_t(colors.size() - 1));
  for (size_t index = 0; index < colors.size(); ++index) {
    out.U16(uint16_t(index));
    // Spreads 8 bits over 16, so that 255 becomes 65535 and not 65280.
    for (const int shift : {16, 8, 0}) out.U16(uint16_t((colors[index] >> shift & 255) * 0x0101));
  }
  for (size_t i = 0; i < image.pixels.size(); ++i) {
    const uint32_t color = IsOpaque(image.pixels[i]) ? image.pixels[i] | 0xFF000000 : 0xFFFFFFFF;
    // The search needs the falling order of ReduceColors. It finds each colour, as the pixels were
    // reduced along with the table, and the index fits a byte.
    const auto found = std::lower_bound(colors.begin(), colors.end(), color, std::greater<>());
    out.U8(uint8_t(found - colors.begin()));
    if ((i + 1) % width == 0) out.Zeros(rowBytes - width);
  }
  return std::string(out.View());
}

std::string IconFamilyData(const PixelImage& image) {
  const bool small = image.width == 16;
  std::string planes;
  // Each plane is packed on its own, so no run crosses from one to the next. The mask stays
  // unpacked.
  for (const int shift : {16, 8, 0})
    planes += Packed(Plane(image, 0, image.pixels.size(), shift), kIconRuns);
  const std::string mask = Plane(image, 0, image.pixels.size(), 24);
  ByteWriter out;
  out.U32("icns"_4);
  // The lengths include their own 8-byte headers; 24 stands for three of them. A 16 pixel mask has
  // 256 bytes and the length 264.
  out.U32(uint32_t(24 + planes.size() + mask.size()));
  out.U32(small ? "is32"_4 : "il32"_4);
  out.U32(uint32_t(8 + planes.size()));
  out.Bytes(planes);
  out.U32(small ? "s8mk"_4 : "l8mk"_4);
  out.U32(uint32_t(8 + mask.size()));
  out.Bytes(mask);
  return std::string(out.View());
}

PixelImage ReadImageFile(const std::string& path) {
  PixelImage image;
  if (ReadImage(ReadWholeFile(path), image)) throw std::runtime_error(path + ": no sound image");
  // 4095 pixels make rows of 16380 bytes, just below 0x4000, and 32767 is the highest signed
  // 16-bit coordinate.
  if (image.width > 4095 || image.height > 32767) throw std::runtime_error(path + ": too large");
  return image;
}

void RequireSize(const Entry& entry, const PixelImage& image, std::initializer_list<int> sizes) {
  const bool fits = image.width == image.height &&
                    std::find(sizes.begin(), sizes.end(), image.width) != sizes.end();
  if (!fits) throw SourceError(entry.place, "the picture has the wrong size for this type");
}

}  // namespace

// A .pict file has 512 bytes in front that don't belong to the resource. Other images are laid on
// white, since the caller gets a single picture and no mask.
std::string PictureOfImageFile(const std::string& path) {
  constexpr size_t kHeader = 512;
  if (!path.ends_with(".pict")) return PictureData(OnWhite(ReadImageFile(path)));
  const std::string bytes = ReadWholeFile(path);
  if (bytes.size() <= kHeader) throw std::runtime_error(path + ": no sound picture");
  return bytes.substr(kHeader);
}

void CompilePicture(Source& source, const Entry& entry, Collection& collection) {
  const PixelImage image = ReadImageFile(source.TakePath());
  switch (entry.type) {
    case "PICT"_4: {
      entry.AddTo(collection, PictureData(image));
      // One pixel that isn't fully opaque is enough for a mask; without any, no 'MASK' is added.
      const bool isClear = std::any_of(image.pixels.begin(), image.pixels.end(),
                                       [](uint32_t pixel) { return Alpha(pixel) < 255; });
      if (isClear) entry.AddCompanionTo(collection, "MASK"_4, PictureData(MaskOf(image)));
      return;
    }
    case "ISO "_4:  // where the program hides one
    case "MASK"_4: return entry.AddTo(collection, PictureData(image));
    case "cicn"_4: return entry.AddTo(collection, ColorIconData(image));
    case "ICON"_4:
      RequireSize(entry, image, {32});
      return entry.AddTo(collection, Bits(image, IsDark));
    case "ICN#"_4:
      RequireSize(entry, image, {32});
      // The icon comes first and its mask second, 128 bytes each.
      return entry.AddTo(collection, Bits(image, IsDark) + Bits(image, IsOpaque));
    case "SICN"_4:
      RequireSize(entry, image, {16});
      return entry.AddTo(collection, Bits(image, IsDark));
    case "icns"_4:
      RequireSize(entry, image, {16, 32});
      return entry.AddTo(collection, IconFamilyData(image));
    case "CURS"_4: {
      RequireSize(entry, image, {16});
      ByteWriter hotSpot;
      source.Expect("hot");
      // Both coordinates must lie within the 16 pixels. With them the cursor has 32 + 32 + 4
      // bytes.
      for (int axis = 0; axis < 2; ++axis) hotSpot.U16(uint16_t(source.TakeInteger(0, 15)));
      return entry.AddTo(collection,
                         Bits(image, IsDark) + Bits(image, IsOpaque) + std::string(hotSpot.View()));
    }
    default: throw SourceError(entry.place, "a resource of this type can't hold a picture");
  }
}

// The platform's own 256 colours.
void CompilePalette(Source&, const Entry& entry, Collection& collection) {
  const ColorTable& colors = **GetCTable(8);
  ByteWriter out;
  // The table's size is its last index, not its count, so the loop below includes it: 255 means
  // 256 colours.
  out.U16(uint16_t(colors.size + 1));
  out.Zeros(14);
  for (int i = 0; i <= colors.size; ++i) {
    const RGBColor& color = colors.table[i].rgb;
    for (const uint16_t part : {color.red, color.green, color.blue}) out.U16(part);
    out.Zeros(10);  // no usage, exact matches
  }
  entry.AddTo(collection, std::string(out.View()));
}

}  // namespace zv
