// Where the characters of strings lie, and their editing, once for both widths.

#include <algorithm>
#include <cstring>
#include <functional>

#include "toolbox/core/memory.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

template <class Char>
void MoveChars(Char* to, const Char* from, size_t count) {
  if (count > 0) std::memmove(to, from, count * sizeof(Char));
}

// Where a text lies within another, or -1.
template <class Char>
int64_t OffsetWithin(std::basic_string_view<Char> text, std::basic_string_view<Char> whole) {
  // std::less_equal orders pointers into different blocks too, which the plain operator doesn't
  // promise.
  const std::less_equal<> notAfter;
  if (text.empty() || !notAfter(whole.data(), text.data()) ||
      !notAfter(text.data() + text.size(), whole.data() + whole.size())) {
    return -1;
  }
  return text.data() - whole.data();
}

int32_t LengthOf(size_t count) { return static_cast<int32_t>(std::min<size_t>(count, INT32_MAX)); }

}  // namespace

// Borrows the characters of the string where its set fits, otherwise holds a converted copy. A
// borrowed view goes stale as soon as the string is changed or destroyed.
template <class Char>
TextView<Char>::TextView(const VString& text, CharSet charSet) {
  const size_t length = text.GetLength();
  if (text.IsUnicode()) {
    Set({static_cast<const UniChar*>(text.GetCPointer()), length}, charSet, text.Converter());
  } else {
    Set({static_cast<const char*>(text.GetCPointer()), length}, text.GetCharSet(), charSet,
        text.Converter());
  }
}

template <class Char>
TextView<Char>::TextView(std::u16string_view text, CharSet to, const StringConverter& converter) {
  Set(text, to, converter);
}

template <class Char>
TextView<Char>::TextView(std::string_view text, CharSet from, CharSet to,
                         const StringConverter& converter) {
  Set(text, from, to, converter);
}

template <class Char>
void TextView<Char>::Take(const Conversion& result) {
  fIsValid = result.done;
  // A conversion that didn't finish leaves an empty view and not a part of the text. fView is set
  // after the resize, which may move the characters.
  fCopy.resize(result.done ? result.written : 0);
  fView = fCopy;
}

template <class Char>
void TextView<Char>::Set(std::u16string_view text, CharSet to, const StringConverter& converter) {
  if constexpr (kIsWide) {
    fView = text;
  } else {
    constexpr size_t kUsual = 3, kLongest = 20;  // some signs become words
    fCopy.resize(kUsual * text.size());
    Conversion result = converter.FromUnicode(to, text, fCopy);
    // Three bytes for a 16-bit unit are enough for any UTF-8, so a failure there isn't lack of
    // room and isn't tried again. For other sets 10 characters get 30 bytes first and then 200.
    if (!result.done && to != kUtf8CharSet) {
      fCopy.resize(kLongest * text.size());
      result = converter.FromUnicode(to, text, fCopy);
    }
    Take(result);
  }
}

template <class Char>
void TextView<Char>::Set(std::string_view text, CharSet from, CharSet to,
                         const StringConverter& converter) {
  if constexpr (kIsWide) {
    fCopy.resize(text.size() + 20);  // some characters of two-byte sets decompose
    Take(converter.ToUnicode(from, text, fCopy));
  } else if (from == to) {
    fView = text;
  } else if (from == kUtf8CharSet || to == kUtf8CharSet) {
    // The converter has no direct way between UTF-8 and a one-byte set, so the text goes through
    // UTF-16. The second step copies, so the view doesn't depend on `wide`.
    const TextView<UniChar> wide(text, from, kUniCharSet, converter);
    if (wide.IsValid()) Set(std::u16string_view(wide), to, converter);
    fIsValid = fIsValid && wide.IsValid();
  } else {
    fCopy.resize(text.size());
    Take(from == kMacCharSet ? converter.MacToAnsi(text, fCopy) : converter.AnsiToMac(text, fCopy));
  }
}

template class TextView<UniChar>;
template class TextView<char>;

// Without memory for the copy the text would stay as it is: the characters move only after all that
// is needed is there.
template <class Char>
bool StringOf<Char>::Splice(int32_t offset, View inserted) {
  const int32_t length = GetLength();
  // `offset` must lie between 0 and the length. What exceeds the maximum is cut, first from the
  // old tail: with a maximum of 10, 5 characters put at offset 4 of 8 give room 6, count 5, tail 1
  // and a length of 10.
  const int32_t room = GetMaxLength() - offset;
  const int32_t count = std::min(LengthOf(inserted.size()), room);
  const int32_t tail = std::min(length - offset, room - count);
  std::basic_string<Char> own;  // the tail moves over characters of the string itself
  const int64_t within = OffsetWithin(inserted, GetView());
  if (within >= 0 && tail > 0) {
    own = inserted;
    inserted = own;
  }
  // Comes before any move, so a failure changes nothing. It may move the memory, so the pointer is
  // fetched afterwards.
  if (!this->SetLength(offset + count + tail)) return false;
  Char* characters = GetCPointer();
  // Without a tail, a text from this string wasn't copied above; its old address may be gone by
  // now, so it is found again by its offset.
  const Char* source = within >= 0 && tail == 0 ? characters + within : inserted.data();
  // The tail goes first, since the inserted characters overwrite its old place.
  MoveChars(characters + offset + count, characters + offset, tail);
  MoveChars(characters + offset, source, count);
  return true;
}

template <class Char>
bool StringOf<Char>::Insert(const VString& text, int32_t position) {
  const TextView<Char> inserted(text, GetCharSet());
  // Positions count from 1; one before the string means its start, one behind it its end.
  return Splice(std::clamp(position, 1, GetLength() + 1) - 1, inserted);
}

template <class Char>
bool StringOf<Char>::InsertUniChar(UniChar character, int32_t position) {
  const TextView<Char> inserted({&character, 1}, GetCharSet(), Converter());
  const View view = inserted;
  // A character that doesn't fit is refused, while Insert would push out the end of the text. The
  // view can hold more than one unit, so its size is added and not 1.
  if (GetLength() + static_cast<int64_t>(view.size()) > GetMaxLength()) return false;
  return Splice(std::clamp(position, 1, GetLength() + 1) - 1, view);
}

template <class Char>
bool StringOf<Char>::Replace(const VString& text, int32_t position, int32_t count) {
  const int32_t length = GetLength();
  position = std::max(position, 1);
  if (position > length) return false;
  const int32_t start = position - 1;
  const int32_t removed = std::clamp(count, 0, length - start);
  // A copy, because `text` may be this very string, whose characters are moved below.
  const std::basic_string<Char> inserted(View(TextView<Char>(text, GetCharSet())));
  const int64_t newLength = int64_t{length} + static_cast<int64_t>(inserted.size()) - removed;
  // Too long a result is refused as a whole, not cut. "abcdef" with 2 characters from position 3
  // replaced by "XYZ" has 6 + 3 - 2 = 7 and becomes "abXYZef".
  if (newLength > GetMaxLength()) return false;
  const auto changed = static_cast<int32_t>(newLength);
  // A growing string gets its room before the tail moves right; a shrinking one is cut at the end,
  // when the tail has moved left.
  if (changed > length && !SetLength(changed)) return false;
  Char* from = GetCPointer() + start;
  MoveChars(from + inserted.size(), from + removed, length - start - removed);
  MoveChars(from, inserted.data(), inserted.size());
  return SetLength(changed);
}

template <class Char>
void StringOf<Char>::Remove(int32_t position, int32_t count) {
  const int32_t length = GetLength();
  const int32_t start = std::max(position, 1) - 1;
  if (start >= length) return;
  // The count is limited to what follows the position: 3 from position 2 of "abcdef" leave "aef",
  // and a negative count removes nothing.
  const int32_t removed = std::clamp(count, 0, length - start);
  Char* from = GetCPointer() + start;
  MoveChars(from, from + removed, length - start - removed);
  SetLength(length - removed);
}

template <class Char>
void StringOf<Char>::KeepSubString(int32_t position, int32_t count) {
  const int32_t start = std::max(position, 1) - 1;
  if (start >= GetLength()) return Clear();
  const int32_t kept = std::clamp(count, 0, GetLength() - start);
  MoveChars(GetCPointer(), GetCPointer() + start, kept);
  SetLength(kept);
}

template class StringOf<UniChar>;
template class StringOf<char>;

UniChar VUniString::GetCharAt(int32_t position) const {
  return position < 1 || position > GetLength() ? 0 : GetCPointer()[position - 1];
}

void VUniString::SetCharAt(int32_t position, UniChar character) {
  if (position >= 1 && position <= GetLength()) GetCPointer()[position - 1] = character;
}

bool VUniString::AppendChars(std::string_view text, CharSet charSet) {
  // Bytes can't be in this string's own 16-bit set, so kOwnCharSet is read as the Mac set. Invalid
  // text adds nothing.
  const UniView characters(text, charSet == kOwnCharSet ? kMacCharSet : charSet, kUniCharSet,
                           Converter());
  return characters.IsValid() && Append(characters);
}

bool VUniString::AppendUniChars(std::u16string_view text) { return Append(text); }

int32_t VUniString::Find(const VString& pattern, int32_t start, bool diacritical) const {
  const UniView patternView(pattern);
  const std::u16string_view text = GetView(), wanted = patternView;
  start = std::max(start, 1);
  const StringConverter& converter = DefaultConverter();
  // The position is tested first, as text.size() - i would wrap around for a start behind the end.
  // Each window has as many characters as the pattern; the result counts from 1, and 0 means that
  // nothing was found.
  for (size_t i = start - 1; i < text.size() && text.size() - i >= wanted.size(); ++i) {
    if (converter.CompareUniStrings(text.substr(i, wanted.size()), wanted, diacritical) == 0) {
      return static_cast<int32_t>(i + 1);
    }
  }
  return 0;
}

int32_t VUniString::FindUniChar(UniChar character, int32_t start, bool backwards) const {
  start = std::max(start, 1);
  if (start > GetLength()) return 0;
  const size_t found =
      backwards ? GetView().rfind(character, start - 1) : GetView().find(character, start - 1);
  return static_cast<int32_t>(found + 1);  // npos + 1 = 0
}

UniChar VByteString::GetCharAt(int32_t position) const {
  if (position < 1 || position > GetLength()) return 0;
  const UniView character({GetCPointer() + position - 1, 1}, GetCharSet(), kUniCharSet,
                          Converter());
  const std::u16string_view view = character;
  return view.empty() ? 0 : view[0];
}

void VByteString::SetCharAt(int32_t position, UniChar character) {
  if (position < 1 || position > GetLength()) return;
  const ByteView byte({&character, 1}, GetCharSet(), Converter());
  const std::string_view view = byte;
  if (!view.empty()) GetCPointer()[position - 1] = view[0];
}

bool VByteString::AppendChars(std::string_view text, CharSet charSet) {
  const ByteView characters(text, charSet == kOwnCharSet ? GetCharSet() : charSet, GetCharSet(),
                            Converter());
  return characters.IsValid() && Append(characters);
}

bool VByteString::AppendUniChars(std::u16string_view text) {
  return Append(ByteView(text, GetCharSet(), Converter()));
}

int32_t VByteString::Find(const VString& pattern, int32_t start, bool diacritical) const {
  return VText(*this).Find(pattern, start, diacritical);
}

int32_t VByteString::FindUniChar(UniChar character, int32_t start, bool backwards) const {
  start = std::max(start, 1);
  if (start > GetLength()) return 0;
  const int32_t step = backwards ? -1 : 1;
  for (int32_t i = start; i >= 1 && i <= GetLength(); i += step) {
    if (GetCharAt(i) == character) return i;
  }
  return 0;
}

template <class Family>
bool StringInPlace<Family>::SetLength(int32_t length) {
  if (length < 0 || length > this->GetMaxLength()) return false;
  // The length stands in the first unit, the characters follow from 1, and a zero closes them, so
  // the buffer needs two units more than the longest text. "ABC" lies there as 3, A, B, C, 0.
  fBuffer[0] = static_cast<Char>(length);
  fBuffer[length + 1] = 0;
  return true;
}

template class StringInPlace<VUniString>;
template class StringInPlace<VMacString>;
template class StringInPlace<VAnsiString>;

std::unique_ptr<VValue> VStrInMem::Clone() const {
  return std::make_unique<VStrInMem>(fBuffer, GetMaxLength(), false);
}
std::unique_ptr<VValue> VMacStrInMem::Clone() const {
  return std::make_unique<VMacStrInMem>(fBuffer, GetMaxLength(), false);
}
std::unique_ptr<VValue> VAnsiStrInMem::Clone() const {
  return std::make_unique<VAnsiStrInMem>(fBuffer, GetMaxLength(), false);
}

template <class Family>
const void* StringInHandle<Family>::Characters() const {
  static constexpr Char kNothing = 0;
  // Without a handle the address of a static zero is given, so readers get an empty text instead
  // of null.
  return fHandle ? static_cast<const void*>(*fHandle) : &kNothing;
}

// Grows by half, so that appending character by character stays cheap.
template <class Family>
bool StringInHandle<Family>::SetLength(int32_t length) {
  // Leaves one place for the final zero: with 2 bytes each, (1073741822 + 1) * 2 = 2147483646 is
  // still within INT32_MAX.
  constexpr int32_t kMost = INT32_MAX / static_cast<int32_t>(sizeof(Char)) - 1;
  if (length < 0 || length > kMost) return false;
  if (!fHandle && length == 0) return true;
  if (!fHandle || length > fRoom) {
    const auto bytesFor = [](int32_t characters) {
      return static_cast<Size>((characters + 1) * sizeof(Char));
    };
    // With room for 100, length 101 asks for 150, and length 400 for 400. If the larger block
    // isn't to be had, the exact size is tried.
    const auto spacious =
        static_cast<int32_t>(std::min<int64_t>(kMost, std::max<int64_t>(length, fRoom * 3LL / 2)));
    if (!fHandle) {
      fHandle = gMemoryMgr.NewHandle(bytesFor(length));
      if (!fHandle) return false;
      fRoom = length;
    } else if (gMemoryMgr.SetHandleSize(fHandle.get(), bytesFor(spacious))) {
      fRoom = spacious;
    } else if (gMemoryMgr.SetHandleSize(fHandle.get(), bytesFor(length))) {
      fRoom = length;
    } else {
      return false;
    }
  }
  // Reached only when the memory is there: after a failure the old length and text stay.
  fLength = length;
  HPtr<Char>(fHandle.get())[length] = 0;
  return true;
}

template <class Family>
void StringInHandle<Family>::Empty(bool releaseMemory) {
  if (releaseMemory) {
    fHandle.reset();
    fRoom = 0;
  }
  // SetLength returns early without a handle and leaves fLength alone, so it is reset here.
  fLength = 0;
  SetLength(0);
}

template class StringInHandle<VUniString>;
template class StringInHandle<VMacString>;
template class StringInHandle<VAnsiString>;

bool VTextPath::EnsureFolderSeparator(bool append) {
  // Tells whether the separator was there before, so the answer is false even if one is added now.
  if (GetCharAt(GetLength()) == ':') return true;
  if (append) AppendUniChar(':');
  return false;
}

}  // namespace zv
