#include "platform/files/file_names.h"

#include <dirent.h>
#include <sys/stat.h>
#include <unicode/uchar.h>
#include <unicode/ustring.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <climits>
#include <memory>

#include "platform/base/text_encodings.h"
#include "platform/files/file_nodes.h"

namespace zv {
namespace {

constexpr UniChar kStrayByte = 0xF700;  // + the byte, 0x80 to 0xFF

// Bytes below 0x80 are valid UTF-8 by themselves, so the range starts at 0xF780. Byte 0xE9 appears
// as U+F7E9.
bool IsStrayByte(UniChar character) { return character >= 0xF780 && character <= 0xF7FF; }

bool IsAscii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return (c & 0x80) == 0; });
}

bool IsPossibleName(std::u16string_view name) {
  // The length 2 is needed because the literal contains a zero, which would otherwise end it after
  // the colon.
  return !name.empty() && name != u"." && name != u".." &&
         name.find_first_of(std::u16string_view(u":\0", 2)) == name.npos;
}

// UTF-8 of the name as it stands; false for half a surrogate pair.
bool EncodeName(std::u16string_view name, std::string* out) {
  out->clear();
  const int32_t length = static_cast<int32_t>(name.size());
  for (int32_t i = 0; i < length;) {
    if (IsStrayByte(name[i])) {
      out->push_back(static_cast<char>(name[i++] - kStrayByte));
      continue;
    }
    UChar32 character;
    // Joins a surrogate pair and moves i past both halves; a lone half comes back as it is and is
    // refused.
    U16_NEXT(name.data(), i, length, character);
    if (U_IS_SURROGATE(character)) return false;
    // CatalogName swaps these back. A real ":" can't collide with this one, as IsPossibleName has
    // refused it.
    if (character == '/') character = ':';
    uint8_t bytes[4];
    int32_t count = 0;
    U8_APPEND_UNSAFE(bytes, count, character);
    out->append(reinterpret_cast<char*>(bytes), count);
  }
  return true;
}

}  // namespace

OSErr DiskName(std::u16string_view name, std::string* diskName) {
  // The limit applies to the encoded bytes, not the characters: 128 times "é" makes 256 bytes, one
  // more than Linux allows.
  const bool good = IsPossibleName(name) && EncodeName(ComposeUnicode(name), diskName) &&
                    diskName->size() <= NAME_MAX;
  return good ? 0 : kErrBadName;
}

std::u16string CatalogName(std::string_view diskName) {
  std::u16string name;
  const auto* bytes = reinterpret_cast<const uint8_t*>(diskName.data());
  const int32_t length = static_cast<int32_t>(diskName.size());
  for (int32_t i = 0; i < length;) {
    const int32_t start = i;
    UChar32 character;
    U8_NEXT(bytes, i, length, character);
    if (character < 0) {
      // U8_NEXT may pass several bytes of a broken sequence at once, and each needs its own
      // character to survive the way back.
      for (int32_t stray = start; stray < i; ++stray)
        name.push_back(static_cast<UniChar>(kStrayByte + bytes[stray]));
    } else if (character > 0xFFFF) {
      name.push_back(U16_LEAD(character));
      name.push_back(U16_TRAIL(character));
    } else {
      name.push_back(character == ':' ? u'/' : static_cast<UniChar>(character));
    }
  }
  return IsAscii(diskName) ? name : ComposeUnicode(name);
}

void SetName(std::u16string_view name, HFSUniStr255* out) {
  out->length = static_cast<uint16_t>(std::min<size_t>(name.size(), 255));
  std::copy_n(name.begin(), out->length, out->unicode);
}

std::u16string NameFromMac(ConstStr255Param name) {
  std::u16string text;
  TextToUnicode({reinterpret_cast<const char*>(name) + 1, name[0]}, kTextEncodingMacRoman, text);
  return text;
}

std::u16string FoldedName(std::u16string_view name) {
  // Composing first makes names that differ only in composition fold alike.
  const std::u16string composed = ComposeUnicode(name);
  std::u16string folded(composed.size() * 3, u'\0');  // no character folds to more than three
  UErrorCode status = U_ZERO_ERROR;
  const int32_t length =
      u_strFoldCase(folded.data(), static_cast<int32_t>(folded.size()), composed.data(),
                    static_cast<int32_t>(composed.size()), U_FOLD_CASE_DEFAULT, &status);
  if (U_FAILURE(status)) return composed;
  folded.resize(length);
  return folded;
}

std::string FindNameInFolder(const std::string& folder, std::u16string_view name) {
  std::string exact;
  if (!IsPossibleName(name) || !EncodeName(name, &exact)) return {};
  struct stat status;
  if (lstat(PathInFolder(folder, exact).c_str(), &status) == 0) return exact;

  const std::u16string composed = ComposeUnicode(name), folded = FoldedName(name);
  const bool ascii = IsAscii(exact);
  std::string sameButCase;
  const std::unique_ptr<DIR, int (*)(DIR*)> listing(opendir(folder.c_str()), closedir);
  while (const dirent* entry = listing ? readdir(listing.get()) : nullptr) {
    const std::string_view other = entry->d_name;
    // Folding keeps the length of ASCII text, so two ASCII names of different lengths can't match.
    // With other characters they can: the three-byte Kelvin sign folds to "k".
    if (ascii && IsAscii(other) && other.size() != exact.size()) continue;
    const std::u16string otherName = CatalogName(other);
    if (ComposeUnicode(otherName) == composed) return std::string(other);
    // Only remembered, because a later entry may still match in everything but composition, which
    // ranks higher.
    if (sameButCase.empty() && FoldedName(otherName) == folded) sameButCase = other;
  }
  return sameButCase;
}

}  // namespace zv
