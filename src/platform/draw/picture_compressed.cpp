/*
 * Reads, decodes, draws and writes the compressed images inside pictures. ReadCompressedImage
 * takes the placement, matte, mask, description and data in the order in which they are stored,
 * and WriteCompressedImage puts them out in the same order, without a matte. Files are decoded by
 * way of one shared cache, at reduced size where the drawing needs no more. DrawPixelImage then
 * cuts the result into strips that a deep map can hold and either masks them or blends them with
 * white.
 */
#include "platform/draw/picture_compressed.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <span>
#include <tuple>

#include "platform/base/bytes.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_image.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/picture_images.h"
#include "platform/draw/picture_opcodes.h"

namespace zv {
namespace {

// 1.0 as a number with 16 bits before and 16 behind the point.
constexpr double kFixedOne = 65536;

// Behind the length of the operation.
struct StoredPlacement {
  be16 version;
  be32 matrix[9];  // from the source's coordinates to the picture's
  be32 matteSize;
  beRect matte;
  be16 mode;  // from here on of compressed images alone
  beRect from;
  be32 accuracy;
  be32 maskSize;
};
// Both records are copied to and from the bytes of the picture as they stand, so a gap between
// fields would shift all that follows.
static_assert(sizeof(StoredPlacement) == 68);
// Places in a matrix of three rows by three. The other parts, which would turn or slant the image,
// are not looked at. The unit has 30 bits behind the point, the rest here 16.
enum MatrixPart { kScaleH = 0, kScaleV = 4, kMoveH = 6, kMoveV = 7, kUnit = 8 };

struct StoredDescription {
  be32 size;
  beu32 codec;
  unsigned char unused[24];
  be16 width, height;
  be32 hRes, vRes;
  // 0 or less: the data goes on to the end of the operation.
  be32 dataSize;
  be16 frames;
  unsigned char codecName[32];
  be16 depth;
  be16 table;  // -1: none
};
static_assert(sizeof(StoredDescription) == 86 && offsetof(StoredDescription, dataSize) == 44 &&
              offsetof(StoredDescription, depth) == 82);

// Scales and moves each side of the source. With a scale of 0.5 and a move of 10, a side at 100
// comes to lie at 60.
Rect PlaceOf(const StoredPlacement& place) {
  const Rect from = place.from;
  const auto map = [&](int side, MatrixPart scale, MatrixPart move) {
    const double placed = side * (place.matrix[scale] / kFixedOne) + place.matrix[move] / kFixedOne;
    // Limited before the cast, since a matrix from a file can lead far beyond 16 bits.
    return static_cast<int16_t>(std::clamp<long>(std::lround(placed), INT16_MIN, INT16_MAX));
  };
  return {map(from.top, kScaleV, kMoveV), map(from.left, kScaleH, kMoveH),
          map(from.bottom, kScaleV, kMoveV), map(from.right, kScaleH, kMoveH)};
}

// Rows of pixels as they are, without gaps.
std::shared_ptr<const PixelImage> ReadRawImage(const StoredDescription& description,
                                               std::string_view bytes) {
  // The length is checked once for all pixels, which lets the loop below read without asking
  // again.
  const int depth = description.depth;
  auto image = std::make_shared<PixelImage>();
  if ((depth != 16 && depth != 24 && depth != 32) ||
      image->SetSize(description.width, description.height) ||
      bytes.size() < image->pixels.size() * (depth / 8))
    return nullptr;
  ByteReader data(bytes);
  for (uint32_t& pixel : image->pixels) {
    if (depth == 16) {
      const uint32_t packed = data.U16();
      // Spreads 5 bits over the range of 8: 31 becomes 255, 16 becomes 131.
      const auto part = [packed](int shift) { return (packed >> shift & 0x1F) * 255 / 31; };
      pixel = kOpaque | part(10) << 16 | part(5) << 8 | part(0);
    } else {
      // With 32 bits, the byte before the red is not used. Red and green come together in one
      // word, then the blue.
      if (depth == 32) data.Skip(1);
      const uint32_t high = data.U16();
      pixel = kOpaque | high << 8 | data.U8();
    }
  }
  return image;
}

// Decoded images up to a total number of pixels; the one unused for longest goes first. Images are
// shared, so one that is dropped here lives on while somebody still draws it.
class ImageCache {
 public:
  static bool HasNoRoomFor(size_t pixels) { return pixels > kMostPixels; }

  std::shared_ptr<const PixelImage> Find(std::string_view bytes, int part) {
    const auto at = std::ranges::find(fEntries, KeyOf(bytes, part), &Entry::key);
    if (at == fEntries.end()) return nullptr;
    // Moves the entry to the front without copying it, and `at` stays valid.
    fEntries.splice(fEntries.begin(), fEntries, at);
    return at->image;
  }

  // One that takes all the room would drive out the others, and go itself.
  void Keep(std::string_view bytes, int part, std::shared_ptr<const PixelImage> image) {
    if (HasNoRoomFor(image->pixels.size())) return;
    fPixels += image->pixels.size();
    fEntries.push_front({KeyOf(bytes, part), std::move(image)});
    // Ends before the new entry is reached, because that one fits by itself.
    while (fPixels > kMostPixels) {
      fPixels -= fEntries.back().image->pixels.size();
      fEntries.pop_back();
    }
  }

 private:
  // 16 MB of pixels, which is 4194304 of them or an image of 2048 x 2048.
  static constexpr size_t kMostPixels = 16 * 1024 * 1024 / sizeof(uint32_t);
  using Key = std::tuple<size_t, size_t, int>;
  struct Entry {
    Key key;
    std::shared_ptr<const PixelImage> image;
  };
  // The length and a hash stand for the file, so its bytes needn't be kept. The part belongs to
  // the key because each size is an image of its own.
  static Key KeyOf(std::string_view bytes, int part) {
    return {bytes.size(), std::hash<std::string_view>()(bytes), part};
  }

  std::list<Entry> fEntries;  // the latest first
  // Has to equal the sum over all entries; Keep changes both together.
  size_t fPixels = 0;
};

ImageCache& DrawnImages() {
  // Never destroyed, so no order of destruction at exit has to be minded.
  static auto* images = new ImageCache;
  return *images;
}

// Looks in the cache first. Failures aren't kept, so an unreadable file is tried again each time.
std::shared_ptr<const PixelImage> DecodePart(std::string_view bytes, int part, OSErr* error) {
  if (error) *error = 0;
  if (auto known = DrawnImages().Find(bytes, part)) return known;
  const auto image = std::make_shared<PixelImage>();
  if (const OSErr result = ReadImage(bytes, *image, part)) {
    if (error) *error = result;
    return nullptr;
  }
  DrawnImages().Keep(bytes, part, image);
  return image;
}

// Each pixel is the average of a square of them. What can't be seen has no colour to give.
std::shared_ptr<PixelImage> Shrink(const PixelImage& image, int part) {
  auto smaller = std::make_shared<PixelImage>();
  // Rounded up as in ReadImage: 5 pixels with a part of 2 give 3, the last of them from a narrower
  // square.
  if (smaller->SetSize((image.width + part - 1) / part, (image.height + part - 1) / part))
    return nullptr;
  smaller->isSeeThrough = image.isSeeThrough;
  uint32_t* to = smaller->pixels.data();
  for (int v = 0; v < image.height; v += part)
    for (int h = 0; h < image.width; h += part) {
      const int bottom = std::min(v + part, image.height), right = std::min(h + part, image.width);
      // Room enough for parts up to 8: 64 pixels * 255 * 255 is about 4.2 million.
      uint32_t sums[3]{}, alphas = 0;
      for (int y = v; y < bottom; ++y)
        for (const uint32_t pixel : std::span(image.Row(y) + h, image.Row(y) + right)) {
          const uint32_t alpha = pixel >> 24;
          alphas += alpha;
          // Weighted by alpha, so clear pixels don't tint the edge of a shape.
          for (int i = 0; i < 3; ++i) sums[i] += (pixel >> 8 * i & 0xFF) * alpha;
        }
      const auto count = static_cast<uint32_t>((bottom - v) * (right - h));
      // Rounded to the nearest: one opaque pixel among three clear ones gives (255 + 2) / 4 = 64,
      // while the colour stays that of the opaque one.
      uint32_t mixed = (alphas + count / 2) / count << 24;
      // Where all are clear the loop is passed over, which avoids a division by 0 and leaves the
      // pixel at 0.
      for (int i = 0; alphas && i < 3; ++i) mixed |= (sums[i] + alphas / 2) / alphas << 8 * i;
      *to++ = mixed;
    }
  return smaller;
}

// Only some kinds can be read so. Others are read whole, once.
std::shared_ptr<const PixelImage> DecodeSmaller(std::string_view bytes, int part) {
  if (ImageTypeOf(bytes) == "JPEG"_4) return DecodePart(bytes, part, nullptr);
  if (auto known = DrawnImages().Find(bytes, part)) return known;
  // Stays out of the cache; only the shrunken image goes in.
  PixelImage whole;
  if (ReadImage(bytes, whole, 1)) return nullptr;
  const auto smaller = Shrink(whole, part);
  if (smaller) DrawnImages().Keep(bytes, part, smaller);
  return smaller;
}

// As few pixels as do. `from` is then the whole of those.
void DecodeAsShown(CompressedImage& image, std::string_view bytes, double pixelsPerPoint) {
  const Rect& from = image.from;
  // The sides may be swapped when the matrix mirrors the image.
  const double width = std::abs(image.to.right - image.to.left) * pixelsPerPoint;
  const double height = std::abs(image.to.bottom - image.to.top) * pixelsPerPoint;
  // Doubled as long as the decoded image still has a pixel for each one shown. 4000 x 3000 pixels
  // on 500 x 375 points at 2 pixels each need 1000 x 750, which gives a part of 4.
  int part = 1;
  while (part < 8 && from.right >= 2 * part * width && from.bottom >= 2 * part * height) part *= 2;
  const bool isLarge = ImageCache::HasNoRoomFor(size_t{1} * from.right * from.bottom);
  // Apart from JPEG, only images too large for the cache are shrunk; a smaller one is kept whole
  // and serves every size. kAllPixels has to be excluded by name, because a width of 0 would lead
  // to the largest part.
  const bool mayBeLess = pixelsPerPoint != kAllPixels && from.left == 0 && from.top == 0 &&
                         part > 1 && (isLarge || ImageTypeOf(bytes) == "JPEG"_4);
  if (mayBeLess) {
    const auto decoded = DecodeSmaller(bytes, part);
    // `from` was taken for the whole image, which only decoding can confirm. If the file is larger
    // than that, its full pixels are used with the original `from`.
    const auto isWhole = [part](int side, int all) { return side == (all + part - 1) / part; };
    if (decoded && isWhole(decoded->width, from.right) && isWhole(decoded->height, from.bottom)) {
      image.image = decoded;
      image.from = {0, 0, static_cast<int16_t>(decoded->height),
                    static_cast<int16_t>(decoded->width)};
      return;
    }
  }
  image.image = DecodeImage(bytes);
}

uint32_t OverWhite(uint32_t pixel) {
  const uint32_t alpha = pixel >> 24;
  if (alpha == 255) return pixel;
  uint32_t mixed = 0;
  // Adding 127 rounds to the nearest: black with an alpha of 128 becomes 127.
  for (int shift : {0, 8, 16})
    mixed |= ((pixel >> shift & 0xFF) * alpha + 255 * (255 - alpha) + 127) / 255 << shift;
  return mixed;
}

// For CopyDeepMask: white where the image is clear.
uint32_t Clearness(uint32_t pixel) { return 0x010101 * (255 - (pixel >> 24)); }

bool ShowsWhatLiesBelow(CGrafPtr port, const PixelImage& image, const Rect& to, int mode) {
  // A mask works for plain copies to a device. Ports with their own procedures have to get the
  // image through those, and a strip that is stretched beyond the widest deep map can't go this
  // way either.
  return image.isSeeThrough && mode == kSrcCopy && port->kind != PortKind::page && !port->procs &&
         port->DrawsOnDevice() && to.right - to.left <= kWidestDeepMap;
}

// Codecs have codes other than file types, in lower case and filled up with a blank. What isn't
// recognised is labelled as JPEG.
OSType CodecOf(std::string_view file) {
  switch (ImageTypeOf(file)) {
    case "PNGf"_4: return "png "_4;
    case "GIFf"_4: return "gif "_4;
    case "TIFF"_4: return "tiff"_4;
    default: return "jpeg"_4;
  }
}

void SkipMatte(ByteReader& data, int32_t size) {
  if (size <= 0) return;
  const uint32_t description = data.U32();
  // The description's length includes the four bytes just read. One below 4 can't be true and
  // becomes a skip beyond any end.
  data.Skip(description < 4 ? SIZE_MAX : description - 4);
  data.Skip(size);
}

}  // namespace

// This shorter placement ends behind the matte's rectangle, and the matte itself follows if it has
// a size.
void SkipImagePlacement(ByteReader& data) {
  data.Skip(offsetof(StoredPlacement, matteSize));
  const int32_t matteSize = data.S32();
  data.Skip(sizeof(beRect));
  SkipMatte(data, matteSize);
}

// The reader is a copy, so the caller's stays where it was. The rectangles and the mode are filled
// in even when no image can be read.
CompressedImage ReadCompressedImage(ByteReader data, double pixelsPerPoint) {
  const auto place = data.Get<StoredPlacement>();
  CompressedImage image{nullptr, place.from, PlaceOf(place), place.mode, nullptr};
  SkipMatte(data, place.matteSize);
  if (place.maskSize > 0) {
    // A reader of its own, so that the description starts behind `maskSize` bytes however many of
    // them the region uses.
    ByteReader mask = data.Block(place.maskSize);
    image.mask = ReadPictureRegion(mask);
  }
  const auto description = data.Get<StoredDescription>();
  // Descriptions may be longer than the fields known here.
  data.Skip(std::max(0, description.size - static_cast<int>(sizeof description)));
  const size_t size = description.dataSize > 0 ? description.dataSize : data.Left();
  // Data that is cut off is still handed on, as far as it goes.
  const std::string_view bytes = data.Bytes(std::min(size, data.Left()));
  if (!data.Ok()) return image;
  if (description.codec == "raw "_4)
    image.image = ReadRawImage(description, bytes);
  else
    DecodeAsShown(image, bytes, pixelsPerPoint);
  return image;
}

// `width` and `height` have to be above 0, since the scale is divided by them, and must fit in 16
// bits.
void WriteCompressedImage(ByteWriter& out, std::string_view file, int width, int height,
                          const Rect& to, int mode, RgnHandle mask) {
  // Made first, because its size goes into both the placement and the length of the operation.
  const std::vector<uint8_t> region = mask ? RegionToBytes(mask) : std::vector<uint8_t>();
  StoredPlacement place{};
  const auto scale = [](int length, int pixels) {
    // 200 pixels on 50 points give 0.25, stored as 16384.
    return static_cast<int32_t>(std::lround(kFixedOne * length / pixels));
  };
  place.matrix[kScaleH] = scale(to.right - to.left, width);
  place.matrix[kScaleV] = scale(to.bottom - to.top, height);
  place.matrix[kMoveH] = to.left * 65536;
  place.matrix[kMoveV] = to.top * 65536;
  place.matrix[kUnit] = 1 << 30;
  place.mode = static_cast<int16_t>(mode);
  place.from = Rect{0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)};
  place.maskSize = static_cast<int32_t>(region.size());

  StoredDescription description{};
  description.size = sizeof description;
  description.codec = CodecOf(file);
  description.width = static_cast<int16_t>(width);
  description.height = static_cast<int16_t>(height);
  description.hRes = description.vRes = 72 << 16;
  description.dataSize = static_cast<int32_t>(file.size());
  description.frames = 1;
  description.depth = description.codec == "jpeg"_4 ? 24 : 32;
  description.table = -1;

  out.U16(kOpCompressedImage);
  // Counts exactly the four pieces written below; a reader uses it to find the next operation.
  out.U32(static_cast<uint32_t>(sizeof place + region.size() + sizeof description + file.size()));
  out.Put(place);
  out.Bytes(region.data(), region.size());
  out.Put(description);
  out.Bytes(file);
}

std::shared_ptr<const PixelImage> DecodeImage(std::string_view bytes, OSErr* error) {
  return DecodePart(bytes, 1, error);
}

void DrawPixelImage(CGrafPtr port, const PixelImage& image, const Rect& from, const Rect& to,
                    int mode, RgnHandle mask) {
  const Rect whole{0, 0, static_cast<int16_t>(image.height), static_cast<int16_t>(image.width)};
  Rect piece;
  // Keeps the loops below inside the image's rows when `from` reaches beyond them.
  if (!SectRect(&from, &whole, &piece)) return;
  const int end = piece.right;
  for (; piece.left < end; piece.left = piece.right) {
    piece.right = static_cast<int16_t>(std::min(piece.left + kWidestDeepMap, end));
    Rect place = piece;
    // Each strip is mapped from the full rectangles and not from the strip before, so rounding
    // doesn't add up and neighbours meet.
    MapRect(&place, &from, &to);
    // Copies the strip into a map of 32 bits, passing each pixel through `change`. Null if the map
    // can't be made.
    const auto pixels = [&](uint32_t (*change)(uint32_t)) {
      auto part = DrawImage::Make(32, piece);
      for (int v = piece.top; part && v < piece.bottom; ++v)
        std::transform(image.Row(v) + piece.left, image.Row(v) + piece.right, part->Pixels(v),
                       change);
      return part;
    };
    if (ShowsWhatLiesBelow(port, image, place, mode)) {
      const auto part = pixels([](uint32_t pixel) { return pixel; }), clear = pixels(Clearness);
      // Strips that were drawn before stay on the screen.
      if (!part || !clear) return;
      const StPort current(port);
      CopyDeepMask(&part->Map(), &clear->Map(), GetPortBitMapForCopyBits(port), &piece, &piece,
                   &place, kSrcCopy, mask);
    } else if (const auto part = pixels(OverWhite)) {
      DrawCallBits(port, &part->Map(), &piece, &place, mode, mask);
    } else {
      return;
    }
  }
}

}  // namespace zv
