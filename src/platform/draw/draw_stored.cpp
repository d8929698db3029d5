/*
 * Converts big-endian drawing records to native ones and back. Readers go through View, which
 * checks the length before a field is touched; sizes that follow from stored numbers are worked
 * out in 64 bits and compared with the bytes at hand before anything is copied. DrawReadCIcon puts
 * the other readers together for an icon, whose parts lie one behind the other, each starting
 * where the sizes of the earlier ones end. The writers check nothing: the caller provides enough
 * room.
 */
#include "platform/draw/draw_stored.h"

#include <bit>
#include <cstring>

#include "platform/base/memory.h"

namespace zv {
namespace {

// Null unless `size` bytes hold the record.
template <class Record>
const Record* View(const void* bytes, int64_t size) {
  // The cast keeps the comparison signed; otherwise a negative size would count as a huge one and
  // pass.
  return bytes && size >= static_cast<int64_t>(sizeof(Record)) ? static_cast<const Record*>(bytes)
                                                               : nullptr;
}

// Leaves 1, 2, 4, 8, 16 and 32 bits.
bool IsDepth(int pixelSize) {
  return pixelSize >= 1 && pixelSize <= 32 && std::has_single_bit(static_cast<unsigned>(pixelSize));
}

// -1: upside-down bounds, rows too short for their pixels, or pixels that no map has.
int64_t ImageBytes(const BitMap& map, int pixelSize) {
  // The bits outside the mask are flags, not part of the length of a row.
  const int64_t rowBytes = map.rowBytes & kRowBytesMask;
  const int64_t width = map.bounds.right - map.bounds.left;
  const int64_t height = map.bounds.bottom - map.bounds.top;
  // Rows may be longer than the pixels need, but not shorter: 17 pixels of 1 bit don't fit into 2
  // bytes, so the answer is -1. An empty box is allowed and gives 0.
  if (width < 0 || height < 0 || !IsDepth(pixelSize) || width * pixelSize > rowBytes * 8) return -1;
  return rowBytes * height;
}

// `size` is the index of the last entry, not their number: 255 means 256 entries and 8 + 256 * 8 =
// 2056 bytes.
int64_t ColorTableBytes(int64_t size) {
  return static_cast<int64_t>(sizeof(StoredColorTable) + (size + 1) * sizeof(StoredColorSpec));
}

// Deep pixels are native numbers in memory.
void PixelsToNative(char* pixels, int32_t size, int pixelSize) {
  // Pixels of 8 bits or less have no byte order and stay as they are. Bytes at the end that don't
  // make up a whole pixel are left alone too.
  if (pixelSize == 16) {
    for (int32_t i = 0; i + 2 <= size; i += 2) {
      const uint16_t pixel = reinterpret_cast<const beu16&>(pixels[i]);
      std::memcpy(pixels + i, &pixel, 2);
    }
  } else if (pixelSize == 32) {
    for (int32_t i = 0; i + 4 <= size; i += 4) {
      const uint32_t pixel = reinterpret_cast<const beu32&>(pixels[i]);
      std::memcpy(pixels + i, &pixel, 4);
    }
  }
}

void SetBitMap(const StoredBitMap& stored, BitMap* out) {
  *out = {nullptr, stored.rowBytes, stored.bounds};
}

}  // namespace

bool DrawReadRGB(const void* bytes, int32_t size, RGBColor* out) {
  const auto* stored = View<StoredRGB>(bytes, size);
  if (stored) *out = *stored;
  return stored != nullptr;
}

// Copies the fields without judging them; whoever uses the bounds, row length or depth has to
// check them, as DrawReadCIcon does with ImageBytes.
bool DrawReadPixMap(const void* bytes, int32_t size, PixMap* out) {
  const auto* stored = View<StoredPixMap>(bytes, size);
  if (!stored) return false;
  *out = {};
  out->rowBytes = stored->rowBytes;
  out->bounds = stored->bounds;
  out->version = stored->version;
  out->packType = stored->packType;
  out->packSize = stored->packSize;
  out->hRes = stored->hRes;
  out->vRes = stored->vRes;
  out->pixelType = stored->pixelType;
  out->pixelSize = stored->pixelSize;
  out->cmpCount = stored->cmpCount;
  out->cmpSize = stored->cmpSize;
  return true;
}

CTabHandle DrawReadColorTable(const void* bytes, int32_t size) {
  const auto* stored = View<StoredColorTable>(bytes, size);
  // A negative size is refused first; -1 would otherwise pass as a table without entries.
  if (!stored || stored->size < 0 || ColorTableBytes(stored->size) > size) return nullptr;
  auto table = reinterpret_cast<CTabHandle>(NewHandle(ColorTableBytes(stored->size)));
  if (!table) return nullptr;
  (*table)->seed = stored->seed;
  (*table)->flags = stored->flags;
  (*table)->size = stored->size;
  const auto* entries = reinterpret_cast<const StoredColorSpec*>(stored + 1);
  for (int i = 0; i <= stored->size; ++i) (*table)->table[i] = {entries[i].value, entries[i].rgb};
  return table;
}

CIconHandle DrawReadCIcon(Handle resource) {
  const int64_t size = resource ? GetHandleSize(resource) : 0;
  const auto* stored = resource ? View<StoredCIcon>(*resource, size) : nullptr;
  if (!stored) return nullptr;

  CIcon icon = {};
  DrawReadPixMap(&stored->pixMap, sizeof stored->pixMap, &icon.pixMap);
  SetBitMap(stored->mask, &icon.mask);
  SetBitMap(stored->bitMap, &icon.bitMap);
  // What lies where is certain, whatever the flags say.
  icon.pixMap.rowBytes |= kPixMapFlag;
  icon.mask.rowBytes &= kRowBytesMask;
  icon.bitMap.rowBytes &= kRowBytesMask;
  const int64_t maskBytes = ImageBytes(icon.mask, 1);
  // A row length of 0 means that the icon has no black and white image, so its bounds don't
  // matter.
  const int64_t bitMapBytes = icon.bitMap.rowBytes ? ImageBytes(icon.bitMap, 1) : 0;
  const int64_t pixelBytes = ImageBytes(icon.pixMap, icon.pixMap.pixelSize);
  if (maskBytes < 0 || bitMapBytes < 0 || pixelBytes < 0) return nullptr;

  // For a 32 by 32 icon with 4 bytes a row, mask and bits take 128 bytes each, and the table
  // begins at 82 + 256 = 338.
  const int64_t tableAt = sizeof(StoredCIcon) + maskBytes + bitMapBytes;
  if (tableAt > size) return nullptr;
  icon.pixMap.table = DrawReadColorTable(*resource + tableAt, size - tableAt);
  if (!icon.pixMap.table) return nullptr;
  // The pixels follow the last entry of the table. With 256 colours that is 338 + 2056 = 2394 in
  // the same example.
  const int64_t pixelsAt = tableAt + DrawColorTableBytes(icon.pixMap.table);

  // One block holds the record with mask and bits behind it; the pixels get a handle of their own.
  auto made = reinterpret_cast<CIconHandle>(NewHandle(sizeof(CIcon) + maskBytes + bitMapBytes));
  // Pixels that would run past the end of the resource leave this null, so they share the cleanup
  // with a failed allocation.
  icon.data = pixelsAt + pixelBytes <= size ? NewHandle(pixelBytes) : nullptr;
  if (!made || !icon.data) {
    DisposeHandle(reinterpret_cast<Handle>(icon.pixMap.table));
    DisposeHandle(icon.data);
    DisposeHandle(reinterpret_cast<Handle>(made));
    return nullptr;
  }
  **made = icon;
  std::memcpy(*made + 1, *resource + sizeof(StoredCIcon), maskBytes + bitMapBytes);
  std::memcpy(*icon.data, *resource + pixelsAt, pixelBytes);
  // Works on the copy, because the resource has to keep its stored byte order.
  PixelsToNative(*icon.data, pixelBytes, icon.pixMap.pixelSize);
  return made;
}

void DrawWritePixMap(const PixMap& map, void* bytes) {
  auto* stored = static_cast<StoredPixMap*>(bytes);
  // Also clears the address, the table and the other fields that aren't set below, so no leftover
  // memory gets into a file.
  std::memset(stored, 0, sizeof *stored);
  stored->rowBytes = map.rowBytes;
  stored->bounds = map.bounds;
  stored->version = map.version;
  stored->packType = map.packType;
  stored->packSize = map.packSize;
  stored->hRes = map.hRes;
  stored->vRes = map.vRes;
  stored->pixelType = map.pixelType;
  stored->pixelSize = map.pixelSize;
  stored->cmpCount = map.cmpCount;
  stored->cmpSize = map.cmpSize;
}

void DrawWriteColorTable(CTabHandle table, void* bytes) {
  auto* stored = static_cast<StoredColorTable*>(bytes);
  const ColorTable& from = **table;
  stored->seed = from.seed;
  stored->flags = from.flags;
  stored->size = from.size;
  auto* entries = reinterpret_cast<StoredColorSpec*>(stored + 1);
  for (int i = 0; i <= from.size; ++i) {
    entries[i].value = from.table[i].value;
    entries[i].rgb = from.table[i].rgb;
  }
}

int32_t DrawColorTableBytes(CTabHandle table) {
  return static_cast<int32_t>(ColorTableBytes((*table)->size));
}

}  // namespace zv
