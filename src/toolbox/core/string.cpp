/*
 * Moves text in and out of strings whatever their character set: between strings, byte or 16-bit
 * buffers, raw memory and streams. Incoming text ends up in SetChars or SetUniChars, or in
 * AppendString when the source is a string, and these use the virtual Empty and Append calls of
 * the storage classes. Outgoing bytes pass through CopyOut, which picks the conversion and cuts to
 * the room given. Emptying leaves the null flag alone, so the setters change that flag in a step
 * of their own.
 */
#include "toolbox/core/string.h"

#include <algorithm>
#include <cstring>

#include "toolbox/core/stream.h"

namespace zv {
namespace {

constexpr int32_t kMostInBlock = 255;  // characters in the raw form

// Text goes from string to string up to its first zero.
template <class Char>
std::basic_string_view<Char> UpToZero(const void* text) {
  // The view's constructor looks for the zero, so the text must have one behind it; characters
  // after an embedded zero are not taken.
  return static_cast<const Char*>(text);
}

std::string_view BytesOf(const VString& text) {
  return {static_cast<const char*>(text.GetCPointer()), static_cast<size_t>(text.GetLength())};
}

// A stored text, whatever length it claims: memory is taken only for what is really there.
template <class Char>
std::basic_string<Char> ReadUnits(VStream& stream, int64_t count) {
  // A claimed 40000 units are read as 16384, 16384 and 7232, so a damaged length costs at most one
  // chunk beyond what arrived.
  constexpr int64_t kChunk = 16384;
  std::basic_string<Char> text;
  while (count > 0 && !stream.GetError()) {
    const size_t before = text.size();
    int32_t now = static_cast<int32_t>(std::min(count, kChunk));
    text.resize(before + now);
    if constexpr (sizeof(Char) == 2) {
      stream.GetUniChars(text.data() + before, now);
    } else {
      stream.GetData(text.data() + before, now);
    }
    // Trims to the count that the call leaves in `now`, so that units which did not arrive are not
    // kept as zeros.
    text.resize(before + now);
    count -= now;
  }
  return text;
}

// Reads and discards piece by piece, never holding more than 16384 units, to bring the stream
// behind a text that is not wanted.
template <class Char>
void SkipUnits(VStream& stream, int64_t count) {
  while (count > 0 && !stream.GetError()) {
    count -= static_cast<int64_t>(ReadUnits<Char>(stream, std::min<int64_t>(count, 16384)).size());
  }
}

}  // namespace

void VString::SetConverter(int16_t script) { fConverter = gConverterOfScript(script); }

const StringConverter& VString::Converter() const {
  return fConverter ? *fConverter : DefaultConverter();
}

void VString::FromString(const VString& source, int32_t) {
  // Emptying below would destroy the source if it were this same string.
  if (&source == this) return;
  SetNull(source.IsNull());
  if (IsNull()) return;
  Empty();
  AppendString(source);
}

// The source's width picks the call; bytes go along with their set so that the receiver can
// convert them.
bool VString::AppendString(const VString& text) {
  return text.IsUnicode() ? AppendUniChars(UpToZero<UniChar>(text.GetCPointer()))
                          : AppendChars(UpToZero<char>(text.GetCPointer()), text.GetCharSet());
}

// Compares addresses in bytes: five 16-bit characters span 10 bytes. The end is excluded, so an
// empty string holds nothing.
bool VString::Holds(const void* text) const {
  const char* start = static_cast<const char*>(Characters());
  const char* at = static_cast<const char*>(text);
  return at >= start && at < start + int64_t{GetLength()} * GetCharSize();
}

// The text is converted before the old one goes: a damaged one changes nothing.
void VString::SetChars(std::string_view text, CharSet charSet, const StringConverter* converter) {
  if (charSet == kOwnCharSet) charSet = GetCharSet();
  // Text from inside this string is copied first, as emptying would overwrite or free it; the
  // second call then finds it outside.
  if (Holds(text.data())) return SetChars(std::string(text), charSet, converter);
  const StringConverter& with = converter ? *converter : Converter();
  if (IsUnicode()) {
    if (const UniView view(text, charSet, kUniCharSet, with); view.IsValid()) SetUniChars(view);
  } else if (const ByteView view(text, charSet, GetCharSet(), with); view.IsValid()) {
    Empty();
    AppendChars(view, GetCharSet());
    SetNull(false);
  }
}

// A given converter matters only when this string holds bytes. Otherwise AppendUniChars takes the
// text as it is or converts it itself.
void VString::SetUniChars(std::u16string_view text, const StringConverter* converter) {
  if (Holds(text.data())) return SetUniChars(std::u16string(text), converter);
  Empty();
  if (converter && !IsUnicode()) {
    AppendChars(ByteView(text, GetCharSet(), *converter), GetCharSet());
  } else {
    AppendUniChars(text);
  }
  SetNull(false);
}

size_t VString::CopyOut(std::span<char> out, CharSet charSet,
                        const StringConverter* converter) const {
  if (charSet == kOwnCharSet) charSet = GetCharSet();
  if (charSet == kUniCharSet) return 0;
  const StringConverter& with = converter ? *converter : Converter();
  // UTF-8 output and 16-bit sources both go by way of 16-bit characters. Below this, source and
  // result are byte sets.
  if (IsUnicode() || charSet == kUtf8CharSet)
    return with.FromUnicode(charSet, UniView(*this), out).written;
  const std::string_view text = BytesOf(*this);
  if (charSet == GetCharSet()) return text.copy(out.data(), out.size());
  return (IsMac() ? with.MacToAnsi(text, out) : with.AnsiToMac(text, out)).written;
}

void VString::ToPString(PBuffer text, CharSet charSet) const {
  char copy[255];
  // A negative room becomes 0 here, since as a size_t it would turn into a huge number.
  const size_t room = std::max(0, text.Room());
  text.Assign(std::string_view(copy, CopyOut(std::span(copy).first(room), charSet, nullptr)));
}

void VString::ToCString(std::span<char> text, CharSet charSet,
                        const StringConverter* converter) const {
  // One byte is held back for the zero: a buffer of 8 gets at most 7 bytes of text. An empty
  // buffer is left untouched.
  if (!text.empty()) text[CopyOut(text.first(text.size() - 1), charSet, converter)] = 0;
}

int32_t VString::ToBlock(std::span<char> text, CharSet charSet) const {
  return static_cast<int32_t>(CopyOut(text, charSet, nullptr));
}

// With no converter given, the view uses the string's own and the copy is cut to the room; a given
// one writes straight into the buffer.
int32_t VString::ToUniBlock(std::span<UniChar> text, const StringConverter* converter) const {
  if (IsUnicode() || !converter)
    return static_cast<int32_t>(std::u16string_view(UniView(*this)).copy(text.data(), text.size()));
  return static_cast<int32_t>(converter->ToUnicode(GetCharSet(), BytesOf(*this), text).written);
}

void VString::ToUniCString(std::span<UniChar> text) const {
  if (!text.empty()) text[ToUniBlock(text.first(text.size() - 1))] = 0;
}

void VString::ToUniPString(std::span<UniChar> text) const {
  // The first unit is kept for the count, so 256 units take at most 255 characters.
  if (!text.empty()) text[0] = static_cast<UniChar>(ToUniBlock(text.subspan(1)));
}

// The caller owns the result. The in-place kinds get room for 255 characters, whatever the size of
// the string that was stored.
std::unique_ptr<VString> VString::NewStringOfKind(int32_t kind) {
  switch (kind) {
    case kStringInPlace: return std::make_unique<VStr<255>>();
    case kStringInHandle: return std::make_unique<VText>();
    case kMacStringInPlace: return std::make_unique<VMacStr<255>>();
    case kMacStringInHandle: return std::make_unique<VMacText>();
    case kAnsiStringInPlace: return std::make_unique<VAnsiStr<255>>();
    case kAnsiStringInHandle: return std::make_unique<VAnsiText>();
    default: return nullptr;
  }
}

// Going null drops the text and its memory; going back to not null only changes the flag.
void VString::SetNull(bool null, int32_t index) {
  if (null) Empty(true);
  VValue::SetNull(null, index);
}

void VString::Clear(int32_t) {
  Empty(true);
  SetNull(false);
}

void VString::GetString(VString& text, const VValue* format, int32_t) const {
  text.FromString(*this);
  if (format) text.ApplyTextFormat(*format);
}

void VString::CopyTo(VValue& destination, int32_t) const { destination.FromString(*this); }
void VString::ExportTo(VValue& destination, int32_t) const { destination.FromString(*this); }

// A null source makes this string null; any other writes its own text form into it through
// GetString.
void VString::FromValue(const VValue& source, int32_t index) {
  if (source.IsNull(index)) {
    SetNull(true);
  } else {
    source.GetString(*this, nullptr, index);
  }
}

void VString::ImportFrom(const VValue& source, int32_t index) { FromValue(source, index); }

// Counts the length unit, the characters and a closing zero unit: "abc" takes 5 bytes, or 10 with
// 16-bit characters. Longer texts count as 255.
int32_t VString::GetDataSize() const {
  return GetCharSize() * (std::min(GetLength(), kMostInBlock) + 2);
}

const char* VString::ReadFromPtr(const char* bytes, int32_t) {
  if (!IsUnicode()) {
    const PView text(reinterpret_cast<ConstStr255Param>(bytes));
    FromPString(text);
    // Steps over the length byte, the text and the closing zero by the stored length, even if this
    // string had to cut the text.
    return bytes + text.size() + 2;
  }
  UniChar text[1 + kMostInBlock];
  // Copied bytewise because `bytes` need not be aligned for 16-bit access. The count is limited
  // before the characters are copied, so they cannot overrun the array.
  std::memcpy(text, bytes, sizeof text[0]);
  const size_t length = std::min<size_t>(text[0], kMostInBlock);
  std::memcpy(text + 1, bytes + sizeof text[0], length * sizeof text[0]);
  SetUniChars({text + 1, length});
  return bytes + (length + 2) * sizeof text[0];
}

// The caller provides GetDataSize bytes. They are cleared first, and the text stops short of the
// last unit, which therefore stays zero.
char* VString::WriteToPtr(char* bytes, int32_t) const {
  const int32_t size = GetDataSize();
  std::memset(bytes, 0, size);
  if (IsUnicode()) {
    UniChar text[1 + kMostInBlock];
    ToUniPString(text);
    std::memcpy(bytes, text, (1 + text[0]) * sizeof text[0]);
  } else {
    ToPString(PBuffer(reinterpret_cast<unsigned char*>(bytes), size - 1));
  }
  return bytes + size;
}

// ReadFromStream relies on this order: length, set, then the units with their zero. "abc" in the
// Mac set gives 3, the set and 4 bytes; an empty text ends after its length.
int32_t VString::WriteToStream(VStream& stream, int32_t tag) const {
  PutKind(stream, tag);
  if (tag == kWithValueKind) stream.PutLong(GetStringKind());
  const int32_t length = GetLength();
  stream.PutLong(length);
  if (length > 0) {
    stream.PutLong(GetCharSet());
    if (IsUnicode()) {
      stream.PutUniChars(static_cast<const UniChar*>(GetCPointer()), length + 1);
    } else {
      stream.PutData(GetCPointer(), length + 1);
    }
  }
  return stream.GetError();
}

// Starts at the length, so the kind values that WriteToStream puts before it must have been read
// already.
int32_t VString::ReadFromStream(VStream& stream, int32_t) {
  Clear();
  // Held in 64 bits so that adding the zero's unit cannot overflow at the largest 32-bit length.
  const int64_t length = stream.GetLong();
  if (stream.GetError()) return stream.GetError();
  if (length <= 0) return kStoredStringEmpty;

  const int32_t charSet = stream.GetLong();
  const int64_t units = length + 1;  // the zero behind the text too
  const bool isWide = charSet == kUniCharSet;
  // A text that is too long is still read past, which leaves the stream at whatever follows it.
  if (length > GetMaxLength()) {
    isWide ? SkipUnits<UniChar>(stream, units) : SkipUnits<char>(stream, units);
  } else if (isWide) {
    const std::u16string text = ReadUnits<UniChar>(stream, units);
    if (!stream.GetError()) SetUniChars({text.data(), text.size() - 1});
  } else {
    const std::string text = ReadUnits<char>(stream, units);
    // Bytes of another set have been consumed by now but are not taken over, so the string stays
    // empty.
    const bool isKnown = charSet == kMacCharSet || charSet == kAnsiCharSet;
    if (!stream.GetError() && isKnown)
      SetChars({text.data(), text.size() - 1}, static_cast<CharSet>(charSet));
  }
  if (stream.GetError()) return stream.GetError();
  // The stored length was above zero, so an empty string here means that the text was skipped or
  // not accepted; both give the same answer.
  return IsEmpty() ? int32_t{kStoredStringTooLong} : 0;
}

}  // namespace zv
