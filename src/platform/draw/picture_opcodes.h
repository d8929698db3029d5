// The operations that pictures are made of, and what stands behind each in the stored bytes.
// For the drawing sources alone.
#pragma once

#include <cstdint>

namespace zv {

class ByteReader;

enum PictureOpcode : uint16_t {
  kOpNothing = 0x0000,
  kOpClip = 0x0001,
  kOpBackPattern = 0x0002,
  kOpTextFont = 0x0003,
  kOpTextFace = 0x0004,
  kOpTextMode = 0x0005,
  kOpSpaceExtra = 0x0006,
  kOpPenSize = 0x0007,
  kOpPenMode = 0x0008,
  kOpPenPattern = 0x0009,
  kOpFillPattern = 0x000A,
  kOpOvalSize = 0x000B,
  kOpOrigin = 0x000C,
  kOpTextSize = 0x000D,
  kOpClassicForeColor = 0x000E,
  kOpClassicBackColor = 0x000F,
  kOpTextRatio = 0x0010,
  kOpVersion = 0x0011,
  kOpBackPixelPattern = 0x0012,
  kOpPenPixelPattern = 0x0013,
  kOpFillPixelPattern = 0x0014,
  kOpPenFraction = 0x0015,
  kOpCharExtra = 0x0016,
  kOpForeColor = 0x001A,
  kOpBackColor = 0x001B,
  kOpHighlightNext = 0x001C,
  kOpHighlightColor = 0x001D,
  kOpDefaultHighlight = 0x001E,
  kOpOperationColor = 0x001F,
  kOpLine = 0x0020,
  kOpLineFrom = 0x0021,
  kOpShortLine = 0x0022,
  kOpShortLineFrom = 0x0023,
  kOpText = 0x0028,
  kOpTextRight = 0x0029,
  kOpTextDown = 0x002A,
  kOpTextRightDown = 0x002B,
  kOpFontName = 0x002C,
  // Shapes: kind x 16 + the verb, + 8 for "the same shape as last time".
  kOpRect = 0x0030,
  kOpRoundRect = 0x0040,
  kOpOval = 0x0050,
  kOpArc = 0x0060,
  kOpPolygon = 0x0070,
  kOpRegion = 0x0080,
  kOpBits = 0x0090,  // + 1: with a mask region
  kOpPackedBits = 0x0098,
  kOpDirectBits = 0x009A,
  kOpShortComment = 0x00A0,
  kOpComment = 0x00A1,
  kOpEnd = 0x00FF,
  kOpHeader = 0x0C00,
  kOpCompressedImage = 0x8200,
  kOpUncompressedImage = 0x8201,  // an image as above behind a placement
};

constexpr uint16_t kPictureVersion2 = 0x02FF;
constexpr uint16_t kPictureVersion1 = 0x1101;  // opcode and version, a byte each

// Goes past the data of an operation that is not drawn. False: the rest can't be understood.
bool SkipPictureData(ByteReader& data, uint16_t opcode);

}  // namespace zv
