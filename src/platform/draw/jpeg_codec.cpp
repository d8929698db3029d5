/*
 * Reads, writes and strips JPEG files. ReadJpeg and WriteJpeg run libjpeg under a jump buffer: an
 * error anywhere below them lands back at setjmp, after which the libjpeg object is destroyed on
 * the same path as after success. Decode and Encode do the work in between and rely on that buffer
 * being set. JpegWithoutNotes and OrientationOfJpeg do without libjpeg and walk the chain of
 * marked segments themselves, up to the first scan.
 */
#include "platform/draw/jpeg_codec.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <span>

#include <jpeglib.h>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"

namespace zv {
namespace {

// libjpeg leaves its calls by a jump. The functions that it jumps back to hold nothing that would
// have to be destroyed on the way.
struct JpegFaults : jpeg_error_mgr {
  // Has to be filled by setjmp in a function that is still running when libjpeg fails.
  std::jmp_buf leave;

  JpegFaults() {
    jpeg_std_error(this);
    // libjpeg expects that this never returns. The cast holds because `err` is set to a JpegFaults
    // wherever one of these objects is made.
    error_exit = [](j_common_ptr jpeg) {
      std::longjmp(static_cast<JpegFaults*>(jpeg->err)->leave, 1);
    };
    // The standard one prints to stderr.
    output_message = [](j_common_ptr) {};
  }
};

// Four inks, which most writers store inverted.
void TurnInksToLight(std::span<uint32_t> row, bool inverted) {
  for (uint32_t& pixel : row) {
    // From here on 255 means no ink, and the black ink in the top byte dims the three others. With
    // cyan at 255 and black at 128, red becomes 255 * 128 / 255 = 128. Cyan lies in the lowest
    // byte and red belongs in the third, so the order is turned round as well.
    const uint32_t inks = inverted ? pixel : ~pixel, light = inks >> 24;
    const auto part = [=](int shift) { return (inks >> shift & 0xFF) * light / 255; };
    pixel = 0xFF000000 | part(0) << 16 | part(8) << 8 | part(16);
  }
}

// A copy of libjpeg's own source in memory, with room for what PassEnd finds out.
struct JpegBytes : jpeg_source_mgr {
  bool isShort = false;
};

// A file may lack the mark of its end, but no rows.
boolean PassEnd(j_decompress_ptr jpeg) {
  static constexpr JOCTET kEnd[] = {0xFF, JPEG_EOI};
  auto& source = *static_cast<JpegBytes*>(jpeg->src);
  // Running out in the last row of blocks, or after it, still counts as a whole image.
  if (jpeg->input_iMCU_row + 1 < jpeg->total_iMCU_rows) source.isShort = true;
  // An invented end mark lets libjpeg finish with what it has got. The array is static because
  // libjpeg reads it after this call.
  source.next_input_byte = kEnd;
  source.bytes_in_buffer = sizeof kEnd;
  return TRUE;
}

OSErr Decode(jpeg_decompress_struct& jpeg, std::string_view bytes, PixelImage& image, int part) {
  jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
  // Lives only as long as this call, so nothing may read through `jpeg.src` afterwards; ReadJpeg
  // merely destroys the object.
  JpegBytes source{*jpeg.src};
  source.fill_input_buffer = PassEnd;
  jpeg.src = &source;
  jpeg_read_header(&jpeg, TRUE);
  const bool hasInks = jpeg.num_components == 4;
  // libjpeg doesn't convert four inks to RGB, so these come as they are and TurnInksToLight
  // follows row by row.
  jpeg.out_color_space = hasInks ? JCS_CMYK : JCS_EXT_BGRA;  // 0xFFRRGGBB in a little-endian word
  // Has to come after the header is read, which resets the scale.
  jpeg.scale_denom = static_cast<unsigned>(part);
  jpeg_calc_output_dimensions(&jpeg);
  // SetSize weighs pixels against bytes. An image at a quarter of its sides has a sixteenth of the
  // pixels, so a file of 160000 bytes counts as 10000 and the ratio stays that of the full image.
  const size_t fileSize = bytes.size() / (part * part);
  if (const OSErr error = image.SetSize(jpeg.output_width, jpeg.output_height, fileSize))
    return error;
  jpeg_start_decompress(&jpeg);
  while (jpeg.output_scanline < jpeg.output_height) {
    uint32_t* pixels = image.Row(static_cast<int32_t>(jpeg.output_scanline));
    auto row = reinterpret_cast<JSAMPROW>(pixels);
    jpeg_read_scanlines(&jpeg, &row, 1);
    if (hasInks) TurnInksToLight({pixels, jpeg.output_width}, jpeg.saw_Adobe_marker);
  }
  jpeg_finish_decompress(&jpeg);
  // Known only now, since any of the reads above may have run out of bytes.
  image.isWhole = !source.isShort;
  return 0;
}

void Encode(jpeg_compress_struct& jpeg, const PixelImage& image, int quality) {
  jpeg.image_width = image.width;
  jpeg.image_height = image.height;
  jpeg.input_components = 4;
  jpeg.in_color_space = JCS_EXT_BGRX;
  // Derives the file's colour space from `in_color_space`, which therefore has to be set before.
  jpeg_set_defaults(&jpeg);
  jpeg_set_quality(&jpeg, quality, TRUE);
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    // libjpeg takes rows without const, but only reads them here.
    auto row = reinterpret_cast<JSAMPROW>(
        const_cast<uint32_t*>(image.Row(static_cast<int32_t>(jpeg.next_scanline))));
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_compress(&jpeg);
}

struct Encoded {
  // Allocated by libjpeg with malloc, so WriteJpeg releases it with free.
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  // Stays false when a jump cuts the encoding short.
  bool whole = false;
};

void EncodeInto(Encoded& out, const PixelImage& image, int quality) {
  // Zeroed, so that destroying it works even if creating it has failed.
  jpeg_compress_struct jpeg{};
  JpegFaults faults;
  jpeg.err = &faults;
  if (!setjmp(faults.leave)) {
    jpeg_create_compress(&jpeg);
    jpeg_mem_dest(&jpeg, &out.bytes, &out.size);
    Encode(jpeg, image, quality);
    out.whole = true;
  }
  jpeg_destroy_compress(&jpeg);
}

// `tags` starts at the TIFF header, from which the offsets in it count. The first directory is
// searched; without a valid entry the image counts as upright.
int OrientationOfCamera(std::string_view tags) {
  constexpr uint16_t kOrientation = 0x112;
  constexpr size_t kValue = 8, kEntry = 12;
  ByteReader reader(tags, tags.starts_with("II") ? std::endian::little : std::endian::big);
  reader.Seek(4);
  reader.Seek(reader.U32());
  for (int left = reader.U16(); left > 0 && reader.Ok(); --left) {
    ByteReader entry = reader.Block(kEntry);
    if (entry.U16() != kOrientation) continue;
    // Behind the tag (2 bytes), the type (2) and the count (4). A 16-bit value fills the first
    // half of its field in both byte orders.
    entry.Seek(kValue);
    const int orientation = entry.U16();
    return orientation >= 1 && orientation <= 8 ? orientation : 1;
  }
  return 1;
}

constexpr uint16_t kFirstMark = 0xFFC0, kLastMark = 0xFFFE, kStartOfRows = 0xFFDA;
// The first is home to Exif and XMP, the second to IPTC notes.
constexpr uint16_t kApplication1 = 0xFFE1, kApplication13 = 0xFFED, kComment = 0xFFFE;

}  // namespace

// Copies segment by segment and leaves out the three kinds that carry notes. The orientation goes
// with them, as it stands in Exif. A chain that breaks before the first scan gives an empty
// string.
std::string JpegWithoutNotes(std::string_view bytes) {
  constexpr size_t kMark = 2;
  std::string kept(bytes.substr(0, kMark));
  ByteReader reader(bytes);
  reader.Skip(kMark);
  while (reader.Ok()) {
    const size_t begin = reader.Position();
    const uint16_t mark = reader.U16(), size = reader.U16();
    if (mark < kFirstMark || mark > kLastMark || size < kMark) break;
    // Behind this mark come coded rows without lengths to follow, so the rest is taken as it is.
    if (mark == kStartOfRows) return kept += bytes.substr(begin);
    // The size counts its own two bytes but not the mark: with a size of 16, 14 bytes are left to
    // skip and 18 are kept.
    reader.Skip(size - kMark);
    if (mark != kApplication1 && mark != kApplication13 && mark != kComment)
      kept += bytes.substr(begin, kMark + size);
  }
  return {};
}

int OrientationOfJpeg(std::string_view bytes) {
  // The length is given because the text contains zero bytes.
  constexpr std::string_view kCamera("Exif\0\0", 6);
  ByteReader reader(bytes);
  reader.Skip(2);
  while (reader.Ok()) {
    const uint16_t mark = reader.U16(), size = reader.U16();
    if (mark < kFirstMark || mark == kStartOfRows || size < 2) break;
    const std::string_view block = reader.Bytes(size - 2u);
    // Other notes use the same mark, so a block that starts differently doesn't end the search.
    if (mark == kApplication1 && block.starts_with(kCamera))
      return OrientationOfCamera(block.substr(kCamera.size()));
  }
  return 1;
}

OSErr ReadJpeg(std::string_view bytes, PixelImage& image, int part) {
  jpeg_decompress_struct jpeg{};
  JpegFaults faults;
  jpeg.err = &faults;
  // Keeps its first value when a jump skips the assignment; volatile makes it reliable to read
  // after one.
  volatile OSErr result = kImageUnreadable;
  if (!setjmp(faults.leave)) {
    jpeg_create_decompress(&jpeg);
    result = Decode(jpeg, bytes, image, part);
  }
  jpeg_destroy_decompress(&jpeg);
  return result;
}

std::string WriteJpeg(const PixelImage& image, int quality) {
  Encoded encoded;
  EncodeInto(encoded, image, quality);
  std::string bytes;
  if (encoded.whole) bytes.assign(reinterpret_cast<char*>(encoded.bytes), encoded.size);
  std::free(encoded.bytes);
  return bytes;
}

}  // namespace zv
