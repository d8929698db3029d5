#pragma once

// 16-bit text with value semantics, for methods, reports and templates. Copies share one buffer;
// whatever changes a string first gives it a buffer of its own.
//
// Indexes count from 0 and are clamped to the text. Where memory runs out, the answer is false (or
// an empty string) and the text stays as it was unless its comment says otherwise. "Loose" matching
// ignores case and diacritical marks.

#include <array>
#include <span>
#include <string_view>

#include "platform/base/memory.h"
#include "platform/base/types.h"
#include "toolbox/core/formatter.h"
#include "toolbox/core/string_converter.h"

namespace zv {

// Lies right before the characters of a string.
struct UniStringHeader {
  int32_t count;     // strings that share the buffer
  int32_t length;    // characters, without the zero behind them
  int32_t capacity;  // characters that fit, without that zero
};

class UString {
 public:
  UString();
  UString(const UString& other);
  UString(UString&& other) noexcept;
  explicit UString(std::u16string_view text);
  ~UString();
  UString& operator=(const UString& other);
  UString& operator=(UString&& other) noexcept;

  // Zero-terminated; valid until the string is changed.
  const UniChar* Chars() const { return fChars; }
  int32_t Length() const;
  std::u16string_view View() const { return {fChars, static_cast<size_t>(Length())}; }

  // Own, unshared characters for writing. Reserve makes room for `capacity` characters (null: no
  // memory); SetLength ends the text behind those that were written. -1: at the first zero.
  UniChar* Reserve(int32_t capacity);
  bool SetLength(int32_t length);
  bool MakeUnique();  // false, and the string is empty, without memory
  void Empty();

  bool SetChars(int32_t count, const UniChar* chars);
  bool AssignChars(const UniChar* chars, int32_t count) { return SetChars(count, chars); }
  bool AssignUniCString(const UniChar* text);  // null: empty
  bool AssignChar(UniChar character) { return SetChars(1, &character); }

  // From 8-bit text in the Mac set or in the Windows one.
  bool AssignPString(ConstStr255Param text) { return AssignPStringInCharSet(text, false); }
  bool AssignPStringAnsi(ConstStr255Param text) { return AssignPStringInCharSet(text, true); }
  bool AssignPStringInCharSet(ConstStr255Param text, bool isAnsi);
  bool AssignCStringDefault(const char* text);  // Mac
  bool AssignCString(const char* text);         // Windows
  // Encoding 0: Mac, 1: Windows, 2: `size` 16-bit characters; others give the empty string.
  bool AssignBytes(const void* bytes, int32_t size, int32_t encoding);
  bool LoadIndString(int16_t list, int16_t item);

  static UString FromCString(const char* text);  // Mac
  static UString FromUniCString(const UniChar* text);
  static UString FromCharCopy(const UString& text, UniChar last);
  static UString FromChar(UniChar first, const UString& text);
  static UString Concat(const UString& a, const UString& b);
  static UString Repeat(UniChar character, int32_t count);

  // See formatter.h; the pattern is in the Windows set.
  template <class... Arguments>
  static UString Format(const char* pattern, const Arguments&... arguments) {
    const std::array<FormatArgument, sizeof...(Arguments)> list{FormatArgument(arguments)...};
    return FormatV(pattern, list);
  }
  static UString FormatV(const char* pattern, std::span<const FormatArgument> arguments);

  UString Mid(int32_t start, int32_t count) const;
  UString MidFrom(int32_t start) const { return Mid(start, Length() - start); }
  UString Left(int32_t count) const { return Mid(0, count); }
  UString Right(int32_t count) const;

  bool AppendChars(int32_t count, const UniChar* chars);
  bool AppendChar(UniChar character) { return AppendChars(1, &character); }
  bool AppendUniCString(const UniChar* text);
  bool AppendString(const UString& text) { return AppendChars(text.Length(), text.Chars()); }
  bool AppendCString(const char* text);  // Windows

  // These two answer the new length, Delete the one before.
  int32_t InsertChar(int32_t index, UniChar character);
  int32_t InsertUniCString(int32_t index, const UniChar* text);
  int32_t Delete(int32_t start, int32_t count);

  // The answer counts what was found, also when there was no memory to change it.
  int32_t ReplaceChar(UniChar from, UniChar to);
  int32_t RemoveChar(UniChar character);
  int32_t ReplaceAll(const UniChar* pattern, const UniChar* replacement);
  int32_t ReplaceAllCStrings(const char* pattern, const char* replacement);  // Mac
  int32_t ReplaceAllLoose(const UString& pattern, const UString& replacement);

  void TrimTrailingSpaces();
  void TrimLeadingSpaces();
  void Reverse();

  // -1: not found. FindChar finds characters below 128 only.
  int32_t FindChar(char character) const { return FindCharFrom(character, 0); }
  int32_t FindCharFrom(char character, int32_t start) const;
  int32_t Find(const UString& pattern, int32_t start) const;  // loose; an empty pattern is at 0

  // Plain 16-bit texts up to their zeros. Comparing goes by signed 16-bit numbers: -1, 0 or 1.
  static int32_t CompareChars(const UniChar* a, const UniChar* b);
  static const UniChar* FindSubChars(const UniChar* text, const UniChar* pattern);
  static const UniChar* FindSubCharsLoose(const UniChar* text, const UniChar* pattern);

  int32_t ToLong() const;  // decimal, up to the first other character

  // `size` counts the length byte or final zero. False: the text was cut. Line and paragraph
  // separators become CR in the Mac set, CR LF in the Windows one.
  bool ToPString(unsigned char* text, int32_t size) const {
    return ToPStringInCharSet(text, size, kMacCharSet);
  }
  bool ToPStringAnsi(unsigned char* text, int32_t size) const {
    return ToPStringInCharSet(text, size, kAnsiCharSet);
  }
  bool ToCString(char* text, int32_t size) const {
    return ToCStringInCharSet(text, size, kMacCharSet);
  }
  bool ToCStringAnsi(char* text, int32_t size) const {
    return ToCStringInCharSet(text, size, kAnsiCharSet);
  }
  OwnedHandle ToHandle() const;  // Mac, without a final zero

  // Tags of templates: "<name>", "<name;12>", "</name>"; in comments "<!--name;12-->". The name is
  // matched loosely.
  struct Tag {
    int32_t start = -1;  // -1: none
    int32_t length = 0;  // from "<" to ">"
    int32_t number = 0;
  };
  Tag FindTag(int32_t start, const UString& name, bool closing, bool inComment) const;
  // The text between a tag and its closing tag, behind which the answer lies. -1: no such tag, -2:
  // it isn't closed.
  int32_t ExtractTagContent(int32_t start, const UString& name, int32_t& number, UString& content,
                            bool inComment) const;

  // Styled lines: groups of a code c from 0 to 4, c characters of style data and c again stand
  // among the visible characters.
  UString StripStyleMarkers() const;
  int32_t SkipStyleMarkers(int32_t index) const;
  int32_t FindCharStyled(UniChar character) const { return FindCharStyledFrom(character, 0); }
  int32_t FindCharStyledFrom(UniChar character, int32_t start) const;
  int32_t PlainIndexToStyled(int32_t visible) const;  // the length when there are fewer
  int32_t StyledIndexToPlain(int32_t index) const;
  int32_t CountVisibleChars() const;

 private:
  UniStringHeader& Header() const;
  bool HasRoom(int32_t length) const;
  bool Alloc(int32_t length);
  bool PrepareExclusive(int32_t length);
  void Release();
  bool AssignInCharSet(std::string_view text, CharSet charSet);
  bool ToPStringInCharSet(unsigned char* text, int32_t size, CharSet charSet) const;
  bool ToCStringInCharSet(char* text, int32_t size, CharSet charSet) const;
  bool ToCharSet(char* text, int32_t room, CharSet charSet, int32_t& written) const;
  bool Splice(int32_t start, int32_t removed, std::u16string_view inserted);
  template <class Matches>
  int32_t ReplaceMatches(std::u16string_view pattern, std::u16string_view replacement,
                         Matches matches);

  UniChar* fChars;
};

UniStringHeader& UniStringGetHeader(const UString& text);

}  // namespace zv
