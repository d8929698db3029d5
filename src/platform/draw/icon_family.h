// Icon families: one picture in several sizes, each with a mask, for documents and windows.
#pragma once

#include "platform/draw/cg_image.h"
#include "platform/files/file_types.h"

namespace zv {

// Counted; whoever gets one releases it.
struct SysIcon;
using SysIconRef = SysIcon*;

// The 'icns' resource of a file. Nothing is looked up by creator and type.
OSStatus RegisterIconRefFromResource(OSType creator, OSType type, const FSSpec& file, int16_t id,
                                     SysIconRef* icon);
// Documents have a sheet, folders a folder. The file must be there.
OSStatus GetIconRefFromFile(const FSSpec& file, SysIconRef* icon);
OSStatus AcquireIconRef(SysIconRef icon);  // one more release is due
void ReleaseIconRef(SysIconRef icon);

// The stored family; the caller owns it.
OSErr IconRefToIconFamily(SysIconRef icon, Handle* family);

// Pixels and masks of 16, 32, 48 and 128 pixels square.
enum IconElement : uint32_t {
  kSmallPixels = "is32"_4,
  kSmallMask = "s8mk"_4,
  kLargePixels = "il32"_4,
  kLargeMask = "l8mk"_4,
  kHugePixels = "ih32"_4,
  kHugeMask = "h8mk"_4,
  kThumbnailPixels = "it32"_4,
  kThumbnailMask = "t8mk"_4,
};
constexpr OSErr kIconElementMissing = -2582;
// Puts an element into `data`: 0x00RRGGBB for each pixel, a byte for each one of a mask.
OSErr GetIconFamilyData(Handle family, OSType element, Handle data);

// Fills the box with the picture that needs the least scaling.
OSStatus PlotIconRefInContext(CGContextRef context, CGRect box, SysIconRef icon);

}  // namespace zv
