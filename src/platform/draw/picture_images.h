// Images inside pictures: their stored form, rows packed. For the drawing sources alone.
#pragma once

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_image.h"

namespace zv {

class ByteReader;
class ByteWriter;

struct PictureImage {
  std::unique_ptr<DrawImage> image;  // at its stored depth
  Rect from, to;
  int16_t mode;
  OwnedRegion mask;  // null: none
};

// Reads what follows the opcodes 0x0090 to 0x009B. False: damaged, or out of memory.
bool ReadPictureImage(ByteReader& data, uint16_t opcode, PictureImage* out);
// Null, and a fault of the reader, when the bytes are no region.
OwnedRegion ReadPictureRegion(ByteReader& data);
// Goes past the image of a pixel pattern, which has neither rectangles nor a mode.
void SkipPatternImage(ByteReader& data);

// Writes opcode and data of the part of a map that `from` shows; images that are too wide for one
// opcode become several.
void WritePictureImage(ByteWriter& out, const BitMap& source, const Rect& from, const Rect& to,
                       int mode, RgnHandle mask);

}  // namespace zv
