#include "platform/draw/jpeg_codec.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <span>

#include <jpeglib.h>

#include "platform/base/memory.h"

namespace zv {
namespace {

// libjpeg leaves its calls by a jump. The functions that it jumps back to hold nothing that would
// have to be destroyed on the way.
struct JpegFaults : jpeg_error_mgr {
  std::jmp_buf leave;

  JpegFaults() {
    jpeg_std_error(this);
    error_exit = [](j_common_ptr jpeg) {
      std::longjmp(static_cast<JpegFaults*>(jpeg->err)->leave, 1);
    };
    output_message = [](j_common_ptr) {};
  }
};

// Four inks, which most writers store inverted.
void TurnInksToLight(std::span<uint32_t> row, bool inverted) {
  for (uint32_t& pixel : row) {
    const uint32_t inks = inverted ? pixel : ~pixel, light = inks >> 24;
    const auto part = [=](int shift) { return (inks >> shift & 0xFF) * light / 255; };
    pixel = 0xFF000000 | part(0) << 16 | part(8) << 8 | part(16);
  }
}

OSErr Decode(jpeg_decompress_struct& jpeg, std::string_view bytes, PixelImage& image) {
  jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
  jpeg_read_header(&jpeg, TRUE);
  const bool hasInks = jpeg.num_components == 4;
  jpeg.out_color_space = hasInks ? JCS_CMYK : JCS_EXT_BGRA;  // 0xFFRRGGBB in a little-endian word
  if (const OSErr error = image.SetSize(jpeg.image_width, jpeg.image_height, bytes.size()))
    return error;
  jpeg_start_decompress(&jpeg);
  while (jpeg.output_scanline < jpeg.output_height) {
    uint32_t* pixels = image.Row(static_cast<int32_t>(jpeg.output_scanline));
    auto row = reinterpret_cast<JSAMPROW>(pixels);
    jpeg_read_scanlines(&jpeg, &row, 1);
    if (hasInks) TurnInksToLight({pixels, jpeg.output_width}, jpeg.saw_Adobe_marker);
  }
  jpeg_finish_decompress(&jpeg);
  return 0;
}

void Encode(jpeg_compress_struct& jpeg, const PixelImage& image, int quality) {
  jpeg.image_width = image.width;
  jpeg.image_height = image.height;
  jpeg.input_components = 4;
  jpeg.in_color_space = JCS_EXT_BGRX;
  jpeg_set_defaults(&jpeg);
  jpeg_set_quality(&jpeg, quality, TRUE);
  jpeg_start_compress(&jpeg, TRUE);
  while (jpeg.next_scanline < jpeg.image_height) {
    auto row = reinterpret_cast<JSAMPROW>(
        const_cast<uint32_t*>(image.Row(static_cast<int32_t>(jpeg.next_scanline))));
    jpeg_write_scanlines(&jpeg, &row, 1);
  }
  jpeg_finish_compress(&jpeg);
}

struct Encoded {
  unsigned char* bytes = nullptr;
  unsigned long size = 0;
  bool whole = false;
};

void EncodeInto(Encoded& out, const PixelImage& image, int quality) {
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

}  // namespace

OSErr ReadJpeg(std::string_view bytes, PixelImage& image) {
  jpeg_decompress_struct jpeg{};
  JpegFaults faults;
  jpeg.err = &faults;
  volatile OSErr result = kImageUnreadable;
  if (!setjmp(faults.leave)) {
    jpeg_create_decompress(&jpeg);
    result = Decode(jpeg, bytes, image);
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
