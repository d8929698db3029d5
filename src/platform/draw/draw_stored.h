// Drawing records as they are stored in resources, pictures and files, and their converters.
//
// Readers check the size first and answer false or null when the bytes don't hold a whole record.
// The address fields of stored records mean nothing: base addresses and tables come back null.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

struct StoredRGB {
  beu16 red, green, blue;
  operator RGBColor() const { return {red, green, blue}; }
  StoredRGB& operator=(const RGBColor& c) {
    red = c.red;
    green = c.green;
    blue = c.blue;
    return *this;
  }
};
static_assert(sizeof(StoredRGB) == 6);

struct StoredBitMap {
  be32 baseAddr;
  be16 rowBytes;
  beRect bounds;
};
static_assert(sizeof(StoredBitMap) == 14);

struct StoredPixMap {
  be32 baseAddr;
  be16 rowBytes;
  beRect bounds;
  be16 version;
  be16 packType;
  be32 packSize;
  be32 hRes, vRes;
  be16 pixelType;
  be16 pixelSize;
  be16 cmpCount;
  be16 cmpSize;
  be32 planeBytes;
  be32 table;
  be32 reserved;
};
static_assert(sizeof(StoredPixMap) == 50);

struct StoredColorSpec {
  be16 value;
  StoredRGB rgb;
};

// `size` + 1 entries follow.
struct StoredColorTable {
  be32 seed;
  be16 flags;
  be16 size;
};
static_assert(sizeof(StoredColorTable) == 8 && sizeof(StoredColorSpec) == 8);

// A 'cicn' resource. Mask bits, icon bits, colour table and pixels follow.
struct StoredCIcon {
  StoredPixMap pixMap;
  StoredBitMap mask;
  StoredBitMap bitMap;
  be32 data;
};
static_assert(sizeof(StoredCIcon) == 82);

bool DrawReadRGB(const void* bytes, int32_t size, RGBColor* out);
bool DrawReadPixMap(const void* bytes, int32_t size, PixMap* out);
// The caller owns the table. It may be shorter than `size`: see DrawColorTableBytes.
CTabHandle DrawReadColorTable(const void* bytes, int32_t size);
// The resource stays as it is; the icon goes back through DisposeCIcon.
CIconHandle DrawReadCIcon(Handle resource);

void DrawWritePixMap(const PixMap& map, void* bytes);
// Writes DrawColorTableBytes(table) bytes.
void DrawWriteColorTable(CTabHandle table, void* bytes);
int32_t DrawColorTableBytes(CTabHandle table);

}  // namespace zv
