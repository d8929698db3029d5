#pragma once

// Counted objects of the platform: strings, file URLs, bundles, preferences, property lists, UUIDs.
//
// Functions with Create or Copy in their name hand over an owner, those with Get lend what belongs
// to somebody else. Strings hold UTF-16; positions and lengths count 16-bit units.

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/text_encodings.h"
#include "platform/base/types.h"

namespace zv {

struct FSRef;

struct CFObject {
  virtual ~CFObject() = default;
  mutable int32_t count = 1;
};

void CFRelease(const CFObject* object);  // null is ignored

struct CFReleaser {
  void operator()(const CFObject* object) const { CFRelease(object); }
};
template <class T>
using CFOwned = std::unique_ptr<T, CFReleaser>;

// A further owner of the same object.
template <class T>
CFOwned<T> CFRetain(T* object) {
  if (object) ++object->count;
  return CFOwned<T>(object);
}

struct CFString : CFObject {
  std::u16string text;
};

struct CFRange {
  int32_t location, length;
};

// The constant for an ASCII text, the same object at every call.
const CFString* CFSTR(const char* text);

CFOwned<CFString> CFStringCreateWithCharacters(const UniChar* characters, int32_t length);
// Null when a byte has no character.
CFOwned<CFString> CFStringCreateWithCString(const char* text, TextEncoding encoding);
CFOwned<CFString> CFStringCreateWithPascalString(ConstStr255Param text, TextEncoding encoding);
CFOwned<CFString> CFStringCreateMutableCopy(const CFString* string);

constexpr int32_t kCFStringNormalizationFormC = 2;  // canonical composition, the only one here
void CFStringNormalize(CFString* string, int32_t form);

int32_t CFStringGetLength(const CFString* string);
void CFStringGetCharacters(const CFString* string, CFRange range, UniChar* characters);
// May answer null: then take them with CFStringGetCharacters.
const UniChar* CFStringGetCharactersPtr(const CFString* string);
void TestHideCharacters(bool hidden);  // makes it answer null

// False and an empty text when a character has no code, or when `size` is too small for the text
// and its length byte or final zero.
Boolean CFStringGetPascalString(const CFString* string, unsigned char* text, int32_t size,
                                TextEncoding encoding);

// -1, 0 or 1, by 16-bit units.
int32_t CFStringCompare(const CFString* a, const CFString* b);

// The place of a file or folder, which need not exist.
struct CFURL : CFObject {
  std::string path;  // absolute, UTF-8, without a final "/" but for the root
};

enum CFURLPathStyle : int32_t { kCFURLPOSIXPathStyle = 0, kCFURLHFSPathStyle = 1 };

// Null when the item or path can't be located.
CFOwned<CFURL> CFURLCreateFromFSRef(const FSRef& ref);
CFOwned<CFURL> CFURLCreateWithFileSystemPath(const CFString* path, CFURLPathStyle style);
Boolean CFURLGetFSRef(const CFURL* url, FSRef* ref);  // false when it doesn't exist
CFOwned<CFString> CFURLCopyFileSystemPath(const CFURL* url, CFURLPathStyle style);

struct CFData : CFObject {
  std::string bytes;
};

// What property lists are made of, beside CFString (also for dates) and CFData.
struct CFNumber : CFObject {
  double real = 0;
  int64_t integer = 0;  // `real` without its fraction, at most what 64 bits hold
};
struct CFBoolean : CFObject {
  bool value = false;
};
struct CFArray : CFObject {
  std::vector<CFOwned<CFObject>> values;
};
struct CFDictionary : CFObject {
  std::map<std::u16string, CFOwned<CFObject>, std::less<>> values;
};

// Null for anything but a well-formed XML property list in UTF-8.
CFOwned<CFObject> CFPropertyListCreateFromXMLData(const CFData* data);

// The value when there is one of that kind, else null.
template <class T>
const T* CFDictionaryGetValue(const CFDictionary* dictionary, std::u16string_view key) {
  const auto found = dictionary->values.find(key);
  return found == dictionary->values.end() ? nullptr : dynamic_cast<const T*>(found->second.get());
}

// A folder with code and resources; modules.h loads its code.
struct CFBundle : CFObject {
  std::string path;  // empty: the system's own bundle, "com.apple.Carbon"
};

// The program's folder "ZvClient.app"; null when the program doesn't lie in one.
const CFBundle* CFBundleGetMainBundle();
CFOwned<CFURL> CFBundleCopyResourcesDirectoryURL(const CFBundle* bundle);

// The name that the machine's owner gave it. The system's own bundle has it as a function of this
// name.
CFOwned<CFString> CSCopyMachineName();

// Preferences of the platform last as long as the program. "AppleLanguages" is answered from $LANG.
void CFPreferencesSetAppValue(const CFString* key, const CFObject* value, const CFString* program);
CFOwned<const CFObject> CFPreferencesCopyAppValue(const CFString* key, const CFString* program);

}  // namespace zv
