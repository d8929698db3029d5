/*
 * Reads and writes the bit maps and pixel maps that pictures hold, with their colour tables,
 * rectangles and mask regions. Reading follows the stored order, and a fault puts the reader into
 * a failed state that ReadRows turns into a null image at the end. Writing crops the source first,
 * then stores up to 8 bits a pixel with a table and deeper ones as 32-bit strips. Both directions
 * must agree on when rows are packed and how wide their length is, which the row bytes in the map
 * decide.
 */
#include "platform/draw/picture_images.h"

#include <algorithm>
#include <cstring>

#include "platform/base/bytes.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_stored.h"
#include "platform/draw/picture_opcodes.h"

namespace zv {
namespace {

enum PackType : int16_t {
  kPackDefault = 0,
  kPackNone = 1,
  kPackNoAlpha = 2,  // three bytes a pixel
  kPackWords = 3,
  kPackPlanes = 4,  // in each row the reds, the greens, the blues
};

constexpr int kShortestPackedRow = 8;    // bytes; shorter rows lie as they are
constexpr int kLongestByteLength = 250;  // rows beyond have a length of 16 bits

int Width(const Rect& r) { return r.right - r.left; }
int Height(const Rect& r) { return r.bottom - r.top; }

// --- Packed rows: a count and bytes as they are, or a negative count and one unit to repeat ---

void Unpack(std::string_view packed, int unit, std::vector<uint8_t>& row) {
  // `row` has its final size already. Packed data beyond it is ignored, and bytes that the data
  // doesn't reach keep their old values.
  ByteReader data(packed);
  size_t at = 0;
  while (data.Left() && data.Ok() && at < row.size()) {
    const auto count = static_cast<int8_t>(data.U8());
    // This count stands for nothing and has no bytes behind it.
    if (count == -128) continue;
    // 2 means three units as they are, -2 one unit three times.
    const size_t units = count >= 0 ? count + 1 : 1 - count;
    const std::string_view bytes = data.Bytes(count >= 0 ? units * unit : unit);
    // One loop serves both cases, as the remainder only wraps round for a unit that repeats.
    // Without the check for empty bytes it would divide by 0.
    for (size_t i = 0; i < units * unit && !bytes.empty() && at < row.size(); ++i)
      row[at++] = static_cast<uint8_t>(bytes[i % bytes.size()]);
  }
}

// 5 5 5 5 7 8 becomes -3 5, then 1 7 8. `rowBytes` is that of the map and can differ from the size
// of `row`.
void WritePackedRow(ByteWriter& out, const std::vector<uint8_t>& row, int rowBytes) {
  // The most that one count can express in either form, as 127 or as -127.
  constexpr size_t kMost = 128;
  std::string packed;
  for (size_t at = 0; at < row.size();) {
    const auto runFrom = [&](size_t start) {
      size_t end = start + 1;
      while (end < row.size() && end - start < kMost && row[end] == row[start]) ++end;
      return end - start;
    };
    // A run of two saves nothing over plain bytes, and would cost a count more in the midst of
    // them.
    if (const size_t run = runFrom(at); run >= 3) {
      packed += {static_cast<char>(1 - static_cast<int>(run)), static_cast<char>(row[at])};
      at += run;
      continue;
    }
    // Plain bytes go on until a run worth packing begins.
    size_t end = at + 1;
    while (end < row.size() && end - at < kMost && runFrom(end) < 3) ++end;
    packed += static_cast<char>(end - at - 1);
    packed.append(row.begin() + at, row.begin() + end);
    at = end;
  }
  // ReadRows makes the same choice from the map, so the packed size must not influence it. At 250
  // bytes a row without runs packs to 252, which fits in one byte.
  if (rowBytes > kLongestByteLength)
    out.U16(static_cast<uint16_t>(packed.size()));
  else
    out.U8(static_cast<uint8_t>(packed.size()));
  out.Bytes(packed);
}

// --- Reading ---

// A map as it stands in pictures: without its address, and of bit maps only rows and bounds.
StoredPixMap ReadMap(ByteReader& data) {
  StoredPixMap map{};
  // The flag in the first word tells which of the two kinds follows, so it is looked at before
  // anything is taken.
  ByteReader ahead = data;
  const bool whole = ahead.U16() & kPixMapFlag;
  const std::string_view bytes =
      data.Bytes((whole ? sizeof(StoredPixMap) : sizeof(StoredBitMap)) - sizeof map.baseAddr);
  if (!bytes.empty()) std::memcpy(&map.rowBytes, bytes.data(), bytes.size());
  // Bit maps don't store a depth; with this one they pass through the same code as pixel maps.
  if (!whole) map.pixelSize = 1;
  return map;
}

CTabHandle ReadTable(ByteReader& data) {
  ByteReader ahead = data;
  // The table stores its last index: 255 means 256 entries. The header is read ahead, because the
  // size of the whole depends on it.
  const int entries = ahead.Get<StoredColorTable>().size + 1;
  const std::string_view bytes =
      data.Bytes(sizeof(StoredColorTable) + std::max(entries, 0) * sizeof(StoredColorSpec));
  CTabHandle table = DrawReadColorTable(bytes.data(), static_cast<int32_t>(bytes.size()));
  if (!table) data.Fail();
  return table;
}

// How the parts of a 32-bit pixel lie in an unpacked row.
struct Layout {
  // Where the first red is, the step to the next pixel, and the step from red to green and from
  // green to blue.
  int firstRed, betweenPixels, betweenParts;
};

Layout LayoutOf(int packType, int parts, int width) {
  switch (packType) {
    case kPackNone: return {1, 4, 1};
    case kPackNoAlpha: return {0, 3, 1};
    // Rows of four planes start with one that isn't used. At a width of 10 the reds then begin at
    // 10, the greens at 20 and the blues at 30.
    default: return {parts == 4 ? width : 0, 1, width};
  }
}

std::unique_ptr<DrawImage> ReadRows(ByteReader& data, const StoredPixMap& map, CTabHandle table) {
  const int depth = map.pixelSize, rowBytes = map.rowBytes & kRowBytesMask;
  const int width = Width(map.bounds), parts = map.cmpCount == 4 ? 4 : 3;
  int packType = map.packType;
  if (depth > 8 && packType == kPackDefault) packType = depth == 16 ? kPackWords : kPackPlanes;
  // Rows this short are never packed, whatever the map says.
  if (rowBytes < kShortestPackedRow && packType != kPackNoAlpha) packType = kPackNone;
  const bool packs = depth <= 8 ? rowBytes >= kShortestPackedRow : packType >= kPackWords;

  size_t rowSize = rowBytes;
  // The size of a row as it is stored, which for these two types depends on the width and not on
  // `rowBytes`.
  if (depth == 32 && packType == kPackNoAlpha) rowSize = width * 3;
  if (depth == 32 && packType == kPackPlanes) rowSize = width * parts;
  const bool isThere =
      rowBytes * 8 >= width * depth && data.Expect(Height(map.bounds), packs ? 2 : rowSize);
  auto image = isThere ? DrawImage::Make(depth, map.bounds, table) : nullptr;
  if (!image) {
    data.Fail();
    return nullptr;
  }

  std::vector<uint8_t> row(rowSize);
  const Layout layout = LayoutOf(packType, parts, width);
  for (int v = map.bounds.top; v < map.bounds.bottom; ++v) {
    if (packs) {
      const size_t length = rowBytes > kLongestByteLength ? data.U16() : data.U8();
      // Words repeat as pairs of bytes. The depth is asked too, since indexed maps may carry any
      // pack type.
      Unpack(data.Bytes(length), packType == kPackWords && depth == 16 ? 2 : 1, row);
    } else if (const std::string_view bytes = data.Bytes(rowSize); !bytes.empty()) {
      std::memcpy(row.data(), bytes.data(), bytes.size());
    }
    if (depth == 32) {
      uint32_t* to = image->Pixels(v);
      const uint8_t* red = row.data() + layout.firstRed;
      for (int i = 0; i < width; ++i, red += layout.betweenPixels)
        to[i] = red[0] << 16 | red[layout.betweenParts] << 8 | red[2 * layout.betweenParts];
    } else if (depth == 16) {
      auto* to = reinterpret_cast<uint16_t*>(image->Row(v));
      // Stored with the high byte first.
      for (int i = 0; i < width; ++i) to[i] = reinterpret_cast<const beu16&>(row[2 * i]);
    } else {
      // Stored rows can be longer or shorter than those of the new map.
      std::copy_n(row.begin(), std::min<size_t>(rowSize, RowBytesOf(image->Map())), image->Row(v));
    }
  }
  // One bad row spoils the image, even if the others were read.
  return data.Ok() ? std::move(image) : nullptr;
}

bool IsDepth(int depth, bool direct) {
  return direct ? depth == 16 || depth == 32 : depth == 1 || depth == 2 || depth == 4 || depth == 8;
}

// --- Writing ---

StoredPixMap MapOfImage(int depth, const Rect& bounds) {
  StoredPixMap stored;
  DrawWritePixMap(DescribePixMap(depth, bounds), &stored);
  return stored;
}

void WriteMap(ByteWriter& out, const StoredPixMap& map) {
  // Starts behind the address, as ReadMap expects.
  out.Bytes(&map.rowBytes, sizeof map - sizeof map.baseAddr);
}

// The table of a map; from white to black when it has none.
void WriteTable(ByteWriter& out, const BitMap& map) {
  if (const CTabHandle table = IsPixMap(map) ? static_cast<const PixMap&>(map).table : nullptr) {
    std::vector<char> bytes(DrawColorTableBytes(table));
    DrawWriteColorTable(table, bytes.data());
    out.Bytes(bytes.data(), bytes.size());
    return;
  }
  // Greys in even steps: at a depth of 2 the entries are 0xFFFF, 0xAAAA, 0x5555 and 0.
  const int last = (1 << DepthOf(map)) - 1;
  out.U32(0);
  out.U16(0);
  out.U16(static_cast<uint16_t>(last));
  for (int i = 0; i <= last; ++i) {
    const auto part = static_cast<uint16_t>(0xFFFF - 0xFFFF * i / last);
    for (uint16_t word : {static_cast<uint16_t>(i), part, part, part}) out.U16(word);
  }
}

struct Placement {
  Rect from, to;
  int mode;
  RgnHandle mask;
};

// The order in which ReadPictureImage takes them. Whether a region follows isn't noted here but in
// the lowest bit of the opcode, so the callers set that from the same mask.
void WritePlacement(ByteWriter& out, const Placement& place) {
  beRect box;
  for (const Rect& rect : {place.from, place.to}) out.Put(box = rect);
  out.U16(static_cast<uint16_t>(place.mode));
  if (place.mask) {
    const std::vector<uint8_t> region = RegionToBytes(place.mask);
    out.Bytes(region.data(), region.size());
  }
}

void WriteDirect(ByteWriter& out, const BitMap& source, const Rect& crop, const Placement& place) {
  const int width = Width(crop);
  StoredPixMap map = MapOfImage(32, crop);
  // Only a width of 1 stays below the limit, which is why the loop below can write a single pixel
  // for the row.
  map.packType = width * 4 < kShortestPackedRow ? kPackNone : kPackPlanes;
  out.U16(kOpDirectBits + (place.mask ? 1 : 0));
  // Stands in the place of the map's address; ReadPictureImage skips it.
  out.U32(0xFF);
  WriteMap(out, map);
  WritePlacement(out, place);

  const DeepPixels pixels(source, crop, DeepPixels::kRead);
  std::vector<uint8_t> row(width * 3);
  for (int v = crop.top; v < crop.bottom; ++v) {
    const uint32_t* pixel = pixels.At(crop.left, v);
    if (map.packType == kPackNone) {
      out.U32(*pixel & kPixelMask);
      continue;
    }
    // Sorts the row into a plane each of red, green and blue, where equal neighbours are more
    // likely to form runs.
    for (int i = 0; i < width; ++i)
      for (int part = 0; part < 3; ++part)
        row[part * width + i] = static_cast<uint8_t>(pixel[i] >> (16 - 8 * part));
    // Four bytes a pixel although only three are packed: at a width of 70 the map's rows have 280
    // bytes, so the length takes 16 bits even for a row of 210.
    WritePackedRow(out, row, width * 4);
  }
}

void WriteIndexed(ByteWriter& out, const BitMap& source, const Rect& crop, const Placement& place) {
  const int depth = DepthOf(source);
  StoredPixMap map = MapOfImage(depth, crop);
  // Widened to the limit, so that every row is packed. Ten pixels of 1 bit need 2 bytes and are
  // stored as 8.
  const int rowBytes = std::max(map.rowBytes & kRowBytesMask, kShortestPackedRow);
  map.rowBytes = static_cast<int16_t>(rowBytes | kPixMapFlag);
  out.U16(kOpPackedBits + (place.mask ? 1 : 0));
  WriteMap(out, map);
  WriteTable(out, source);
  WritePlacement(out, place);

  for (int v = crop.top; v < crop.bottom; ++v) {
    // New for each row, so the bytes behind the pixels are 0.
    std::vector<uint8_t> row(rowBytes);
    const char* from = source.baseAddr + ptrdiff_t{v - source.bounds.top} * RowBytesOf(source);
    // Counted in bits, as the crop may begin inside a byte: the fourth pixel at a depth of 4
    // starts at bit 12. In the stored row it moves to bit 0.
    CopyRowBits(from, (crop.left - source.bounds.left) * depth, row.data(), 0, Width(crop) * depth);
    WritePackedRow(out, row, rowBytes);
  }
}

}  // namespace

bool ReadPictureImage(ByteReader& data, uint16_t opcode, PictureImage* out) {
  const bool direct = opcode >= kOpDirectBits;
  if (direct) data.Skip(4);
  const StoredPixMap map = ReadMap(data);
  // Reading goes on after a failure; the state of the reader makes ReadRows return null in the
  // end.
  if (!IsDepth(map.pixelSize, direct)) data.Fail();
  const bool hasTable = !direct && (map.rowBytes & kPixMapFlag);
  CTabHandle table = hasTable && data.Ok() ? ReadTable(data) : nullptr;
  out->from = data.Get<beRect>();
  out->to = data.Get<beRect>();
  out->mode = data.S16();
  // An odd opcode announces a region.
  out->mask = opcode & 1 ? ReadPictureRegion(data) : nullptr;
  out->image = ReadRows(data, map, table);
  return out->image != nullptr;
}

OwnedRegion ReadPictureRegion(ByteReader& data) {
  OwnedRegion region = MakeRegion();
  // Taken from a copy, because the region's length is known only after it has been parsed.
  const std::string_view rest = ByteReader(data).Rest();
  const size_t used =
      RegionFromBytes({reinterpret_cast<const uint8_t*>(rest.data()), rest.size()}, region.get());
  data.Skip(used);
  if (used) return region;
  data.Fail();
  return nullptr;
}

void SkipPatternImage(ByteReader& data) {
  data.Skip(4);
  const StoredPixMap map = ReadMap(data);
  // No opcode tells the kind here, so the depth itself selects the list to check against.
  if (!IsDepth(map.pixelSize, map.pixelSize > 8)) data.Fail();
  // Packed rows have to be read to find where they end; the image is dropped.
  ReadRows(data, map, data.Ok() ? ReadTable(data) : nullptr);
}

// The map holds only the crop, but `from` and `to` are stored in full: they use the same
// coordinates as the map's bounds, so the scale stays the same.
void WritePictureImage(ByteWriter& out, const BitMap& source, const Rect& from, const Rect& to,
                       int mode, RgnHandle mask) {
  if (mask && RegionToBytes(mask).empty()) {  // too large to store: half of it at a time
    Rect half;
    GetRegionBounds(mask, &half);
    const auto middle = static_cast<int16_t>((half.top + half.bottom) / 2);
    for (const auto& [top, bottom] : {std::pair(half.top, middle), {middle, half.bottom}}) {
      // A mask one row high can't be divided further, and this ends the recursion.
      if (bottom - top >= Height(half)) return;
      const OwnedRegion part = MakeRegion({top, half.left, bottom, half.right});
      SectRgn(mask, part.get(), part.get());
      WritePictureImage(out, source, from, to, mode, part.get());
    }
    return;
  }
  Rect crop;
  if (!source.baseAddr || !SectRect(&from, &source.bounds, &crop)) return;
  if (DepthOf(source) <= 8) return WriteIndexed(out, source, crop, {from, to, mode, mask});
  if (Width(crop) <= kWidestDeepMap) return WriteDirect(out, source, crop, {from, to, mode, mask});
  Rect strip = crop;
  for (; strip.left < crop.right; strip.left = strip.right) {
    strip.right = static_cast<int16_t>(std::min<int>(strip.left + kWidestDeepMap, crop.right));
    Rect shown = strip;
    MapRect(&shown, &from, &to);
    // Each strip is an operation of its own, with itself as the source and its share of `to` as
    // the destination.
    WriteDirect(out, source, strip, {strip, shown, mode, mask});
    // The next opcode has to begin at an even offset.
    if (out.Size() & 1) out.U8(0);
  }
}

}  // namespace zv
