// Font families by number and by name, and the fonts of the system's look.
//
// Documents store family numbers, so a number means the same family on every machine and in every
// run, whether or not the family is installed: a missing one is drawn with a substitute.
#pragma once

#include "platform/base/types.h"
#include "platform/draw/draw_types.h"
#include "platform/files/script_manager.h"

namespace zv {

struct FSRef;
struct FSSpec;

enum FontFace : uint8_t {
  kFacePlain = 0,
  kFaceBold = 1,
  kFaceItalic = 2,
  kFaceUnderline = 4,
  kFaceOutline = 8,
  kFaceShadow = 16,
  kFaceCondense = 32,
  kFaceExtend = 64,
};

struct TextStyle {
  FMFontFamily font = kSystemFont;
  int16_t size = 12;  // pixels; 0 counts as 12
  uint8_t face = kFacePlain;
  RGBColor color{};

  bool operator==(const TextStyle&) const = default;
};

// Names are length-prefixed in the system's encoding; case is ignored.
void GetFNum(ConstStr255Param name, FMFontFamily* family);    // 0 when unknown
FMFontFamily FMGetFontFamilyFromName(ConstStr255Param name);  // kInvalidFontFamily when unknown
void GetFontName(FMFontFamily family, StringPtr name);        // empty when there is no such family
bool RealFont(FMFontFamily family, int16_t size);

FMFontFamily GetSysFont();
FMFontFamily GetAppFont();

// Walks every family once, hidden ones (names starting with "%" or ".") included.
struct FMFontFamilyIterator {
  uint32_t next = 0;
};
OSStatus FMCreateFontFamilyIterator(FMFontFamilyIterator* iterator);
OSStatus FMGetNextFontFamily(FMFontFamilyIterator* iterator,
                             FMFontFamily* family);  // fails at the end
OSStatus FMDisposeFontFamilyIterator(FMFontFamilyIterator* iterator);
OSStatus FMGetFontFamilyName(FMFontFamily family, StringPtr name);

constexpr OSStatus kFontIterationCompletedErr = -980;
constexpr OSStatus kInvalidFontFamilyErr = -981;

// The name to show to people: at most `capacity` characters; answers their number.
int32_t ATSFontFamilyGetName(FMFontFamily family, UniChar* name, int32_t capacity);

// Makes the fonts in a file or folder usable in this process. Doing it again is harmless.
OSStatus FMActivateFonts(const FSSpec& fileOrFolder, uint32_t options);
OSStatus FMActivateFonts(const FSRef& fileOrFolder, uint32_t options);
OSStatus FMActivateFonts(const char* path);  // UTF-8

enum ThemeFontID : uint16_t {
  kThemeSystemFont = 0,
  kThemeSmallSystemFont = 1,
  kThemeApplicationFont = 5,
  kThemeLabelFont = 6,
  kThemeMenuTitleFont = 100,
  kThemeMenuItemFont = 101,
  kThemeMenuItemMarkFont = 102,
  kThemeMenuItemCmdKeyFont = 103,
  kThemePushButtonFont = 105,
  kThemeCurrentPortFont = 200,  // font, size and face of the current port
};

// `name`, `size` and `face` may be null. An unknown id answers the system font.
OSStatus GetThemeFont(uint16_t id, int16_t script, StringPtr name, int16_t* size, uint8_t* face);

}  // namespace zv
