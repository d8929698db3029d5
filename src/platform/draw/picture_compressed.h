// Compressed images inside pictures. For the drawing sources alone.
#pragma once

#include <memory>

#include "platform/draw/draw_core.h"
#include "platform/draw/image_codecs.h"

namespace zv {

class ByteReader;
class ByteWriter;

struct CompressedImage {
  std::shared_ptr<const PixelImage> image;  // null: nobody can read it
  Rect from, to;
  int16_t mode;
  OwnedRegion mask;  // null: none
};

// Reads what follows the length of opcode 0x8200. Photographs needn't have more pixels than show
// where they are drawn: so many for each point of the picture.
constexpr double kAllPixels = 0;
CompressedImage ReadCompressedImage(ByteReader data, double pixelsPerPoint = kAllPixels);
// Goes to the image of opcode 0x8201, whose own rectangles place it.
void SkipImagePlacement(ByteReader& data);
// Writes opcode and data of a file's bytes.
void WriteCompressedImage(ByteWriter& out, std::string_view file, int width, int height,
                          const Rect& to, int mode, RgnHandle mask);

// The images drawn lately are kept, since lists draw the same ones again and again. Null with the
// reason in `error`, which may be null.
std::shared_ptr<const PixelImage> DecodeImage(std::string_view bytes, OSErr* error = nullptr);

// Through the port's procedures, in as many pieces as maps can hold. Clear parts show what lies
// below on screens, and white on paper and in pictures that are being recorded.
void DrawPixelImage(CGrafPtr port, const PixelImage& image, const Rect& from, const Rect& to,
                    int mode, RgnHandle mask);

}  // namespace zv
