// Strings: text with a character set, held in the object (VStr<31>) or in a handle (VText).
//
//   16-bit characters   VStr<N>      VText       VUniString
//   Mac set             VMacStr<N>   VMacText    VMacString
//   Windows set         VAnsiStr<N>  VAnsiText   VAnsiString
//
// Everything else takes and gives VString; text of another set is converted on the way. Positions
// and counts are in characters, positions start at 1. What doesn't fit a string is cut.
#pragma once

#include <initializer_list>
#include <limits>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/base/core_foundation.h"
#include "toolbox/core/formatter.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/string_converter.h"
#include "toolbox/core/value.h"

namespace zv {

class ResourceSource;

// Stored with strings.
enum StringKind : int32_t {
  kStringInPlace = 1,
  kStringInHandle = 2,
  kMacStringInPlace = 3,
  kMacStringInHandle = 4,
  kAnsiStringInPlace = 5,
  kAnsiStringInHandle = 6,
};

// How whole numbers are written.
enum NumberLayout : int32_t {
  kDecimalLayout = 0,
  kRealLayout = 3,
  kFourCharLayout = 16,  // the four bytes as characters
  kHexLayout = 17,       // as many digits as needed
  kHex2Layout = 18,
  kHex4Layout = 19,
  kHex8Layout = 20,
  kHex16Layout = 21,
};

constexpr int32_t kNoTime = INT32_MIN;  // what a text that is no time gives

class VString : public VValueSingle {
 public:
  ~VString() override = default;
  VString& operator=(const VString& source) {
    FromString(source);
    return *this;
  }

  virtual CharSet GetCharSet() const = 0;
  virtual StringKind GetStringKind() const = 0;
  bool IsUnicode() const { return GetCharSet() == kUniCharSet; }
  bool IsMac() const { return GetCharSet() == kMacCharSet; }
  bool IsAnsi() const { return GetCharSet() == kAnsiCharSet; }
  int32_t GetCharSize() const { return IsUnicode() ? 2 : 1; }
  virtual bool IsHandleBased() const = 0;

  virtual int32_t GetLength() const = 0;
  bool IsEmpty() const { return GetLength() == 0; }
  int32_t GetMaxLength() const { return fMaxLength; }
  // Characters up to the old length are kept. False, and nothing changes: too long, or no memory.
  virtual bool SetLength(int32_t length) = 0;
  // Unlike Clear, leaves the null flag as it is.
  virtual void Empty(bool releaseMemory = false) = 0;

  // Units of GetCharSize bytes with a zero behind them, good until the text changes. The classes
  // with a known width have typed ones.
  const void* GetCPointer() const { return Characters(); }
  // 16-bit characters; 0 outside the text.
  virtual UniChar GetCharAt(int32_t position) const = 0;
  virtual void SetCharAt(int32_t position, UniChar character) = 0;

  // Converts this string's text from now on, in place of the default converter.
  void SetConverter(int16_t script);
  const StringConverter& Converter() const;

  // New text; the string is not null afterwards.
  void FromString(const VString& source, int32_t index = kCurrentElement) override;
  // Replace the text by so many units. No converter: the string's own.
  void SetChars(std::string_view text, CharSet charSet, const StringConverter* converter = nullptr);
  void SetUniChars(std::u16string_view text, const StringConverter* converter = nullptr);

  void FromCString(const char* text, CharSet charSet = kMacCharSet) { SetChars(text, charSet); }
  void FromMacCString(const char* text) { SetChars(text, kMacCharSet); }
  void FromAnsiCString(const char* text) { SetChars(text, kAnsiCharSet); }
  void FromPString(PView text, CharSet charSet = kMacCharSet) { SetChars(text, charSet); }
  void FromChar(char character, CharSet charSet = kMacCharSet) {
    SetChars({&character, 1}, charSet);
  }
  void FromUniCString(const UniChar* text) { SetUniChars(text); }
  void FromUniChar(UniChar character) { SetUniChars({&character, 1}); }

  // Editing. False, and nothing changes: no memory, or the result of a replacement would be too
  // long.

  virtual bool AppendChars(std::string_view text, CharSet charSet) = 0;
  virtual bool AppendUniChars(std::u16string_view text) = 0;
  bool AppendString(const VString& text);
  bool AppendCString(const char* text, CharSet charSet = kMacCharSet) {
    return AppendChars(text, charSet);
  }
  bool AppendPString(PView text, CharSet charSet = kMacCharSet) {
    return AppendChars(text, charSet);
  }
  bool AppendChar(char character, CharSet charSet = kMacCharSet) {
    return AppendChars({&character, 1}, charSet);
  }
  bool AppendUniChar(UniChar character) { return AppendUniChars({&character, 1}); }
  bool AppendUniCString(const UniChar* text) { return AppendUniChars(text); }

  // Before the character at the position.
  virtual bool Insert(const VString& text, int32_t position) = 0;
  virtual bool InsertUniChar(UniChar character, int32_t position) = 0;
  virtual bool Replace(const VString& text, int32_t position, int32_t count) = 0;
  virtual void Remove(int32_t position, int32_t count) = 0;
  virtual void KeepSubString(int32_t position, int32_t count) = 0;
  // Resumes behind each replacement. `maxCount` -1: all of them.
  void ReplaceAll(const VString& pattern, const VString& replacement, int32_t start = 1,
                  int32_t maxCount = -1);
  bool RemovePrefixChar(UniChar character);  // true: the text began with it

  // Puts the arguments in place of %d, %s, %S in their order; %% stays. Answers the length.
  int32_t SubstituteArgs(std::initializer_list<FormatArgument> arguments);

  void ToUpper();
  void ToLower();

  // Comparing and searching. Case and accents count only with `diacritical`. A text on the right
  // that ends with the wildcard
  // "@" stands for all that begin like it: tests for identity take CompareNoWildcard.

  // Below 0, 0, above 0. Null sorts first.
  int32_t Compare(const VString& other, bool diacritical = false) const;
  int32_t CompareNoWildcard(const VString& other, bool diacritical = false) const;
  int32_t CompareWithPString(PView text, CharSet charSet = kMacCharSet,
                             bool diacritical = false) const;
  int32_t CompareWithCString(const char* text, CharSet charSet = kMacCharSet,
                             bool diacritical = false) const;
  int32_t CompareWithUniCString(const UniChar* text, bool diacritical = false) const;
  // By length first, then by characters: -1, 0 or 1 as the text is less than, equal to or greater
  // than this string.
  int32_t CompareCStringByLength(const char* text) const;

  bool Equals(const VString& other) const { return Compare(other) == 0; }
  bool Differs(const VString& other) const { return Compare(other) != 0; }
  bool EqualsCString(const char* text) const { return CompareWithCString(text) == 0; }
  bool EqualsPString(PView text) const { return CompareWithPString(text) == 0; }

  // The position found, 0 when there is none.
  virtual int32_t Find(const VString& pattern, int32_t start = 1,
                       bool diacritical = false) const = 0;
  virtual int32_t FindUniChar(UniChar character, int32_t start = 1,
                              bool backwards = false) const = 0;
  bool BeginsWith(const VString& pattern, bool diacritical = false) const;
  bool EndsWith(const VString& pattern, bool diacritical = false) const;
  bool ContainsCString(const char* text) const;
  int32_t CountChar(char character) const;

  // Copies in other forms. What doesn't fit is cut; nothing is written for a set that the form
  // can't hold.

  void ToPString(PBuffer text, CharSet charSet = kMacCharSet) const;
  void ToCString(std::span<char> text, CharSet charSet = kMacCharSet,
                 const StringConverter* converter = nullptr) const;
  void ToUniCString(std::span<UniChar> text) const;
  // Without a zero at the end; they answer the units written.
  int32_t ToBlock(std::span<char> text, CharSet charSet) const;
  int32_t ToUniBlock(std::span<UniChar> text, const StringConverter* converter = nullptr) const;
  // A 16-bit count, then so many characters: names for the platform's file calls.
  void ToUniPString(std::span<UniChar> text) const;
  void FromUniPString(const UniChar* text) { SetUniChars({text + 1, text[0]}); }

  bool AppendLong(int32_t value, NumberLayout layout = kDecimalLayout);
  bool AppendULong(uint32_t value, NumberLayout layout = kDecimalLayout);
  bool AppendLong64(int64_t value);
  bool AppendReal(double value, NumberLayout layout = kRealLayout);
  bool AppendDateRecord(const DateRecord& date, int32_t format = 0);
  bool AppendTime(int32_t seconds, int32_t format = 0);
  void FromLongLayout(int32_t value, NumberLayout layout);
  void FromULongLayout(uint32_t value, NumberLayout layout);
  void FromDateFormatted(const DateRecord& date, int32_t format);
  void FromTimeFormatted(int32_t seconds, int32_t format);

  // Rewrite the text after a display pattern: any value, by its text.
  void ApplyNumberFormat(const VValue& pattern);
  void ApplyTextFormat(const VValue& pattern);

  OSType ToOSType() const;  // of the first four characters; a shorter text is filled up with zeros

  void FromCFString(const CFString* text);
  CFOwned<CFString> CreateCFString() const;
  CFOwned<CFString> CreateMutableCFString() const;

  // Text `item` of a list, or the single text when it is 0. A name, when given, finds the number.
  // The string is empty when there is none.
  void FromResource(ResourceSource& file, int16_t listId, int16_t item,
                    const VString* listName = nullptr);
  void FromResourceText(ResourceSource& file, int16_t id, const VString* name = nullptr);

  // False: no memory; the handle keeps its size.
  bool ToHandle(Handle handle, CharSet charSet, bool terminate) const;
  OwnedHandle ToNewHandle(CharSet charSet, bool terminate) const;

  // Empty. Null for any other kind.
  static std::unique_ptr<VString> NewStringOfKind(int32_t kind);

  // The same as a value.
  int32_t GetKind() const override { return kStringValue; }
  bool IsComparable() const override { return true; }
  void SetNull(bool null, int32_t index = kCurrentElement) override;  // a null string is empty
  void Clear(int32_t index = kCurrentElement) override;

  bool GetBoolean(int32_t index = kCurrentElement) const override;
  int16_t GetWord(int32_t index = kCurrentElement) const override;
  int32_t GetLong(int32_t index = kCurrentElement) const override;
  int64_t GetLong64(int32_t index = kCurrentElement) const override;
  int32_t GetTime(int32_t index = kCurrentElement) const override;
  double GetReal(int32_t index = kCurrentElement) const override;
  DateRecord GetDate(int32_t index = kCurrentElement) const override;
  void GetString(VString& text, const VValue* format = nullptr,
                 int32_t index = kCurrentElement) const override;

  void FromBoolean(bool value, int32_t index = kCurrentElement) override;
  void FromWord(int16_t value, int32_t index = kCurrentElement) override;
  void FromLong(int32_t value, int32_t index = kCurrentElement) override;
  void FromLong64(int64_t value, int32_t index = kCurrentElement) override;
  void FromTime(int32_t seconds, int32_t index = kCurrentElement) override;
  void FromReal(double value, int32_t index = kCurrentElement) override;
  void FromDate(const DateRecord& date, int32_t index = kCurrentElement) override;

  void CopyTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void FromValue(const VValue& source, int32_t index = kCurrentElement) override;
  void ExportTo(VValue& destination, int32_t index = kCurrentElement) const override;
  void ImportFrom(const VValue& source, int32_t index = kCurrentElement) override;
  int32_t CompareTo(const VValue& other, bool diacritical = false,
                    int32_t index = kCurrentElement) const override;

  // A count of one unit, then up to 255 characters, in the Mac set or 16 bits wide.
  const char* ReadFromPtr(const char* bytes, int32_t index = kCurrentElement) override;
  char* WriteToPtr(char* bytes, int32_t index = kCurrentElement) const override;
  int32_t GetDataSize() const override;

  // Reading an empty string answers kStoredStringEmpty, which is no failure of what surrounds it; a
  // string too long for this one is skipped and answers kStoredStringTooLong.
  int32_t ReadFromStream(VStream& stream, int32_t tag = 0) override;
  int32_t WriteToStream(VStream& stream, int32_t tag = 0) const override;

 protected:
  explicit VString(int32_t maxLength) : fMaxLength(maxLength) {}
  VString(const VString&) = default;

  virtual const void* Characters() const = 0;
  bool Holds(const void* text) const;  // whether it lies in this string's characters

 private:
  size_t CopyOut(std::span<char> out, CharSet charSet, const StringConverter* converter) const;

  int32_t fMaxLength;
  Counted<StringConverter> fConverter;  // none: the default converter
};

constexpr int32_t kStoredStringEmpty = -3;
constexpr int32_t kStoredStringTooLong = 100;

// A string's characters in one width and set, where they lie when they are so already; else a copy.
template <class Char>
class TextView {
  static constexpr bool kIsWide = sizeof(Char) == 2;

 public:
  // Of a string, converted by that string's converter.
  explicit TextView(const VString& text, CharSet charSet = kIsWide ? kUniCharSet : kMacCharSet);
  TextView(std::u16string_view text, CharSet to, const StringConverter& converter);
  TextView(std::string_view text, CharSet from, CharSet to, const StringConverter& converter);
  TextView(const TextView&) = delete;
  TextView& operator=(const TextView&) = delete;

  operator std::basic_string_view<Char>() const { return fView; }
  bool IsValid() const { return fIsValid; }  // false, and empty: damaged UTF-8, or an unknown set

 private:
  void Set(std::u16string_view text, CharSet to, const StringConverter& converter);
  void Set(std::string_view text, CharSet from, CharSet to, const StringConverter& converter);
  void Take(const Conversion& result);

  std::basic_string<Char> fCopy;
  std::basic_string_view<Char> fView;
  bool fIsValid = true;
};
extern template class TextView<UniChar>;
extern template class TextView<char>;
using UniView = TextView<UniChar>;
using ByteView = TextView<char>;

// Editing, once for both widths. The storage classes give the characters and their number.
template <class Char>
class StringOf : public VString {
 public:
  using View = std::basic_string_view<Char>;

  const Char* GetCPointer() const { return static_cast<const Char*>(Characters()); }
  Char* GetCPointer() { return const_cast<Char*>(std::as_const(*this).GetCPointer()); }
  View GetView() const { return {GetCPointer(), static_cast<size_t>(GetLength())}; }

  bool Insert(const VString& text, int32_t position) override;
  bool InsertUniChar(UniChar character, int32_t position) override;
  bool Replace(const VString& text, int32_t position, int32_t count) override;
  void Remove(int32_t position, int32_t count) override;
  void KeepSubString(int32_t position, int32_t count) override;

 protected:
  using VString::VString;

  // Both take what fits; the text may lie in the string itself.
  bool Append(View text) { return Splice(GetLength(), text); }
  bool Splice(int32_t offset, View inserted);
};
extern template class StringOf<UniChar>;
extern template class StringOf<char>;

class VUniString : public StringOf<UniChar> {
 public:
  using LengthUnit = uint16_t;
  static constexpr StringKind kInPlace = kStringInPlace, kInHandle = kStringInHandle;

  CharSet GetCharSet() const override { return kUniCharSet; }
  UniChar GetCharAt(int32_t position) const override;
  void SetCharAt(int32_t position, UniChar character) override;
  bool AppendChars(std::string_view text, CharSet charSet) override;
  bool AppendUniChars(std::u16string_view text) override;
  int32_t Find(const VString& pattern, int32_t start = 1, bool diacritical = false) const override;
  int32_t FindUniChar(UniChar character, int32_t start = 1, bool backwards = false) const override;

 protected:
  using StringOf::StringOf;
};

class VByteString : public StringOf<char> {
 public:
  using LengthUnit = uint8_t;

  UniChar GetCharAt(int32_t position) const override;
  void SetCharAt(int32_t position, UniChar character) override;
  bool AppendChars(std::string_view text, CharSet charSet) override;
  bool AppendUniChars(std::u16string_view text) override;
  int32_t Find(const VString& pattern, int32_t start = 1, bool diacritical = false) const override;
  int32_t FindUniChar(UniChar character, int32_t start = 1, bool backwards = false) const override;

 protected:
  using StringOf::StringOf;
};

class VMacString : public VByteString {
 public:
  static constexpr StringKind kInPlace = kMacStringInPlace, kInHandle = kMacStringInHandle;
  CharSet GetCharSet() const override { return kMacCharSet; }

 protected:
  using VByteString::VByteString;
};

class VAnsiString : public VByteString {
 public:
  static constexpr StringKind kInPlace = kAnsiStringInPlace, kInHandle = kAnsiStringInHandle;
  CharSet GetCharSet() const override { return kAnsiCharSet; }

 protected:
  using VByteString::VByteString;
};

// In a buffer that somebody else owns: the length as one unit, the characters, a zero unit; so it
// has room for two units more than characters. A clone looks at the same buffer.
template <class Family>
class StringInPlace : public Family {
 public:
  using Char = typename Family::View::value_type;

  StringKind GetStringKind() const override { return Family::kInPlace; }
  bool IsHandleBased() const override { return false; }
  int32_t GetLength() const override {
    return static_cast<typename Family::LengthUnit>(fBuffer[0]);
  }
  bool SetLength(int32_t length) override;
  void Empty(bool = false) override { SetLength(0); }

 protected:
  StringInPlace(Char* buffer, int32_t capacity, bool clear) : Family(capacity), fBuffer(buffer) {
    if (clear) SetLength(0);
  }
  const void* Characters() const override { return fBuffer + 1; }

  Char* fBuffer;
};
extern template class StringInPlace<VUniString>;
extern template class StringInPlace<VMacString>;
extern template class StringInPlace<VAnsiString>;

class VStrInMem : public StringInPlace<VUniString> {
 public:
  VStrInMem(UniChar* buffer, int32_t capacity, bool clear)
      : StringInPlace(buffer, capacity, clear) {}
  using VString::operator=;
  std::unique_ptr<VValue> Clone() const override;
};

class VMacStrInMem : public StringInPlace<VMacString> {
 public:
  VMacStrInMem(char* buffer, int32_t capacity, bool clear)
      : StringInPlace(buffer, capacity, clear) {}
  using VString::operator=;
  std::unique_ptr<VValue> Clone() const override;
  // The text as it lies there, for calls that read a length-prefixed string.
  operator ConstStr255Param() const { return reinterpret_cast<ConstStr255Param>(fBuffer); }
};

class VAnsiStrInMem : public StringInPlace<VAnsiString> {
 public:
  VAnsiStrInMem(char* buffer, int32_t capacity, bool clear)
      : StringInPlace(buffer, capacity, clear) {}
  using VString::operator=;
  std::unique_ptr<VValue> Clone() const override;
};

// With a buffer of its own for N characters.
template <class InMem, int N>
class StringWithBuffer : public InMem {
  static_assert(N <= std::numeric_limits<typename InMem::LengthUnit>::max());

 public:
  StringWithBuffer() : InMem(fCharacters, N, true) {}
  explicit StringWithBuffer(PView text, CharSet charSet = kMacCharSet) : StringWithBuffer() {
    this->FromPString(text, charSet);
  }
  explicit StringWithBuffer(std::u16string_view text) : StringWithBuffer() {
    this->SetUniChars(text);
  }
  explicit StringWithBuffer(const VString& text) : StringWithBuffer() { this->FromString(text); }
  StringWithBuffer(const StringWithBuffer& other) : StringWithBuffer() { this->FromString(other); }
  StringWithBuffer& operator=(const StringWithBuffer& other) {
    this->FromString(other);
    return *this;
  }
  using VString::operator=;

  std::unique_ptr<VValue> Clone() const override {
    return std::make_unique<StringWithBuffer>(*this);
  }

 private:
  typename InMem::Char fCharacters[N + 2];
};
template <int N>
using VStr = StringWithBuffer<VStrInMem, N>;
template <int N>
using VMacStr = StringWithBuffer<VMacStrInMem, N>;
template <int N>
using VAnsiStr = StringWithBuffer<VAnsiStrInMem, N>;

// In a handle of its own: as long as memory allows.
template <class Family>
class StringInHandle : public Family {
 public:
  using Char = typename Family::View::value_type;

  StringInHandle() : Family(INT32_MAX) {}
  explicit StringInHandle(PView text, CharSet charSet = kMacCharSet) : StringInHandle() {
    this->SetChars(text, charSet);
  }
  explicit StringInHandle(std::u16string_view text) : StringInHandle() { this->SetUniChars(text); }
  explicit StringInHandle(const VString& text) : StringInHandle() { this->FromString(text); }
  StringInHandle(const StringInHandle& other) : StringInHandle() { this->FromString(other); }
  StringInHandle& operator=(const StringInHandle& other) {
    this->FromString(other);
    return *this;
  }
  using VString::operator=;

  StringKind GetStringKind() const override { return Family::kInHandle; }
  bool IsHandleBased() const override { return true; }
  int32_t GetLength() const override { return fLength; }
  bool SetLength(int32_t length) override;
  void Empty(bool releaseMemory = false) override;
  std::unique_ptr<VValue> Clone() const override { return std::make_unique<StringInHandle>(*this); }

 protected:
  const void* Characters() const override;

 private:
  OwnedHandle fHandle;  // none: the string is empty
  int32_t fLength = 0;
  int32_t fRoom = 0;  // characters that the handle holds beside the zero
};
extern template class StringInHandle<VUniString>;
extern template class StringInHandle<VMacString>;
extern template class StringInHandle<VAnsiString>;

using VText = StringInHandle<VUniString>;
using VMacText = StringInHandle<VMacString>;
using VAnsiText = StringInHandle<VAnsiString>;

// A path of folders, with a colon behind each.
class VTextPath : public VText {
 public:
  using StringInHandle::StringInHandle;
  using VString::operator=;
  // True when the colon was there. An absent one is added when asked.
  bool EnsureFolderSeparator(bool append);
};

}  // namespace zv
