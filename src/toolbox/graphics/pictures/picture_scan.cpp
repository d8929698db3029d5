/*
 * Walks through the operations of a picture by knowing how much data follows each number, without
 * understanding what they draw. Next reads a number and lets SkipData move the reader behind the
 * data, using a table and, for images and patterns, routines that read their headers. Once the
 * reader has failed, the walk is over, so a search from the start needs a new PictureScan. The
 * functions at the end make such walks to examine a picture or, in LimitPictureComponents, to
 * correct it in place.
 */
#include "toolbox/graphics/pictures/picture_scan.h"

#include <algorithm>

namespace zv {
namespace {

constexpr uint16_t kDirectBits = 0x9A, kDirectBitsInRegion = 0x9B, kEnd = 0xFF;
constexpr uint16_t kFlags = 0xC000;  // beside the length of rows

enum class Data : uint8_t {
  kFixed,       // so many bytes
  kWordLength,  // behind so many bytes a length, and as much data
  kLongLength,
  kWithLength,  // a length that counts itself
  kText,        // behind so many bytes a text with its length
  kPattern,
  kPackedRows,
  kDirectRows,
  kUnknown,
};
struct Operations {
  uint16_t last;
  Data data;
  int16_t bytes = 0;
};
using enum Data;
// Each row holds for the numbers behind the last one of the row before, up to its own. 0x0030
// falls into the row of 0x0037 and has 8 bytes. The rows must stay in ascending order for the
// binary search, and the row 0xFFFF makes sure that it finds one.
constexpr Operations kOperations[] = {
    {0x0000, kFixed, 0},      {0x0001, kWithLength}, {0x0002, kFixed, 8},   {0x0005, kFixed, 2},
    {0x0007, kFixed, 4},      {0x0008, kFixed, 2},   {0x000A, kFixed, 8},   {0x000C, kFixed, 4},
    {0x000D, kFixed, 2},      {0x000F, kFixed, 4},   {0x0010, kFixed, 8},   {0x0011, kFixed, 2},
    {0x0014, kPattern},       {0x0016, kFixed, 2},   {0x0019, kFixed, 0},   {0x001B, kFixed, 6},
    {0x001C, kFixed, 0},      {0x001D, kFixed, 6},   {0x001E, kFixed, 0},   {0x001F, kFixed, 6},
    {0x0020, kFixed, 8},      {0x0021, kFixed, 4},   {0x0022, kFixed, 6},   {0x0023, kFixed, 2},
    {0x0027, kWordLength},    {0x0028, kText, 4},    {0x002A, kText, 1},    {0x002B, kText, 2},
    {0x002C, kText, 4},       {0x002D, kFixed, 10},  {0x002E, kFixed, 8},   {0x002F, kWordLength},
    {0x0037, kFixed, 8},      {0x003F, kFixed, 0},   {0x0047, kFixed, 8},   {0x004F, kFixed, 0},
    {0x0057, kFixed, 8},      {0x005F, kFixed, 0},   {0x0067, kFixed, 12},  {0x006F, kFixed, 4},
    {0x0077, kWithLength},    {0x007F, kFixed, 0},   {0x0087, kWithLength}, {0x008F, kFixed, 0},
    {0x0091, kUnknown},       {0x0097, kWordLength}, {0x0098, kPackedRows}, {0x0099, kUnknown},
    {0x009A, kDirectRows},    {0x009B, kUnknown},    {0x009F, kWordLength}, {0x00A0, kFixed, 2},
    {0x00A1, kWordLength, 2}, {0x00AF, kWordLength}, {0x00CF, kFixed, 0},   {0x00FE, kLongLength},
    {0x00FF, kUnknown},       {0x01FF, kFixed, 2},   {0x02FE, kFixed, 4},   {0x02FF, kFixed, 2},
    {0x0AFF, kFixed, 22},     {0x0B00, kFixed, 0},   {0x0BFF, kFixed, 22},  {0x7EFF, kFixed, 24},
    {0x7FFF, kFixed, 254},    {0x80FF, kFixed, 0},   {0xFFFF, kLongLength},
};

}  // namespace

PictureScan::PictureScan(std::string_view picture) : fData(picture) {
  // The size takes 2 bytes and the frame four numbers of 2 bytes each.
  constexpr size_t kSizeAndFrame = 10;
  fData.Skip(kSizeAndFrame);
}

bool PictureScan::Next(uint16_t& operation) {
  if (!fData.Ok()) return false;
  // Operations begin at even places, so data of odd length are followed by a filling byte.
  if (fData.Position() % 2 != 0) fData.Skip(1);
  fPlace = fData.Position();
  operation = fData.U16();
  if (!fData.Ok()) return false;
  const bool goesOn = SkipData(operation);
  // The operation itself is still reported, and only the following call returns false. That is how
  // the end and operations of unknown length can be found at all.
  if (!goesOn) fData.Fail();
  return true;
}

// Goes on behind the operation found last, so repeated calls give one after the other. The end
// stops the search and is never an answer itself.
bool PictureScan::Find(uint16_t operation) {
  for (uint16_t found; Next(found) && found != kEnd;)
    if (found == operation) return true;
  return false;
}

// False: it tells no length.
bool PictureScan::SkipData(uint16_t operation) {
  const Operations& kind = *std::ranges::lower_bound(kOperations, operation, {}, &Operations::last);
  // For data with a length these are the bytes in front of it, for instance the 4 bytes before a
  // text of 0x0028.
  if (kind.data != kFixed) fData.Skip(static_cast<size_t>(kind.bytes));
  switch (kind.data) {
    case kFixed: fData.Skip(static_cast<size_t>(kind.bytes)); break;
    case kWordLength: fData.Skip(fData.U16()); break;
    case kLongLength: fData.Skip(fData.U32()); break;
    // A length of 10 leaves 8 bytes to skip. Less than 2 is taken as 2, or the subtraction would
    // wrap around to a huge number.
    case kWithLength: fData.Skip(std::max(fData.U16(), uint16_t{2}) - size_t{2}); break;
    case kText: fData.Skip(fData.U8()); break;
    case kPattern: SkipPattern(); break;
    case kPackedRows: SkipPackedBits(); break;
    case kDirectRows: return SkipDirectBits();
    case kUnknown: return false;
  }
  return fData.Ok();
}

// Rows of fewer than 8 bytes lie there unpacked. Longer ones each begin with their packed length,
// in one byte up to a rowBytes of 250 and in two above. The loop stops when the data run out,
// however many rows the bounds claim.
void PictureScan::SkipRows(uint32_t rowBytes, int32_t rows) {
  constexpr uint32_t kPlain = 8, kShort = 250;
  rows = std::max(rows, 0);
  if (rowBytes < kPlain) return fData.Skip(size_t{rowBytes} * static_cast<size_t>(rows));
  for (int32_t row = 0; row < rows && fData.Ok(); ++row)
    fData.Skip(rowBytes > kShort ? fData.U16() : fData.U8());
}

void PictureScan::SkipPattern() {
  constexpr uint16_t kOneColour = 2;
  constexpr size_t kPlainPattern = 8, kColour = 6, kBaseAddress = 4, kBehindBounds = 36, kEntry = 8;
  const uint16_t kind = fData.U16();
  fData.Skip(kPlainPattern);
  // A pattern of a single colour has just that colour behind the plain pattern; others go on with
  // a pixel map, a colour table and rows.
  if (kind == kOneColour) return fData.Skip(kColour);
  fData.Skip(kBaseAddress);
  const uint32_t rowBytes = fData.U16() & ~uint32_t{kFlags};
  const int32_t top = fData.S16();
  fData.Skip(2);
  const int32_t bottom = fData.S16();
  fData.Skip(2 + kBehindBounds + kColour);
  // The table stores the number of its last entry: 255 stands for 256 entries, which are 2048
  // bytes.
  fData.Skip((size_t{fData.U16()} + 1) * kEntry);
  SkipRows(rowBytes, bottom - top);
}

void PictureScan::SkipPackedBits() {
  constexpr size_t kBehindBounds = 36 + 6, kEntry = 8, kPlaces = 18;
  const uint32_t rowBytes = fData.U16() & ~uint32_t{kFlags};
  const int32_t top = fData.S16();
  fData.Skip(2);
  const int32_t bottom = fData.S16();
  fData.Skip(2 + kBehindBounds);
  // Behind the colours lie two rectangles of 8 bytes and a mode of 2, which make the 18 bytes of
  // kPlaces.
  fData.Skip((size_t{fData.U16()} + 1) * kEntry + kPlaces);
  SkipRows(rowBytes, bottom - top);
}

// Reads the map only as far as its packing, since that decides how the rows are stored. Unpacked
// rows are skipped at once, packed ones row by row; with another packing the length is unknown and
// the walk ends.
bool PictureScan::SkipDirectBits() {
  constexpr size_t kBaseAddress = 4, kRest = 50;
  constexpr uint16_t kNotPacked = 1, kPackedParts = 4;
  fData.Skip(kBaseAddress);
  const uint32_t rowBytes = fData.U16() & ~uint32_t{kFlags};
  const int32_t top = fData.S16();
  fData.Skip(2);
  const int32_t bottom = fData.S16();
  fData.Skip(2 + 2);
  const uint16_t packing = fData.U16();
  fData.Skip(kRest);
  const auto rows = static_cast<size_t>(std::max(bottom - top, 0));
  if (packing == kNotPacked)
    fData.Skip(rowBytes * rows);
  else if (packing == kPackedParts)
    SkipRows(rowBytes, bottom - top);
  else
    return false;
  return fData.Ok();
}

bool HasCompressedImage(std::string_view picture) {
  constexpr uint16_t kCompressedImage = 0x8200, kOtherImage = 0x8201;
  // Each search has its own scan, as the first may have run to the end.
  return PictureScan(picture).Find(kCompressedImage) || PictureScan(picture).Find(kOtherImage);
}

bool IsPictureOfImages(std::string_view picture) {
  constexpr uint16_t kNothing = 0, kClip = 1, kVersion = 0x11, kComment = 0xA0, kLongComment = 0xA1,
                     kVersionNumber = 0x02FF, kHeader = 0x0C00, kPackedBits = 0x98;
  constexpr uint16_t kHarmless[] = {kNothing,     kClip,          kVersion, kComment,
                                    kLongComment, kVersionNumber, kHeader};
  constexpr size_t kNumber = 2, kDirectMap = 50, kIndexedMap = 52, kColour = 8;
  bool hasImage = false;
  PictureScan scan(picture);
  for (uint16_t operation; scan.Next(operation);) {
    // Only a picture that reaches its end operation can pass; one that breaks off before gets
    // false below.
    if (operation == kEnd) return hasImage;
    if (std::ranges::find(kHarmless, operation) != std::end(kHarmless)) continue;
    if (operation != kDirectBits && operation != kPackedBits) return false;
    // The scan is already behind this image, so a second reader goes over its header again.
    ByteReader places(picture.substr(scan.GetPlace() + kNumber));
    places.Skip(operation == kDirectBits ? kDirectMap : kIndexedMap);
    if (operation == kPackedBits) places.Skip((size_t{places.U16()} + 1) * kColour);
    int16_t from[4], to[4];
    for (int16_t* edges : {from, to})
      for (int i = 0; i < 4; ++i) edges[i] = places.S16();
    // The edges are top, left, bottom and right. From 0, 0, 100, 200 to 10, 10, 110, 210 both are
    // 100 high and 200 wide, so nothing is scaled.
    const bool hasOwnSize =
        to[2] - to[0] == from[2] - from[0] && to[3] - to[1] == from[3] - from[1];
    if (!places.Ok() || !hasOwnSize) return false;
    hasImage = true;
  }
  return false;
}

bool LimitPictureComponents(std::string& picture) {
  constexpr size_t kComponentSize = 38;  // behind the operation's number
  constexpr int16_t kMost = 8;
  bool isChanged = false;
  for (const uint16_t operation : {kDirectBits, kDirectBitsInRegion}) {
    for (PictureScan scan(picture); scan.Find(operation);) {
      // Counted from the first byte of the operation's number, which is what GetPlace gives.
      const size_t place = scan.GetPlace() + kComponentSize;
      if (place + 2 > picture.size()) break;
      if (ByteReader(std::string_view(picture).substr(place)).S16() <= kMost) continue;
      // The number has its high byte first: 00 10, which is 16, becomes 00 08. Overwriting keeps
      // the length of the string, so the scan's view of it stays valid.
      picture[place] = 0;
      picture[place + 1] = kMost;
      isChanged = true;
    }
  }
  return isChanged;
}

}  // namespace zv
