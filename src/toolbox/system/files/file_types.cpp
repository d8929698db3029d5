/*
 * Keeps one table that translates between the program's types, the platform's types and the
 * extensions of names. Load and Register fill it, and lookups run from the front, so the order of
 * the entries decides between equals. Extensions get one form from NormalizeExtensionCode both
 * when stored and when read from a name, or the plain comparisons would miss. Types made for
 * dialogs sit in the same table with a use count above 0 and leave it with their last user.
 */
#include "toolbox/system/files/file_types.h"

#include <algorithm>
#include <string>

#include "platform/base/bytes.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/system/files/resource_file.h"

namespace zv {
namespace {

constexpr int kCodeLength = 4;

// Makes the codes of types that have none of their own: this byte, then decimal digits.
constexpr char kMadeTypeMark = 8;

// The first character lands in the highest byte: "TXT" becomes 0x54585400. What follows the fourth
// character is dropped.
OSType CodeOf(std::string_view text) {
  OSType code = 0;
  for (int i = 0; i < kCodeLength; ++i)
    code = code << 8 | (i < std::ssize(text) ? static_cast<uint8_t>(text[i]) : 0);
  return code;
}

bool IsPlain(char character) {
  return (character >= '0' && character <= '9') || (character >= 'A' && character <= 'Z');
}

}  // namespace

// Trailing spaces go first, then a leading ".", then all from the first zero byte on: ".txt" and
// "txt " both end as "TXT" and a zero. Four spaces leave nothing and give 0. Only text with other
// characters than digits and capitals needs the converter.
OSType NormalizeExtensionCode(OSType code) {
  std::string text;
  for (int shift = 24; shift >= 0; shift -= 8) text += static_cast<char>(code >> shift);
  text.resize(text.find_last_not_of(' ') + 1);
  if (text.starts_with('.')) text.erase(0, 1);
  text.resize(std::min(text.find('\0'), text.size()));
  if (std::ranges::all_of(text, IsPlain)) return CodeOf(text);
  std::u16string wide;
  for (const char character : text) wide += static_cast<uint8_t>(character);
  DefaultConverter().ToUpperChars(wide);
  std::ranges::transform(wide, text.begin(), [](UniChar c) { return static_cast<char>(c); });
  return CodeOf(text);
}

OSType GetExtensionCodeOfName(const VString& name) {
  constexpr int32_t kLongest = 5;
  const int32_t length = name.GetLength();
  // Positions count from 1. For "page.html", 9 characters long, the search starts at 4 and finds
  // the dot at 5, and 6 to 9 give "HTML". An extension of five characters is found too, but only
  // its first four count.
  int32_t dot = std::max(length - kLongest, 1);
  while (dot < length && name.GetCharAt(dot) != u'.') ++dot;
  if (dot >= length) return 0;
  std::string extension;
  for (int32_t i = dot + 1; i <= std::min(length, dot + kCodeLength); ++i)
    extension += static_cast<char>(name.GetCharAt(i));
  return NormalizeExtensionCode(CodeOf(extension));
}

void FileTypes::Load(VResourceFile& file) {
  constexpr ResType kFileMap = "FMAP"_4;
  constexpr uint8_t kStationeryFlag = 0x80;
  constexpr size_t kRecordSize = 14;
  const auto ids = file.GetIDs(kFileMap);
  for (int32_t i = 1; ids && i <= ids->GetCount(); ++i) {
    const Handle map = file.GetResource(kFileMap, ids->GetWord(i));
    if (!map) continue;
    ByteReader reader(*map, file.GetSize(map));
    const int32_t count = reader.S16();
    for (int32_t n = 0; n < count && reader.Expect(1, kRecordSize); ++n) {
      // Braces fix the order of the reads, so these fields must stay in the order of the record:
      // type, platform type, extension.
      Entry entry{.type = reader.U32(), .platformType = reader.U32(), .extension = reader.U32()};
      entry.extension = NormalizeExtensionCode(entry.extension);
      entry.stationery = reader.U8() & kStationeryFlag;
      reader.Skip(1);
      fEntries.push_back(entry);
    }
    file.ReleaseResource(map);
  }
}

void FileTypes::Register(OSType type, OSType extension, OSType platformType) {
  // The first entry of a type stays as it is, and kAnyFileType counts as registered, so it never
  // gets an entry here.
  if (!IsRegistered(type))
    fEntries.push_back({type, platformType, NormalizeExtensionCode(extension)});
}

OSType FileTypes::RegisterPlatformType(OSType platformType) { return Make(platformType, 0); }

OSType FileTypes::RegisterExtension(OSType extension) {
  return Make(0, NormalizeExtensionCode(extension));
}

// What the caller leaves 0 is the new code itself, which no file has.
OSType FileTypes::Make(OSType platformType, OSType extension) {
  for (Entry& entry : fEntries) {
    const bool isSame =
        platformType ? entry.platformType == platformType : entry.extension == extension;
    // Only types made for dialogs are shared. A fitting entry from Load or Register has the count
    // 0 and is passed over, so that it isn't counted as one of them.
    if (entry.dialogs == 0 || !isSame) continue;
    ++entry.dialogs;
    return entry.type;
  }
  // With 3 entries the first try is the mark, "4" and two zeros. Since Unregister shrinks the
  // table, that number can still be in use, hence the loop.
  size_t number = fEntries.size() + 1;
  OSType code;
  do {
    code = CodeOf(kMadeTypeMark + std::to_string(number++));
  } while (IsRegistered(code));
  fEntries.push_back({.type = code,
                      .platformType = platformType ? platformType : code,
                      .extension = extension ? extension : code,
                      .dialogs = 1});
  return code;
}

void FileTypes::Unregister(OSType type) {
  const auto found = std::ranges::find(fEntries, type, &Entry::type);
  if (found != fEntries.end() && --found->dialogs <= 0) fEntries.erase(found);
}

const FileTypes::Entry* FileTypes::Find(OSType type) const {
  const auto found = std::ranges::find(fEntries, type, &Entry::type);
  return found == fEntries.end() ? nullptr : &*found;
}

bool FileTypes::IsRegistered(OSType type) const { return type == kAnyFileType || Find(type); }

bool FileTypes::IsMadeForDialogs(OSType type) const {
  const Entry* entry = Find(type);
  return entry && entry->dialogs > 0;
}

bool FileTypes::IsStationery(OSType type) const {
  const Entry* entry = Find(type);
  return entry && entry->stationery;
}

OSType FileTypes::PlatformTypeOf(OSType type) const {
  const Entry* entry = Find(type);
  return type == kAnyFileType ? type : entry ? entry->platformType : 0;
}

OSType FileTypes::ExtensionOf(OSType type) const {
  const Entry* entry = Find(type);
  return type == kAnyFileType ? type : entry ? entry->extension : 0;
}

OSType FileTypes::TypeOfExtension(OSType extension) const {
  // 0 stands for a name without an extension and must not match an entry that was stored without
  // one.
  if (extension == kAnyFileType || extension == 0) return extension;
  const auto found = std::ranges::find(fEntries, extension, &Entry::extension);
  return found == fEntries.end() ? 0 : found->type;
}

OSType FileTypes::TypeOfPlatformType(OSType platformType, bool stationery,
                                     const VString* fileName) const {
  constexpr OSType kText = "TEXT"_4;
  if (platformType == kAnyFileType) return platformType;
  if (platformType == kText && fileName) {
    const Entry* entry = Find(TypeOfExtension(GetExtensionCodeOfName(*fileName)));
    // The extension decides only when its entry agrees on stationery. Otherwise the answer is
    // "TEXT", whether or not the table has such a type.
    return entry && entry->stationery == stationery ? entry->type : kText;
  }
  auto found = std::ranges::find(fEntries, platformType, &Entry::platformType);
  if (found == fEntries.end()) return 0;
  // When the flag of the first entry differs, the next one of the same platform type is taken; a
  // lone entry gives 0.
  if (found->stationery != stationery) {
    const auto next = std::find_if(found + 1, fEntries.end(), [&](const Entry& entry) {
      return entry.platformType == platformType;
    });
    if (next == fEntries.end()) return 0;
    found = next;
  }
  return found->type;
}

OSType FileTypes::TypeOfFile(const FInfo& info, const VString& name) const {
  // A platform type that the table lacks gives 0 without a look at the extension; only "TEXT" goes
  // by the name.
  return info.fdType ? TypeOfPlatformType(info.fdType, info.fdFlags & kFlagStationery, &name)
                     : TypeOfExtension(GetExtensionCodeOfName(name));
}

}  // namespace zv
