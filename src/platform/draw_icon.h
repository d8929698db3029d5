// Colour icons, black-and-white icons and icon families of documents.
#pragma once

#include "platform/cg_image.h"
#include "platform/draw_types.h"
#include "platform/file_types.h"

namespace zv {

// A copy of the 'cicn' resource, which goes back through DisposeCIcon; null when missing.
CIconHandle GetCIcon(int16_t id);
void DisposeCIcon(CIconHandle icon);
// Scaled into the rectangle, through the icon's mask, in its own colours.
void PlotCIcon(const Rect* box, CIconHandle icon);

// An 'ICON' resource, 32 x 32 bits; null when missing. Its file keeps it.
Handle GetIcon(int16_t id);
void PlotIcon(const Rect* box, Handle icon);

// --- Icon families: one picture in several sizes, with a mask ---

// Counted; whoever gets one releases it.
struct SysIcon;
using SysIconRef = SysIcon*;

// The 'icns' resource of a file, under a name made of creator and type.
OSStatus RegisterIconRefFromResource(OSType creator, OSType type, const FSSpec& file, int16_t id,
                                     SysIconRef* icon);
// Documents have a sheet, folders a folder. kErrNotFound without the file.
OSStatus GetIconRefFromFile(const FSSpec& file, SysIconRef* icon);
void ReleaseIconRef(SysIconRef icon);

// The stored family; the caller owns it.
OSErr IconRefToIconFamily(SysIconRef icon, Handle* family);
// Puts the element of that type into `data` ("it32"_4: 128 pixels wide, "ih32"_4 48, "il32"_4 32,
// "is32"_4 16), unpacked to 32-bit pixels, masks to a byte a pixel. kIconElementMissing without
// one.
constexpr OSErr kIconElementMissing = -2582;
OSErr GetIconFamilyData(Handle family, OSType type, Handle data);

// Centred and scaled down to fit.
OSStatus PlotIconRefInContext(CGContextRef context, const Rect& box, SysIconRef icon);

}  // namespace zv
