/*
 * Turns BMP bytes into the 32-bit pixels of a PixelImage, and writes such an image as an
 * uncompressed 24-bit BMP. One BmpReader serves one read: the header settles depth, compression,
 * masks, colour table and image size, then one of three row readers fills the pixels. That order
 * is needed, because the row readers rely on those fields and on an image that already has its
 * size. Reading errors gather in fData and are tested after the header and again at the end.
 */
#include "platform/draw/bmp_codec.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "platform/base/bytes.h"

namespace zv {
namespace {

constexpr uint32_t kFileHeader = 14, kOldInfoHeader = 12, kInfoHeader = 40;

enum Compression : uint32_t { kPlain = 0, kRuns8 = 1, kRuns4 = 2, kMasks = 3, kAlphaMasks = 6 };

class BmpReader {
 public:
  BmpReader(std::string_view bytes, PixelImage& image)
      : fData(bytes, std::endian::little), fImage(image) {}

  OSErr Read() {
    fData.Skip(10);
    const uint32_t pixels = fData.U32();
    if (const OSErr error = ReadHeader()) return error;
    // The offset counts from the start of the file. The header and colour table have been read by
    // now, so the position has to be set anew.
    fData.Seek(pixels);
    if (fCompression == kRuns8 || fCompression == kRuns4)
      ReadRuns();
    else if (fDepth <= 8)
      ReadIndexedRows();
    else
      ReadDirectRows();
    return fData.Ok() ? OSErr{0} : kImageUnreadable;
  }

 private:
  OSErr ReadHeader() {
    const uint32_t size = fData.U32();
    // 64 bits hold the old unsigned 16-bit sizes and the newer signed 32-bit ones alike, and the
    // absolute value of the lowest 32-bit height still fits.
    int64_t width, height;
    if (size == kOldInfoHeader) {
      width = fData.U16();
      height = fData.U16();
    } else {
      width = fData.S32();
      height = fData.S32();
    }
    fTopDown = height < 0;
    fData.Skip(2);
    fDepth = fData.U16();
    uint32_t colors = 0;
    if (size >= kInfoHeader) {
      fCompression = fData.U32();
      fData.Skip(12);
      colors = fData.U32();
      fData.Skip(4);
      // Masks follow the first 40 bytes of the header. Without them 16-bit pixels are 5-5-5, while
      // 24 and 32 bits keep the masks set in the field.
      if (fCompression == kMasks || fCompression == kAlphaMasks)
        for (uint32_t& mask : fMasks) mask = fData.U32();
      else if (fDepth == 16)
        std::copy_n(std::begin({0x7C00u, 0x3E0u, 0x1Fu}), 3, fMasks);
    }
    if (!fData.Ok() || !IsKnownFormat()) return kImageUnreadable;
    // A 40-byte header ends at 54, but masks behind it move the position to 66, where the colours
    // start. A header of 108 bytes contains the masks, so there its end at 122 counts.
    fData.Seek(std::max(kFileHeader + size, static_cast<uint32_t>(fData.Position())));
    if (fDepth <= 8) ReadColors(colors, size == kOldInfoHeader ? 3 : 4);
    return fData.Ok() ? fImage.SetSize(width, std::abs(height), fData.Position() + fData.Left())
                      : kImageUnreadable;
  }

  bool IsKnownFormat() const {
    switch (fCompression) {
      case kPlain: return std::ranges::count(std::initializer_list{1, 4, 8, 16, 24, 32}, fDepth);
      case kRuns8: return fDepth == 8;
      case kRuns4: return fDepth == 4;
      case kMasks:
      case kAlphaMasks: return fDepth == 16 || fDepth == 32;
      default: return false;
    }
  }

  void ReadColors(uint32_t count, int bytesEach) {
    // The table gets its full size for the depth, 256 entries for 8 bits, whatever count the file
    // gives. Thus no pixel value can index past its end; entries not in the file stay kOpaque.
    const uint32_t most = 1u << fDepth;
    fColors.assign(most, kOpaque);
    for (uint32_t i = 0; i < (count ? std::min(count, most) : most); ++i) {
      const std::string_view c = fData.Bytes(bytesEach);
      if (c.empty()) return;
      const auto part = [c](int at) { return uint32_t{static_cast<uint8_t>(c[at])}; };
      fColors[i] = kOpaque | part(2) << 16 | part(1) << 8 | part(0);
    }
  }

  uint32_t* Row(int v) { return fImage.Row(fTopDown ? v : fImage.height - 1 - v); }
  // Rows are padded to multiples of 4 bytes: 5 pixels of 24 bits are 120 bits, (120 + 31) / 32 * 4
  // = 16 bytes.
  size_t RowBytes() const { return (int64_t{fImage.width} * fDepth + 31) / 32 * 4; }

  void ReadIndexedRows() {
    for (int v = 0; v < fImage.height && fData.Ok(); ++v) {
      const std::string_view row = fData.Bytes(RowBytes());
      if (row.empty()) return;
      for (int h = 0; h < fImage.width; ++h) {
        const int bit = h * fDepth;
        // The leftmost pixel sits in the highest bits. At depth 4, h = 2 gives bit 8, so byte 1
        // shifted by 4; h = 3 gives bit 12, the same byte shifted by 0.
        const int value = static_cast<uint8_t>(row[bit / 8]) >> (8 - fDepth - bit % 8);
        Row(v)[h] = fColors[value & ((1 << fDepth) - 1)];
      }
    }
  }

  void ReadDirectRows() {
    for (int v = 0; v < fImage.height && fData.Ok(); ++v) {
      ByteReader row(fData.Bytes(RowBytes()), std::endian::little);
      for (int h = 0; h < fImage.width; ++h) {
        uint32_t pixel = fDepth == 32 ? row.U32() : row.U16();
        if (fDepth == 24) pixel |= row.U8() << 16;
        Row(v)[h] = kOpaque | Part(pixel, fMasks[0]) << 16 | Part(pixel, fMasks[1]) << 8 |
                    Part(pixel, fMasks[2]);
      }
    }
  }

  // Stretches a channel of any width to 0..255: with mask 0x7C00 the value 16 becomes 16 * 255 /
  // 31 = 131, and 31 becomes 255. The product needs 64 bits for wide masks; a zero mask would
  // divide by zero.
  static uint32_t Part(uint32_t pixel, uint32_t mask) {
    if (!mask) return 0;
    const int shift = std::countr_zero(mask);
    return static_cast<uint32_t>(uint64_t{(pixel & mask) >> shift} * 255 / (mask >> shift));
  }

  // A count and what to repeat; or 0 and a code: end of row, end, move on, so many as they are.
  void ReadRuns() {
    enum : uint8_t { kEndOfRow, kEnd, kMove };
    // Runs may skip pixels by moving on or ending early; those keep colour 0.
    std::ranges::fill(fImage.pixels, fColors[0]);
    int h = 0, v = 0;
    while (fData.Ok() && v < fImage.height) {
      const int count = fData.U8(), code = fData.U8();
      if (count) {
        h = PutRun(h, v, count, [code](int) { return code; });
      } else if (code == kEndOfRow) {
        h = 0;
        ++v;
      } else if (code == kEnd) {
        return;
      } else if (code == kMove) {
        h += fData.U8();
        v += fData.U8();
      } else {
        const size_t length = fDepth == 4 ? (code + 1) / 2 : code;
        const std::string_view bytes = fData.Bytes(length);
        // Literal bytes are padded to an even number: 5 pixels of 4 bits take 3 bytes and one to
        // skip.
        fData.Skip(length % 2);
        if (bytes.empty()) return;
        h = PutRun(h, v, code,
                   [&](int i) { return static_cast<uint8_t>(bytes[fDepth == 4 ? i / 2 : i]); });
      }
    }
  }

  // Bytes hold one pixel, or two with the left one in the high half. Answers where the run ends.
  template <class ByteAt>
  int PutRun(int h, int v, int count, ByteAt byteAt) {
    // Pixels beyond the right edge are dropped, yet the returned position counts them. At depth 4
    // a repeated byte 0x12 with count 3 gives colours 1, 2, 1.
    for (int i = 0; i < count && h + i < fImage.width; ++i) {
      const int byte = byteAt(i);
      Row(v)[h + i] = fColors[fDepth == 4 ? (i & 1 ? byte & 15 : byte >> 4) : byte];
    }
    return h + count;
  }

  ByteReader fData;
  PixelImage& fImage;
  bool fTopDown = false;
  int fDepth = 0;
  uint32_t fCompression = kPlain;
  uint32_t fMasks[3] = {0xFF0000, 0xFF00, 0xFF};
  std::vector<uint32_t> fColors;
};

}  // namespace

OSErr ReadBmp(std::string_view bytes, PixelImage& image) { return BmpReader(bytes, image).Read(); }

std::string WriteBmp(const PixelImage& image) {
  constexpr uint32_t kPixelsAt = kFileHeader + kInfoHeader, kPerMetre = 2835;  // 72 dpi
  const size_t rowBytes = (size_t{3} * image.width + 3) / 4 * 4;
  const auto size = static_cast<uint32_t>(rowBytes * image.height);
  ByteWriter out(std::endian::little);
  out.Bytes("BM");
  for (uint32_t number : {kPixelsAt + size, 0u, kPixelsAt, kInfoHeader}) out.U32(number);
  out.U32(image.width);
  out.U32(image.height);
  out.U16(1);
  out.U16(24);
  for (uint32_t number : {uint32_t{kPlain}, size, kPerMetre, kPerMetre, 0u, 0u}) out.U32(number);
  // A positive height means that the bottom row comes first. Each pixel goes out as blue, green,
  // red; its top byte is not stored.
  for (int v = image.height - 1; v >= 0; --v) {
    for (int h = 0; h < image.width; ++h)
      for (int shift : {0, 8, 16}) out.U8(static_cast<uint8_t>(image.Row(v)[h] >> shift));
    out.Zeros(rowBytes - size_t{3} * image.width);
  }
  return std::string(out.View());
}

}  // namespace zv
