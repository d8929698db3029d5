/*
 * Implements the strings and preferences among the counted objects. New strings come from the two
 * MakeString functions, one of which decodes bytes first, and leave with a count of 1 that belongs
 * to the caller. gPreferences is shared by the whole program and owns its values, so they outlive
 * the caller's own reference.
 */
#include "platform/base/core_foundation.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/base/machine.h"
#include "platform/base/numbers.h"

namespace zv {
namespace {

bool gCharactersHidden = false;

CFOwned<CFString> MakeString(std::u16string text) {
  CFOwned<CFString> string(new CFString);
  string->text = std::move(text);
  return string;
}

CFOwned<CFString> MakeString(std::string_view text, TextEncoding encoding) {
  std::u16string characters;
  return TextToUnicode(text, encoding, characters) ? MakeString(std::move(characters)) : nullptr;
}

using PreferenceKey = std::pair<std::u16string, std::u16string>;  // program, key
std::map<PreferenceKey, CFOwned<const CFObject>> gPreferences;

}  // namespace

// An object starts with a count of 1 for its creator, so it is deleted when the last owner lets
// go.
void CFRelease(const CFObject* object) {
  if (object && --object->count == 0) delete object;
}

const CFString* CFSTR(const char* text) {
  // The map keeps its owners, so the pointer lent to callers stays valid and they must not release
  // it.
  static std::map<std::string, CFOwned<CFString>, std::less<>> constants;
  const auto known = constants.find(text);
  if (known != constants.end()) return known->second.get();
  return constants.emplace(text, MakeString(text, kTextEncodingASCII)).first->second.get();
}

CFOwned<CFString> CFStringCreateWithCharacters(const UniChar* characters, int32_t length) {
  return MakeString({characters, static_cast<size_t>(length)});
}

CFOwned<CFString> CFStringCreateWithCString(const char* text, TextEncoding encoding) {
  return MakeString(text, encoding);
}

CFOwned<CFString> CFStringCreateWithPascalString(ConstStr255Param text, TextEncoding encoding) {
  return MakeString(TextOf(text), encoding);
}

CFOwned<CFString> CFStringCreateMutableCopy(const CFString* string) {
  return MakeString(string->text);
}

void CFStringNormalize(CFString* string, int32_t form) {
  if (form == kCFStringNormalizationFormC) string->text = ComposeUnicode(string->text);
}

int32_t CFStringGetLength(const CFString* string) {
  return static_cast<int32_t>(string->text.size());
}

void CFStringGetCharacters(const CFString* string, CFRange range, UniChar* characters) {
  const int32_t start = std::clamp(range.location, 0, CFStringGetLength(string));
  // Measured from the clamped start, so it can't be negative: from a text of 5, the range {3, 10}
  // copies 2 units. The caller's buffer must have room for them.
  const int32_t length = std::clamp(range.length, 0, CFStringGetLength(string) - start);
  std::copy_n(string->text.data() + start, length, characters);
}

const UniChar* CFStringGetCharactersPtr(const CFString* string) {
  return gCharactersHidden ? nullptr : string->text.data();
}

void TestHideCharacters(bool hidden) { gCharactersHidden = hidden; }

Boolean CFStringGetPascalString(const CFString* string, unsigned char* text, int32_t size,
                                TextEncoding encoding) {
  std::string bytes;
  // The length byte holds at most 255 and takes up one byte of `size`: size 4 has room for 3 bytes
  // of text.
  const bool fits = TextFromUnicode(string->text, encoding, bytes) && bytes.size() <= 255 &&
                    static_cast<int64_t>(bytes.size()) < size;
  if (!fits) bytes.clear();
  // Without room for the length byte nothing is written; any other failure leaves an empty text.
  if (size < 1) return false;
  text[0] = static_cast<uint8_t>(bytes.size());
  std::memcpy(text + 1, bytes.data(), bytes.size());
  return fits;
}

int32_t CFStringCompare(const CFString* a, const CFString* b) {
  const int order = a->text.compare(b->text);
  // The comparison may return any number, of which only the sign counts.
  return order < 0 ? -1 : order > 0;
}

CFOwned<CFString> CSCopyMachineName() { return MakeString(MachineName(), kTextEncodingUTF8); }

void CFPreferencesSetAppValue(const CFString* key, const CFObject* value, const CFString* program) {
  // Retained for the map; a value that it replaces is released.
  gPreferences[{program->text, key->text}] = CFRetain(value);
}

CFOwned<const CFObject> CFPreferencesCopyAppValue(const CFString* key, const CFString* program) {
  const auto found = gPreferences.find({program->text, key->text});
  // A value that was set goes before the built-in answer, a list with the system's locale as its
  // one entry.
  if (found != gPreferences.end()) return CFRetain(found->second.get());
  if (key->text != u"AppleLanguages") return nullptr;
  CFOwned<CFArray> languages(new CFArray);
  languages->values.push_back(MakeString(SystemLocale(), kTextEncodingASCII));
  return languages;
}

}  // namespace zv
