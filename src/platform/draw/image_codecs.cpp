/*
 * Turns image files held in memory into a PixelImage and writes such images as PNG, TIFF or an
 * upright JPEG. ReadImage tells the format by its first bytes and hands over to one decoder; those
 * here call PixelImage::SetSize before they store a pixel, so its limits apply first. Pixels are
 * 0xAARRGGBB words, not multiplied by alpha. The libraries reach the bytes through callbacks on
 * objects that must outlive the library's handle.
 */
#include "platform/draw/image_codecs.h"

#include <gif_lib.h>
#include <png.h>
#include <tiffio.h>

#include <algorithm>
#include <csetjmp>
#include <new>
#include <span>

#include "platform/base/memory.h"
#include "platform/draw/bmp_codec.h"
#include "platform/draw/jpeg_codec.h"

namespace zv {
namespace {

// --- PNG ---

OSErr ReadPng(std::string_view bytes, PixelImage& image) {
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  OSErr result = kImageUnreadable;
  if (png_image_begin_read_from_memory(&png, bytes.data(), bytes.size())) {
    png.format = PNG_FORMAT_BGRA;  // 0xAARRGGBB in a little-endian word
    // The size comes from the header alone, so an excessive one is refused before any pixels are
    // decoded. The row stride of 0 below means rows without gaps.
    result = image.SetSize(png.width, png.height, bytes.size());
    if (!result && !png_image_finish_read(&png, nullptr, image.pixels.data(), 0, nullptr))
      result = kImageUnreadable;
  }
  png_image_free(&png);
  return result;
}

struct PngOutput {
  std::string bytes;
  // A reference: the image must outlive the output.
  const PixelImage& image;
};

void TakePngBytes(png_structp png, png_bytep from, size_t count) {
  auto& bytes = static_cast<PngOutput*>(png_get_io_ptr(png))->bytes;
  // An exception must not pass through libpng's C code, so running out of memory becomes a libpng
  // error. png_error doesn't return but jumps to the setjmp in EncodePng; it stands after the
  // handler so that the exception is finished with first.
  try {
    bytes.append(reinterpret_cast<const char*>(from), count);
    return;
  } catch (const std::bad_alloc&) {
  }
  png_error(png, "");
}

// Like libjpeg, libpng leaves its calls by a jump, so nothing here may need to be destroyed.
// Whoever copies a photograph doesn't wait ten times longer for a file that is a little smaller.
bool EncodePng(png_structp png, png_infop info, PngOutput& output) {
  constexpr size_t kPixelsOfPhotograph = 1 << 20;
  const PixelImage& image = output.image;
  // Comes back here a second time, with a value other than 0, when a call below fails. It has to
  // precede them all.
  if (setjmp(png_jmpbuf(png))) return false;
  // The empty flush function is needed: given null, libpng would use its own, which takes the
  // output pointer for a FILE.
  png_set_write_fn(png, &output, TakePngBytes, [](png_structp) {});
  png_set_IHDR(png, info, image.width, image.height, 8, PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  // 1024 by 1024 is exactly the limit and still gets the default compression; 1200 by 900 is
  // written the quick way.
  if (image.pixels.size() > kPixelsOfPhotograph) {
    png_set_compression_level(png, 1);
    png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_UP);
  }
  png_write_info(png, info);
  // In memory 0xFF102030 is 30 20 10 FF. Swapping the order and dropping the fourth byte writes 10
  // 20 30, so alpha is not stored.
  png_set_bgr(png);
  png_set_filler(png, 0, PNG_FILLER_AFTER);
  for (int32_t v = 0; v < image.height; ++v)
    png_write_row(png, reinterpret_cast<png_const_bytep>(image.Row(v)));
  png_write_end(png, info);
  return true;
}

// --- GIF ---

int TakeGifBytes(GifFileType* gif, GifByteType* to, int count) {
  // The view is shortened from the front at each call and so remembers the place. Near the end
  // fewer bytes than asked are answered, which giflib takes as an error.
  auto& rest = *static_cast<std::string_view*>(gif->UserData);
  const size_t taken = rest.copy(reinterpret_cast<char*>(to), static_cast<size_t>(count));
  rest.remove_prefix(taken);
  return static_cast<int>(taken);
}

// Goes on to the first image; the colour that it leaves clear, or -1.
bool FindGifImage(GifFileType* gif, int* clearColor) {
  *clearColor = NO_TRANSPARENT_COLOR;
  for (GifRecordType type; DGifGetRecordType(gif, &type) != GIF_ERROR;) {
    if (type == IMAGE_DESC_RECORD_TYPE) return DGifGetImageDesc(gif) != GIF_ERROR;
    int code = 0;
    GifByteType* block = nullptr;
    if (type != EXTENSION_RECORD_TYPE || DGifGetExtension(gif, &code, &block) == GIF_ERROR)
      return false;
    GraphicsControlBlock control;
    // The first byte of a block is its length and the content follows it.
    if (code == GRAPHICS_EXT_FUNC_CODE && block &&
        DGifExtensionToGCB(block[0], block + 1, &control) != GIF_ERROR)
      *clearColor = control.TransparentColor;
    // All blocks of an extension must be read before the next record can be.
    while (block)
      if (DGifGetExtensionNext(gif, &block) == GIF_ERROR) return false;
  }
  return false;
}

// The image stands somewhere on a clear screen.
OSErr ReadGifImage(GifFileType* gif, size_t fileSize, PixelImage& image) {
  int clearColor;
  if (!FindGifImage(gif, &clearColor)) return kImageUnreadable;
  const GifImageDesc& part = gif->Image;
  // An image's own colours go before those of the whole file.
  const ColorMapObject* colors = part.ColorMap ? part.ColorMap : gif->SColorMap;
  if (!colors) return kImageUnreadable;
  // Covers the part even where it reaches beyond the screen, so the rows below stay within the
  // pixels: a screen of 100 with a part of width 20 at 90 gives 110.
  if (const OSErr error = image.SetSize(std::max(gif->SWidth, part.Left + part.Width),
                                        std::max(gif->SHeight, part.Top + part.Height), fileSize))
    return error;

  std::vector<GifPixelType> row(part.Width);
  const auto readRow = [&](int v) {
    if (DGifGetLine(gif, row.data(), part.Width) == GIF_ERROR) return false;
    uint32_t* to = image.Row(part.Top + v) + part.Left;
    for (int i = 0; i < part.Width; ++i) {
      // Skipped pixels keep the 0 from SetSize and stay clear. A `clearColor` of -1 equals no
      // index.
      if (row[i] == clearColor || row[i] >= colors->ColorCount) continue;
      const GifColorType& color = colors->Colors[row[i]];
      to[i] = kOpaque | color.Red << 16 | color.Green << 8 | color.Blue;
    }
    return true;
  };
  struct Pass {
    int first, step;
  };
  // Interlaced rows come in four passes and must be read in that order. With a height of 10 they
  // are 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9.
  constexpr Pass kInterlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}}, kPlain[] = {{0, 1}};
  for (const Pass& pass : part.Interlace ? std::span<const Pass>(kInterlaced) : kPlain)
    for (int v = pass.first; v < part.Height; v += pass.step)
      if (!readRow(v)) return kImageUnreadable;
  return 0;
}

OSErr ReadGif(std::string_view bytes, PixelImage& image) {
  int fault;
  // Taken beforehand, because reading uses `bytes` up.
  const size_t fileSize = bytes.size();
  GifFileType* gif = DGifOpen(&bytes, TakeGifBytes, &fault);
  if (!gif) return kImageUnreadable;
  const OSErr result = ReadGifImage(gif, fileSize, image);
  DGifCloseFile(gif, &fault);
  return result;
}

// --- TIFF ---

struct TiffBytes {
  std::string bytes;
  // May lie beyond the end: reading there gives nothing, and writing fills the gap with zeros.
  uint64_t at = 0;
};

tmsize_t ReadTiffBytes(thandle_t file, void* to, tmsize_t count) {
  auto& from = *static_cast<TiffBytes*>(file);
  // std::string::copy throws when the position is past the end.
  if (from.at >= from.bytes.size()) return 0;
  const size_t taken = from.bytes.copy(static_cast<char*>(to), count, from.at);
  from.at += taken;
  return static_cast<tmsize_t>(taken);
}

tmsize_t WriteTiffBytes(thandle_t file, void* from, tmsize_t count) {
  auto& to = *static_cast<TiffBytes*>(file);
  // Grows only when needed, as libtiff also goes back to overwrite earlier bytes.
  to.bytes.resize(std::max<size_t>(to.bytes.size(), to.at + count));
  std::copy_n(static_cast<const char*>(from), count, to.bytes.data() + to.at);
  to.at += count;
  return count;
}

toff_t SeekTiff(thandle_t file, toff_t offset, int whence) {
  auto& tiff = *static_cast<TiffBytes*>(file);
  const uint64_t base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? tiff.at : tiff.bytes.size();
  // The offset is unsigned; a step backwards arrives as a huge number and comes out right by
  // wrapping.
  return tiff.at = base + offset;
}

TIFF* OpenTiff(TiffBytes* bytes, const char* mode) {
  // These settings hold for libtiff in the whole process, not just this file.
  TIFFSetErrorHandler(nullptr);  // they would write to stderr
  TIFFSetWarningHandler(nullptr);
  return TIFFClientOpen(
      "image", mode, bytes, ReadTiffBytes, WriteTiffBytes, SeekTiff, [](thandle_t) { return 0; },
      [](thandle_t file) -> toff_t { return static_cast<TiffBytes*>(file)->bytes.size(); }, nullptr,
      nullptr);
}

// From 0xAABBGGRR, multiplied by alpha.
uint32_t PixelOfTiff(uint32_t pixel) {
  const uint32_t alpha = TIFFGetA(pixel);
  const auto part = [alpha](uint32_t value) {
    // Divides alpha out with rounding: 64 at alpha 128 gives 128. Clear pixels become 0 rather
    // than divide by zero.
    return alpha ? std::min((value * 255 + alpha / 2) / alpha, 255u) : 0;
  };
  return alpha << 24 | part(TIFFGetR(pixel)) << 16 | part(TIFFGetG(pixel)) << 8 |
         part(TIFFGetB(pixel));
}

OSErr ReadTiff(std::string_view bytes, PixelImage& image) {
  TiffBytes file{std::string(bytes)};
  // The "m" turns memory mapping off, for which OpenTiff supplies no functions.
  TIFF* tiff = OpenTiff(&file, "rm");
  if (!tiff) return kImageUnreadable;
  // Zero unless the file has the tags, and SetSize refuses zero.
  uint32_t width = 0, height = 0;
  TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &width);
  TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &height);
  OSErr result = image.SetSize(width, height, bytes.size());
  // Asks for the top row first, as PixelImage keeps its rows, and stops at the first error.
  if (!result &&
      !TIFFReadRGBAImageOriented(tiff, width, height, image.pixels.data(), ORIENTATION_TOPLEFT, 1))
    result = kImageUnreadable;
  TIFFClose(tiff);
  // Converts in place. After a failure this does no harm, since ReadImage empties the image.
  std::ranges::transform(image.pixels, image.pixels.begin(), PixelOfTiff);
  return result;
}

std::vector<uint8_t> RedGreenBlue(const uint32_t* pixels, size_t count) {
  std::vector<uint8_t> parts;
  parts.reserve(count * 3);
  for (size_t i = 0; i < count; ++i)
    for (int shift : {16, 8, 0}) parts.push_back(static_cast<uint8_t>(pixels[i] >> shift));
  return parts;
}

OSErr ReadKnownImage(std::string_view bytes, PixelImage& image, int part) {
  switch (ImageTypeOf(bytes)) {
    case "PNGf"_4: return ReadPng(bytes, image);
    case "JPEG"_4: return ReadJpeg(bytes, image, part);
    case "GIFf"_4: return ReadGif(bytes, image);
    case "TIFF"_4: return ReadTiff(bytes, image);
    case "BMPf"_4: return ReadBmp(bytes, image);
    default: return kImageUnreadable;
  }
}

}  // namespace

// The sizes are 64 bits wide so that the product can't overflow after the check of the sides.
OSErr PixelImage::SetSize(int64_t newWidth, int64_t newHeight, size_t fileSize) try {
  constexpr int kLongestSide = INT16_MAX;  // of what can be drawn
  constexpr int64_t kFewPixels = 1 << 24;
  constexpr size_t kMostPixelsOfByte = 4096;  // even of an empty page
  if (newWidth < 1 || newHeight < 1 || newWidth > kLongestSide || newHeight > kLongestSide)
    return kImageUnreadable;
  const int64_t count = newWidth * newHeight;
  if (count > kMostImagePixels) return kImageUnreadable;
  // Large images must have a plausible file behind them: 5000 by 4000 is 20,000,000 pixels, and a
  // file of under 4882 bytes is refused. Up to 16,777,216 pixels no such check is made.
  if (count > kFewPixels && count / kMostPixelsOfByte > fileSize) return kImageUnreadable;
  // Zeros mean clear, which ReadGifImage relies on. The sides are set afterwards, so they don't
  // change if memory runs out.
  pixels.assign(static_cast<size_t>(newWidth * newHeight), 0);
  width = static_cast<int32_t>(newWidth);
  height = static_cast<int32_t>(newHeight);
  return 0;
} catch (const std::bad_alloc&) {
  return kMemoryFull;
}

OSErr ReadImage(std::string_view bytes, PixelImage& image, int part) {
  const OSErr result = ReadKnownImage(bytes, image, part);
  // A decoder may fail halfway, and callers shall not see the part it had filled.
  if (result) image = {};
  // Alpha is the top byte, so any pixel that is not fully opaque is the smaller number.
  const auto isClear = [](uint32_t pixel) { return pixel < kOpaque; };
  image.isSeeThrough = std::ranges::any_of(image.pixels, isClear);
  return result;
}

// Answers an empty string when there is nothing to turn: another format, an upright picture, or no
// room for the result. Orientations 5 to 8 exchange the sides. For 6, an image of 40 by 30 becomes
// 30 by 40, and its first pixel comes from column 0 of row 29.
std::string UprightJpeg(std::string_view bytes, const PixelImage& image) {
  constexpr int kLikePhotograph = 95;
  const int orientation = ImageTypeOf(bytes) == "JPEG"_4 ? OrientationOfJpeg(bytes) : 1;
  const bool isOnSide = orientation >= 5;
  const bool isFromRight = orientation == 2 || orientation == 3 || orientation >= 7;
  const bool isFromBottom = orientation == 3 || orientation == 4 || (orientation | 1) == 7;
  PixelImage turned;
  if (orientation == 1 ||
      turned.SetSize(isOnSide ? image.height : image.width, isOnSide ? image.width : image.height))
    return {};
  for (int32_t v = 0; v < turned.height; ++v) {
    for (int32_t h = 0; h < turned.width; ++h) {
      const int32_t column = isOnSide ? v : h, row = isOnSide ? h : v;
      const uint32_t* from = image.Row(isFromBottom ? image.height - 1 - row : row);
      turned.Row(v)[h] = from[isFromRight ? image.width - 1 - column : column];
    }
  }
  return WriteJpeg(turned, kLikePhotograph);
}

OSType ImageTypeOf(std::string_view bytes) {
  struct Start {
    std::string_view bytes;
    OSType type;
  };
  // "MM\0*" needs its length given, since as a plain string it would end at the zero and match
  // anything that begins with "MM".
  constexpr Start kStarts[] = {{"\x89PNG", "PNGf"_4},    {"\xFF\xD8\xFF", "JPEG"_4},
                               {"GIF8", "GIFf"_4},       {"II*", "TIFF"_4},
                               {{"MM\0*", 4}, "TIFF"_4}, {"BM", "BMPf"_4}};
  for (const Start& start : kStarts)
    if (bytes.starts_with(start.bytes)) return start.type;
  return 0;
}

std::string WritePng(const PixelImage& image) {
  PngOutput output{{}, image};
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
  png_infop info = png ? png_create_info_struct(png) : nullptr;
  // The jump ends inside EncodePng, so `output`, which has to be destroyed, lives out here and the
  // structures are freed on success and failure alike.
  const bool written = info && EncodePng(png, info, output);
  png_destroy_write_struct(&png, &info);
  return written ? std::move(output.bytes) : std::string();
}

std::string WriteTiff(const PixelImage& image) {
  TiffBytes file;
  TIFF* tiff = OpenTiff(&file, "w");
  if (!tiff) return {};
  // The tags must all be set before the first row is written. Three samples of 8 bits match what
  // RedGreenBlue makes, so alpha is left out.
  TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, image.width);
  TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, image.height);
  TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
  TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
  TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
  TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
  TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_PACKBITS);
  // Asked for last, because libtiff works it out from the row size that the tags above determine.
  TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, 0));
  bool written = true;
  for (int v = 0; written && v < image.height; ++v)
    written = TIFFWriteScanline(tiff, RedGreenBlue(image.Row(v), image.width).data(), v, 0) == 1;
  // Closing writes what is still buffered and the directory through WriteTiffBytes, so the bytes
  // are complete only after this.
  TIFFClose(tiff);
  return written ? std::move(file.bytes) : std::string();
}

}  // namespace zv
