// Images of few colours: GIF has up to 256, WBMP has two.

#include <gif_lib.h>

#include <algorithm>
#include <array>
#include <map>

#include "platform/draw/image_codecs.h"

namespace zv {
namespace {

constexpr int kBits = 5, kMostColours = 256;  // bits of each part that tell colours apart
constexpr uint32_t kWhite = 0xFFFFFF;
constexpr GifPixelType kClear = 0;  // white, which lets the page behind the picture show

bool IsWhite(uint32_t pixel) { return (pixel & kWhite) == kWhite; }

// Joins the high 5 bits of each part, red first, to a number below 32768: 0xFF8000 gives 31, 16
// and 0, thus 31 * 1024 + 16 * 32 = 32256.
size_t ClassOf(uint32_t pixel) {
  size_t place = 0;
  for (const int shift : {16, 8, 0})
    place = place << kBits | (pixel >> shift & 0xFF) >> (8 - kBits);
  return place;
}

// Classes of pixels whose average stands for all of them. The one with the widest range of a part
// is halved until there are enough.
struct Box {
  std::vector<uint32_t> colours;  // one for each class
  int shift = 0, range = 0;       // of the part that differs most

  // Finds the part with the widest range; on a tie the earlier of red, green and blue stays. The
  // list must not be empty, as its least and greatest are read. Colours that are all equal leave
  // the range at 0.
  explicit Box(std::vector<uint32_t> all) : colours(std::move(all)) {
    for (const int part : {16, 8, 0}) {
      const auto value = [part](uint32_t colour) { return colour >> part & 0xFF; };
      const auto [least, most] = std::ranges::minmax_element(colours, {}, value);
      const int differs = static_cast<int>(value(*most) - value(*least));
      if (differs > range) range = differs, shift = part;
    }
  }
  // Keeps the lower half by the widest part and returns the upper. It needs at least two colours,
  // or one half would be empty. The upper half is copied out first, because assigning to this box
  // replaces the list that `middle` points into.
  Box SplitOff() {
    const auto middle = colours.begin() + static_cast<std::ptrdiff_t>(colours.size() / 2);
    std::ranges::nth_element(colours, middle, {},
                             [this](uint32_t colour) { return colour >> shift & 0xFF; });
    Box upper({middle, colours.end()});
    *this = Box({colours.begin(), middle});
    return upper;
  }
};

// Index 0 is white from the start, and classes that no pixel has stay at 0 too.
struct Palette {
  std::vector<uint32_t> colours{kWhite};
  std::vector<uint8_t> indexOfClass = std::vector<uint8_t>(size_t{1} << (3 * kBits));
};

// White is left out and keeps index 0 for itself. The first pixel of a class speaks for it,
// however many pixels follow, so averages are not weighted by area. With up to 255 classes each
// ends in a box of its own and keeps the colour of that first pixel.
Palette MakePalette(const PixelImage& image) {
  std::map<size_t, uint32_t> classes;
  for (const uint32_t pixel : image.pixels)
    if (!IsWhite(pixel)) classes.try_emplace(ClassOf(pixel), pixel);
  Palette palette;
  if (classes.empty()) return palette;
  std::vector<uint32_t> all;
  for (const auto& [place, colour] : classes) all.push_back(colour);
  std::vector<Box> boxes{Box(std::move(all))};
  // One entry is taken by white, so 255 boxes are the limit and the last index, 255, still fits a
  // byte.
  while (boxes.size() < kMostColours - 1) {
    const auto widest = std::ranges::max_element(boxes, {}, &Box::range);
    // When even the widest box has range 0, no split could tell colours apart any more.
    if (widest->range == 0 || widest->colours.size() < 2) break;
    boxes.push_back(widest->SplitOff());
  }
  for (const Box& box : boxes) {
    // Averages each part on its own, rounded down: reds of 0x10 and 0x18 give 0x14.
    uint32_t average = 0;
    for (const int shift : {16, 8, 0}) {
      uint64_t sum = 0;
      for (const uint32_t colour : box.colours) sum += colour >> shift & 0xFF;
      average |= static_cast<uint32_t>(sum / box.colours.size()) << shift;
    }
    // The size before the average is added is the index it is about to get.
    for (const uint32_t colour : box.colours)
      palette.indexOfClass[ClassOf(colour)] = static_cast<uint8_t>(palette.colours.size());
    palette.colours.push_back(average);
  }
  return palette;
}

// The library calls this for its output, with the string given to EGifOpen as user data. Returning
// the full count reports success.
int TakeBytes(GifFileType* gif, const GifByteType* bytes, int count) {
  static_cast<std::string*>(gif->UserData)
      ->append(reinterpret_cast<const char*>(bytes), static_cast<size_t>(count));
  return count;
}

// The extension applies to the image that follows it, so it has to be written before the image
// descriptor.
bool MakeWhiteClear(GifFileType* gif) {
  const GraphicsControlBlock control{DISPOSAL_UNSPECIFIED, false, 0, kClear};
  GifByteType block[4];
  const size_t size = EGifGCBToExtension(&control, block);
  return EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, static_cast<int>(size), block) == GIF_OK;
}

bool WriteRows(GifFileType* gif, const PixelImage& image) {
  const Palette palette = MakePalette(image);
  // The library makes maps only for powers of two, so all 256 entries are there even when the
  // palette has fewer.
  ColorMapObject* map = GifMakeMapObject(kMostColours, nullptr);
  if (!map) return false;
  for (size_t i = 0; i < palette.colours.size(); ++i) {
    const uint32_t colour = palette.colours[i];
    map->Colors[i] = {static_cast<GifByteType>(colour >> 16), static_cast<GifByteType>(colour >> 8),
                      static_cast<GifByteType>(colour)};
  }
  // Must come before the screen descriptor, which writes the file's version; graphics control
  // extensions belong to GIF89a.
  EGifSetGifVersion(gif, true);
  // The first failure skips the remaining steps and all rows. The image has no map of its own and
  // uses that of the screen, which the library copies, so ours can be freed right after.
  bool isDone = EGifPutScreenDesc(gif, image.width, image.height, 8, 0, map) == GIF_OK &&
                MakeWhiteClear(gif) &&
                EGifPutImageDesc(gif, 0, 0, image.width, image.height, false, nullptr) == GIF_OK;
  GifFreeMapObject(map);
  std::vector<GifPixelType> row(static_cast<size_t>(image.width));
  for (int32_t v = 0; isDone && v < image.height; ++v) {
    std::transform(image.Row(v), image.Row(v) + image.width, row.begin(), [&](uint32_t pixel) {
      // White is tested first because 0xFFFFFE falls into the same class as white, yet has an
      // index of its own and stays opaque.
      return IsWhite(pixel) ? kClear : palette.indexOfClass[ClassOf(pixel)];
    });
    isDone = EGifPutLine(gif, row.data(), image.width) == GIF_OK;
  }
  return isDone;
}

// Weights of 3, 6 and 1 tenths keep the range 0 to 255: pure red gives 76, white 255.
int BrightnessOf(uint32_t pixel) {
  return static_cast<int>((pixel >> 16 & 0xFF) * 3 + (pixel >> 8 & 0xFF) * 6 + (pixel & 0xFF)) / 10;
}

// Seven bits a byte, high ones first; a set top bit says that another byte follows. 200 becomes
// 0x81 0x48. Two bytes are enough for the lengths up to 255 written here.
void PutLength(std::string& bytes, int32_t length) {
  if (length > 0x7F) bytes += static_cast<char>(0x80 | length >> 7);
  bytes += static_cast<char>(length & 0x7F);
}

}  // namespace

std::string WriteGif(const PixelImage& image) {
  constexpr int32_t kLargest = 0xFFFF;
  // GIF stores width and height in 16 bits.
  if (image.pixels.empty() || image.width > kLargest || image.height > kLargest) return {};
  std::string bytes;
  int fault = 0;
  GifFileType* const gif = EGifOpen(&bytes, TakeBytes, &fault);
  if (!gif) return {};
  const bool isWritten = WriteRows(gif, image);
  // Closing comes first in the condition, since it must happen after a failed write too: it frees
  // `gif` and writes the end of the file. An empty string stands for failure.
  return EGifCloseFile(gif, &fault) == GIF_OK && isWritten ? bytes : std::string();
}

// What is too large for small screens shrinks. The error of each pixel goes to the ones beside and
// below it.
std::string WriteWbmp(const PixelImage& image) {
  constexpr int32_t kLargest = 255, kWhite = 255;
  if (image.pixels.empty()) return {};
  // One scale for both sides keeps the proportions and never enlarges: 510 by 100 gives 2, thus
  // 255 by 50. A side that would shrink to nothing, as in 1000 by 2, stays 1.
  const double scale =
      std::max({1.0, double(image.width) / kLargest, double(image.height) / kLargest});
  const auto width = std::max(static_cast<int32_t>(image.width / scale), 1),
             height = std::max(static_cast<int32_t>(image.height / scale), 1);
  std::string bytes(2, '\0');  // the only type, and no further heads
  PutLength(bytes, width);
  PutLength(bytes, height);
  std::vector<int> errors(static_cast<size_t>(width) + 1);
  for (int32_t v = 0; v < height; ++v) {
    const uint32_t* const row = image.Row(static_cast<int32_t>(v * scale));
    // Each row begins on a new byte, so a width of 10 takes two. Bits start as black.
    std::string bits(static_cast<size_t>(width + 7) / 8, '\0');
    int beside = 0;
    for (int32_t h = 0; h < width; ++h) {
      // Still holds what the row above left for this column, and is overwritten once it has been
      // used.
      int& below = errors[static_cast<size_t>(h)];
      const int wanted = BrightnessOf(row[static_cast<int32_t>(h * scale)]) + beside + below;
      const bool isWhite = wanted > kWhite / 2;
      if (isWhite) bits[static_cast<size_t>(h) / 8] |= static_cast<char>(0x80 >> h % 8);
      // Half of the error goes down and half to the right. A brightness of 100 turns black and
      // leaves 50 each; a neighbour of 100 then counts 150, turns white and leaves -52.
      below = (wanted - (isWhite ? kWhite : 0)) / 2;
      beside = below;
    }
    bytes += bits;
  }
  return bytes;
}

}  // namespace zv
