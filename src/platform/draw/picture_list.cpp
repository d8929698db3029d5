// Pictures as text, for tests.
#include <cstdio>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/picture_images.h"
#include "platform/draw/picture_opcodes.h"

namespace zv {
namespace {

// Data by letters: byte, word, long, eight bytes of a Pattern, Region, Text, font Name, Comment.
struct Listed {
  uint16_t opcode;
  const char* name;
  const char* data;
};
// This table is searched before the opcode ranges in ListOperation are tried, so an entry here
// decides how its opcode is listed.
constexpr Listed kListed[] = {
    {kOpClip, "clip", "R"},
    {kOpBackPattern, "back pattern", "P"},
    {kOpTextFont, "font", "w"},
    {kOpTextFace, "face", "b"},
    {kOpTextMode, "text mode", "w"},
    {kOpSpaceExtra, "space extra", "l"},
    {kOpPenSize, "pen size", "ww"},
    {kOpPenMode, "pen mode", "w"},
    {kOpPenPattern, "pen pattern", "P"},
    {kOpFillPattern, "fill pattern", "P"},
    {kOpOvalSize, "oval size", "ww"},
    {kOpOrigin, "origin", "ww"},
    {kOpTextSize, "text size", "w"},
    {kOpTextRatio, "text ratio", "wwww"},
    {kOpForeColor, "fore", "www"},
    {kOpBackColor, "back", "www"},
    {kOpHighlightNext, "highlight next", ""},
    {kOpHighlightColor, "highlight", "www"},
    {kOpOperationColor, "operation color", "www"},
    {kOpLine, "line", "wwww"},
    {kOpText, "text", "wwT"},
    {kOpFontName, "font name", "N"},
    {kOpShortComment, "comment", "w"},
    {kOpComment, "comment", "C"},
    {kOpEnd, "end", ""},
};
constexpr const char* kShapes[] = {"rect", "round rect", "oval", "arc", "polygon", "region"};
// The index is the low three bits of an opcode, so eight entries cover each possible value; 5 to 7
// show as "?".
constexpr const char* kVerbs[] = {"frame", "paint", "erase", "invert", "fill", "?", "?", "?"};

// Each number brings its own space in front, so results can be appended to a name or to each other
// without separators.
std::string Numbers(std::initializer_list<int> numbers) {
  std::string text;
  for (int number : numbers) text += ' ' + std::to_string(number);
  return text;
}

std::string Hex(std::string_view bytes) {
  std::string text = " ";
  char digits[3];
  // The unsigned type keeps bytes from 0x80 up positive; a signed one would be widened with its
  // sign and need more digits than the buffer holds.
  for (unsigned char byte : bytes) {
    std::snprintf(digits, sizeof digits, "%02X", byte);
    text += digits;
  }
  return text;
}

std::string Box(const Rect& r) { return Numbers({r.top, r.left, r.bottom, r.right}); }

std::string ListRegion(ByteReader& data) {
  const OwnedRegion region = ReadPictureRegion(data);
  // Bytes that are no region also put the reader at fault, so the list ends after this line.
  if (!region) return " damaged";
  Rect box;
  return Box(*GetRegionBounds(region.get(), &box)) +
         (IsRegionRectangular(region.get()) ? "" : " and more");
}

std::string ListData(ByteReader& data, const char* letters) {
  std::string text;
  for (; *letters; ++letters) {
    switch (*letters) {
      case 'b': text += Numbers({data.U8()}); break;
      case 'w': text += Numbers({data.S16()}); break;
      case 'l': text += Numbers({data.S32()}); break;
      case 'P': text += Hex(data.Bytes(8)); break;
      case 'R': text += ListRegion(data); break;
      case 'T': text.append(" \"").append(data.PString()).append("\""); break;
      case 'N':
        // The length word is passed over, because the font number and the name behind it are read
        // with the letters "wT".
        data.Skip(2);
        text += ListData(data, "wT");
        break;
      case 'C':
        text += Numbers({data.S16()});
        text += Hex(data.Bytes(data.U16()));
        break;
    }
  }
  return text;
}

std::string ListShape(ByteReader& data, uint16_t opcode) {
  // For 0x0069 the verb is 0x69 & 7 = 1, "paint", the shape is (0x69 - 0x30) / 0x10 = 3, "arc",
  // and the bit 8 adds "again".
  std::string text = std::string(kVerbs[opcode & 7]) + ' ' + kShapes[(opcode - kOpRect) / 0x10];
  const int kind = opcode & 0xF0;
  // A repeated shape stores no geometry. The size of a polygon is in bytes and counts its own
  // word: 26 leaves 26 / 2 - 1 = 12 words, four for the box and eight for four corners.
  if (opcode & 8)
    text += " again";
  else if (kind == kOpRegion)
    return text + ListRegion(data);
  else if (kind == kOpPolygon)
    for (int left = data.U16() / 2 - 1; left > 0 && data.Ok(); --left) text += ListData(data, "w");
  else
    text += ListData(data, "wwww");
  // An arc stores its two angles even when it repeats the last rectangle, so they are read in both
  // cases.
  return kind == kOpArc ? text + ListData(data, "ww") : text;
}

std::string ListImage(ByteReader& data, uint16_t opcode) {
  PictureImage image;
  if (!ReadPictureImage(data, opcode, &image)) return "image damaged";
  return "image" + Numbers({DepthOf(image.image->Map())}) + " bits" + Box(image.from) + " to" +
         Box(image.to) + " mode" + Numbers({image.mode}) + (image.mask ? " masked" : "");
}

std::string ListOperation(ByteReader& data, uint16_t opcode) {
  for (const Listed& listed : kListed)
    if (listed.opcode == opcode) return listed.name + ListData(data, listed.data);
  if (opcode >= kOpRect && opcode < kOpBits) return ListShape(data, opcode);
  if (opcode >= kOpBits && opcode <= kOpDirectBits + 1) return ListImage(data, opcode);
  const size_t start = data.Position();
  // Without a known length the next opcode can't be found; the fault ends the loop in
  // DrawTestListPicture once this line is added.
  if (!SkipPictureData(data, opcode)) data.Fail();
  // Four hex digits, up to twenty for a 64-bit size, eight other characters and the closing zero
  // make 33.
  char text[40];
  std::snprintf(text, sizeof text, "%04X, %zu bytes", opcode, data.Position() - start);
  return text;
}

}  // namespace

std::string DrawTestListPicture(PicHandle picture) {
  constexpr int kOperations = sizeof(Picture) + 2 + 2 + 2 + 24;  // version and header
  const auto handle = reinterpret_cast<Handle>(picture);
  ByteReader data(*handle, GetHandleSize(handle));
  data.Skip(kOperations);
  std::string list;
  for (uint16_t opcode = kOpNothing; opcode != kOpEnd && data.Ok();) {
    // Opcodes stand at even offsets, counted here from the start of the handle, so data of odd
    // length has a filler byte behind it.
    if (data.Position() & 1) data.Skip(1);
    opcode = data.U16();
    list += (data.Ok() ? ListOperation(data, opcode) : "cut off") + '\n';
  }
  return list;
}

}  // namespace zv
