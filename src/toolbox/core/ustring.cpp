/*
 * Implements a reference-counted string whose pointer leads to the characters, with the header
 * right before them. A writer either finds room in an unshared buffer or fills a fresh string and
 * swaps the buffers, and the old one is released with the fresh object. That order leaves the old
 * text in place when memory runs out, except in MakeUnique. Insertions and deletions meet in
 * Splice, replacements by pattern in ReplaceMatches, conversions from and to 8-bit sets in
 * AssignInCharSet and ToCharSet. Length and final zero must agree after each change.
 */
#include "toolbox/core/ustring.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "platform/files/resources.h"
#include "toolbox/core/memory.h"

namespace zv {
namespace {

// Every empty string points here. It is never counted, freed or written but for its zero.
struct EmptyBuffer {
  // The zero has to lie right behind the header, as in an allocated buffer, because Header() steps
  // back from fChars by one header.
  UniStringHeader header;
  UniChar end;
};
// Initialised at compile time, so static strings elsewhere can point here before any constructor
// has run.
constinit EmptyBuffer gEmpty{};

UniChar* CharsOf(UniStringHeader* header) { return reinterpret_cast<UniChar*>(header + 1); }

bool IsEmptyBuffer(const UniStringHeader& header) { return &header == &gEmpty.header; }

std::u16string_view ViewOf(const UniChar* text) {
  return text ? std::u16string_view(text) : std::u16string_view();
}

void CopyChars(UniChar* to, std::u16string_view chars) {
  if (!chars.empty()) std::memmove(to, chars.data(), chars.size() * sizeof(UniChar));
}

bool Overlaps(std::u16string_view chars, std::u16string_view text) {
  // std::less also orders pointers into different buffers, which a plain < doesn't guarantee.
  // Ranges that only touch don't overlap.
  return !chars.empty() && std::less<>()(chars.data(), text.data() + text.size()) &&
         std::less<>()(text.data(), chars.data() + chars.size());
}

// Small buffers double; from 512 characters on a fifth more than needed.
int64_t CapacityFor(int32_t length) {
  // The length stays below the capacity: 63 characters get 64, 64 get 128, and 512 already get 12
  // * 512 / 10 - 1 = 613.
  for (int32_t capacity = 64; capacity <= 512; capacity *= 2) {
    if (length < capacity) return capacity;
  }
  return int64_t{12} * length / 10 - 1;
}

bool IsSpace(UniChar c) {
  // The no-break spaces 0xA0, 0x2007 and 0x202F aren't among these, so trimming leaves them.
  return (c >= 9 && c <= 13) || c == ' ' || c == 0x85 || c == 0x1680 ||
         (c >= 0x2000 && c <= 0x200A && c != 0x2007) || c == 0x2028 || c == 0x2029 || c == 0x205F ||
         c == 0x3000;
}

bool SameChar(UniChar a, UniChar b) { return a == b; }

// -1: none. An empty pattern is found at the start.
template <class Matches>
int32_t FindIn(std::u16string_view text, std::u16string_view pattern, size_t start,
               Matches matches) {
  if (start > text.size()) return -1;
  const auto found =
      std::search(text.begin() + start, text.end(), pattern.begin(), pattern.end(), matches);
  // For an empty pattern std::search answers the start, which may be the end of the text and still
  // counts as found.
  return found == text.end() && !pattern.empty() ? -1 : static_cast<int32_t>(found - text.begin());
}

bool SameCharLoosely(UniChar a, UniChar b) {
  // Equal characters skip the converter. One character is compared with one, so a loose match is
  // as long as its pattern, which ReplaceMatches relies on.
  return a == b || DefaultConverter().CompareChars(a, b, false) == 0;
}

const UniChar* FindSub(const UniChar* text, const UniChar* pattern,
                       bool (*matches)(UniChar, UniChar)) {
  const int32_t found = FindIn(text, pattern, 0, matches);
  return found < 0 ? nullptr : text + found;
}

}  // namespace

UniStringHeader& UniStringGetHeader(const UString& text) {
  return reinterpret_cast<UniStringHeader*>(const_cast<UniChar*>(text.Chars()))[-1];
}

UniStringHeader& UString::Header() const { return UniStringGetHeader(*this); }

UString::UString() : fChars(&gEmpty.end) {}

UString::UString(const UString& other) : fChars(other.fChars) {
  // The count is a plain integer, so strings that share a buffer must not be copied or released on
  // two threads at once.
  if (!IsEmptyBuffer(Header())) ++Header().count;
}

UString::UString(UString&& other) noexcept : fChars(std::exchange(other.fChars, &gEmpty.end)) {}

UString::UString(std::u16string_view text) : UString() {
  SetChars(static_cast<int32_t>(text.size()), text.data());
}

UString::~UString() { Release(); }

// The copy raises the count before the old buffer is released, so a string can be assigned to
// itself.
UString& UString::operator=(const UString& other) { return *this = UString(other); }

UString& UString::operator=(UString&& other) noexcept {
  // The old buffer lives on in `other` until that string is destroyed or changed.
  std::swap(fChars, other.fChars);
  return *this;
}

int32_t UString::Length() const { return Header().length; }

// The string points at a released buffer until the caller gives it another.
void UString::Release() {
  UniStringHeader& header = Header();
  if (!IsEmptyBuffer(header) && --header.count <= 0) std::free(&header);
}

void UString::Empty() {
  Release();
  fChars = &gEmpty.end;
}

// Puts a new buffer in place without releasing the old one.
bool UString::Alloc(int32_t length) {
  // A negative length gets the empty buffer too but answers false, so Repeat with a negative count
  // gives an empty string.
  if (length <= 0) {
    fChars = &gEmpty.end;
    return length == 0;
  }
  const int64_t capacity = CapacityFor(length);
  // Lengths above about 1.79 billion fail here, because the capacity with its extra fifth wouldn't
  // fit the header.
  if (capacity > INT32_MAX) return false;
  void* block = std::malloc(sizeof(UniStringHeader) + (capacity + 1) * sizeof(UniChar));
  if (!block) return false;
  fChars = CharsOf(new (block) UniStringHeader{1, length, static_cast<int32_t>(capacity)});
  fChars[length] = 0;
  return true;
}

bool UString::HasRoom(int32_t length) const {
  // Count 0 is the common empty buffer. Its capacity of 0 lets only length 0 through, so no
  // characters are written into it.
  return Header().count <= 1 && Header().capacity >= length;
}

// Room for so many characters, which the caller writes; the old ones may be gone.
bool UString::PrepareExclusive(int32_t length) {
  // Unlike Reserve, this copies nothing. A new buffer already carries `length` as its length,
  // while a kept one has the old length until the caller sets it.
  if (HasRoom(length)) return true;
  UString fresh;
  if (!fresh.Alloc(length)) return false;
  std::swap(fChars, fresh.fChars);
  return true;
}

UniChar* UString::Reserve(int32_t capacity) {
  if (HasRoom(capacity)) return fChars;
  const int32_t length = Length();
  UString fresh;
  if (!fresh.Alloc(std::max(capacity, length))) return nullptr;
  // The zero is copied along. When a shared buffer of length 0 is parted, `fresh` may be the
  // common empty buffer, and then only its zero is written again.
  CopyChars(fresh.fChars, {fChars, static_cast<size_t>(length) + 1});
  // Alloc took the requested room for the length, but the text is only as long as before.
  fresh.Header().length = length;
  std::swap(fChars, fresh.fChars);
  return fChars;
}

bool UString::MakeUnique() {
  if (Header().count <= 1 || Reserve(Length())) return true;
  Empty();
  return false;
}

bool UString::SetLength(int32_t length) {
  if (!MakeUnique()) return false;
  // For callers that wrote zero-terminated text into the room from Reserve. The search runs up to
  // a zero, so there must be one.
  if (length < 0) length = static_cast<int32_t>(std::u16string_view(fChars).size());
  if (length == Length()) return true;
  if (!Reserve(length)) return false;
  Header().length = length;
  fChars[length] = 0;
  return true;
}

bool UString::SetChars(int32_t count, const UniChar* chars) {
  count = std::max(count, 0);
  // Characters of this very text stay where they are: they fit into its buffer.
  if (!PrepareExclusive(count)) return false;
  CopyChars(fChars, {chars, static_cast<size_t>(count)});
  return SetLength(count);
}

bool UString::AssignUniCString(const UniChar* text) {
  const std::u16string_view view = ViewOf(text);
  return SetChars(static_cast<int32_t>(view.size()), view.data());
}

// A byte gives at most one character, but for a few that decompose.
bool UString::AssignInCharSet(std::string_view text, CharSet charSet) {
  // The size of the result isn't known beforehand, so room is made for the longest one and
  // SetLength cuts it to what was written.
  const auto room = static_cast<int32_t>(text.size() + 20);
  if (!PrepareExclusive(room)) return false;
  const Conversion result =
      DefaultConverter().ToUnicode(charSet, text, {fChars, static_cast<size_t>(room)});
  return SetLength(static_cast<int32_t>(result.written));
}

bool UString::AssignPStringInCharSet(ConstStr255Param text, bool isAnsi) {
  return AssignInCharSet({reinterpret_cast<const char*>(text + 1), text[0]},
                         isAnsi ? kAnsiCharSet : kMacCharSet);
}

bool UString::AssignCStringDefault(const char* text) { return AssignInCharSet(text, kMacCharSet); }

bool UString::AssignCString(const char* text) { return AssignInCharSet(text, kAnsiCharSet); }

bool UString::AssignBytes(const void* bytes, int32_t size, int32_t encoding) {
  const size_t count = std::max(size, 0);
  switch (encoding) {
    case kMacCharSet:
    case kAnsiCharSet:
      return AssignInCharSet({static_cast<const char*>(bytes), count},
                             static_cast<CharSet>(encoding));
    case kUniCharSet: return SetChars(size, static_cast<const UniChar*>(bytes));
    default: Empty(); return true;
  }
}

bool UString::LoadIndString(int16_t list, int16_t item) {
  Str255 text;
  GetIndString(text, list, item);
  return AssignPString(text);
}

UString UString::FromCString(const char* text) {
  UString result;
  result.AssignCStringDefault(text);
  return result;
}

UString UString::FromUniCString(const UniChar* text) { return UString(ViewOf(text)); }

UString UString::FromCharCopy(const UString& text, UniChar last) {
  return Concat(text, UString({&last, 1}));
}

UString UString::FromChar(UniChar first, const UString& text) {
  return Concat(UString({&first, 1}), text);
}

UString UString::Concat(const UString& a, const UString& b) {
  UString result;
  if (result.Alloc(a.Length() + b.Length())) {
    // Alloc has already set the final length and the zero, so only the characters are missing.
    // Without memory the result stays empty.
    CopyChars(result.fChars, a.View());
    CopyChars(result.fChars + a.Length(), b.View());
  }
  return result;
}

UString UString::Repeat(UniChar character, int32_t count) {
  UString result;
  if (result.Alloc(count)) std::fill_n(result.fChars, count, character);
  return result;
}

UString UString::FormatV(const char* pattern, std::span<const FormatArgument> arguments) {
  UString wide;
  wide.AssignCString(pattern);
  return UString(FormatText(wide.View(), arguments));
}

UString UString::Mid(int32_t start, int32_t count) const {
  // Clamping the start first keeps Length() - start from going negative. With 5 characters, Mid(3,
  // 9) gives the last two. A count equal to the length means a start of 0, and then the buffer is
  // shared instead of copied.
  start = std::clamp(start, 0, Length());
  count = std::clamp(count, 0, Length() - start);
  return count == Length() ? *this : UString(View().substr(start, count));
}

UString UString::Right(int32_t count) const {
  return MidFrom(Length() - std::clamp(count, 0, Length()));
}

// Every change of length goes through here.
bool UString::Splice(int32_t start, int32_t removed, std::u16string_view inserted) {
  // Callers keep start and removed within the text. In "abcdef", with start 2, one character
  // removed and "XY" inserted, the tail "def" moves to 4 and "XY" goes to 2, which gives
  // "abXYdef".
  const std::u16string_view old = View();
  const int64_t length = int64_t{Length()} - removed + static_cast<int64_t>(inserted.size());
  if (length > INT32_MAX) return false;
  const std::u16string_view tail = old.substr(start + removed);
  // Inserted characters that come from this very buffer could be overwritten by the move of the
  // tail, so they go through a fresh buffer.
  if (HasRoom(static_cast<int32_t>(length)) && !Overlaps(inserted, old)) {
    // The tail moves first; otherwise a longer insertion would overwrite its beginning.
    CopyChars(fChars + start + inserted.size(), tail);
    CopyChars(fChars + start, inserted);
    return SetLength(static_cast<int32_t>(length));
  }
  UString fresh;
  if (!fresh.Alloc(static_cast<int32_t>(length))) return false;
  CopyChars(fresh.fChars, old.substr(0, start));
  CopyChars(fresh.fChars + start, inserted);
  CopyChars(fresh.fChars + start + inserted.size(), tail);
  std::swap(fChars, fresh.fChars);
  return true;
}

bool UString::AppendChars(int32_t count, const UniChar* chars) {
  if (count <= 0) return true;
  UniStringHeader& header = Header();
  // With room in an unshared buffer nothing has to move. The string may be appended to itself: its
  // characters end where the copy begins, and otherwise Splice copies them before the old buffer
  // is released.
  if (header.count > 1 || header.capacity - header.length < count) {
    return Splice(header.length, 0, {chars, static_cast<size_t>(count)});
  }
  CopyChars(fChars + header.length, {chars, static_cast<size_t>(count)});
  header.length += count;
  fChars[header.length] = 0;
  return true;
}

bool UString::AppendUniCString(const UniChar* text) { return Splice(Length(), 0, ViewOf(text)); }

bool UString::AppendCString(const char* text) {
  UString wide;
  return wide.AssignCString(text) && AppendString(wide);
}

int32_t UString::InsertChar(int32_t index, UniChar character) {
  // Without memory the text is unchanged, and the old length is the answer.
  Splice(std::clamp(index, 0, Length()), 0, {&character, 1});
  return Length();
}

int32_t UString::InsertUniCString(int32_t index, const UniChar* text) {
  Splice(std::clamp(index, 0, Length()), 0, ViewOf(text));
  return Length();
}

int32_t UString::Delete(int32_t start, int32_t count) {
  const int32_t before = Length();
  start = std::max(start, 0);
  // Limiting the count to what is left keeps Splice inside the text, so TrimTrailingSpaces can
  // pass one that is too large.
  if (count > 0 && start < before) Splice(start, std::min(count, before - start), {});
  return before;
}

int32_t UString::ReplaceChar(UniChar from, UniChar to) {
  const auto count = static_cast<int32_t>(std::ranges::count(View(), from));
  if (from == to) return 0;
  if (count > 0 && MakeUnique()) std::replace(fChars, fChars + Length(), from, to);
  return count;
}

int32_t UString::RemoveChar(UniChar character) {
  return ReplaceMatches({&character, 1}, {}, SameChar);
}

int32_t UString::ReplaceAll(const UniChar* pattern, const UniChar* replacement) {
  return ReplaceMatches(ViewOf(pattern), ViewOf(replacement), SameChar);
}

int32_t UString::ReplaceAllCStrings(const char* pattern, const char* replacement) {
  // The temporary strings last until ReplaceAll has returned, so the pointers from Chars() hold
  // for the whole call.
  return ReplaceAll(FromCString(pattern).Chars(), FromCString(replacement).Chars());
}

int32_t UString::ReplaceAllLoose(const UString& pattern, const UString& replacement) {
  return ReplaceMatches(pattern.View(), replacement.View(), SameCharLoosely);
}

template <class Matches>
int32_t UString::ReplaceMatches(std::u16string_view pattern, std::u16string_view replacement,
                                Matches matches) {
  // An empty pattern would be found at the same place again and again, and the loop below wouldn't
  // end.
  if (pattern.empty()) return 0;
  std::vector<int32_t> found;
  const std::u16string_view text = View();
  // Positions are gathered first, so the new length is known and one buffer is enough. The search
  // goes on behind each match: "aa" is found once in "aaa".
  for (int32_t at = FindIn(text, pattern, 0, matches); at >= 0;
       at = FindIn(text, pattern, at + pattern.size(), matches)) {
    found.push_back(at);
  }
  const auto count = static_cast<int32_t>(found.size());
  // Replacing "-" by "--" in "a-b-c" gives 5 + 2 * (2 - 1) = 7 characters.
  const int64_t length = Length() + count * (static_cast<int64_t>(replacement.size()) -
                                             static_cast<int64_t>(pattern.size()));
  UString fresh;
  if (count == 0 || length > INT32_MAX || !fresh.Alloc(static_cast<int32_t>(length))) return count;

  // The old buffer isn't touched until the swap, so pattern and replacement may be parts of this
  // string.
  UniChar* out = fresh.fChars;
  const auto write = [&out](std::u16string_view chars) {
    CopyChars(out, chars);
    out += chars.size();
  };
  size_t from = 0;
  for (const int32_t at : found) {
    write(text.substr(from, at - from));
    write(replacement);
    from = at + pattern.size();
  }
  write(text.substr(from));
  std::swap(fChars, fresh.fChars);
  return count;
}

void UString::TrimTrailingSpaces() {
  const std::u16string_view text = View();
  size_t end = text.size();
  while (end > 0 && IsSpace(text[end - 1])) --end;
  // Length() is more than enough as a count; Delete limits it, and does nothing when there was no
  // space at the end.
  Delete(static_cast<int32_t>(end), Length());
}

void UString::TrimLeadingSpaces() {
  const std::u16string_view text = View();
  Delete(0, static_cast<int32_t>(std::ranges::find_if_not(text, IsSpace) - text.begin()));
}

void UString::Reverse() {
  if (MakeUnique()) std::reverse(fChars, fChars + Length());
}

int32_t UString::FindCharFrom(char character, int32_t start) const {
  // Above 127 an 8-bit code and a 16-bit character of the same number can differ, so these aren't
  // looked up. The cast matters where char is signed.
  if (static_cast<unsigned char>(character) > 127) return -1;
  const size_t found = View().find(static_cast<UniChar>(character), std::max(start, 0));
  return found == std::u16string_view::npos ? -1 : static_cast<int32_t>(found);
}

int32_t UString::Find(const UString& pattern, int32_t start) const {
  // Tested before the empty pattern: in a text of 5 characters a start of 9 gives -1 even for an
  // empty pattern, which otherwise gives 0 whatever the start.
  if (start > Length()) return -1;
  if (pattern.Length() == 0) return 0;
  return FindIn(View(), pattern.View(), std::max(start, 0), SameCharLoosely);
}

int32_t UString::CompareChars(const UniChar* a, const UniChar* b) {
  while (*a == *b && *a) ++a, ++b;
  // As signed numbers, characters from 0x8000 up come before all others: 0xFF21 is -223 and sorts
  // before "A", which is 65.
  const auto left = static_cast<int16_t>(*a), right = static_cast<int16_t>(*b);
  return left < right ? -1 : left > right;
}

const UniChar* UString::FindSubChars(const UniChar* text, const UniChar* pattern) {
  return FindSub(text, pattern, SameChar);
}

const UniChar* UString::FindSubCharsLoose(const UniChar* text, const UniChar* pattern) {
  return FindSub(text, pattern, SameCharLoosely);
}

int32_t UString::ToLong() const {
  // "-12ab" gives -12. A plus sign or a blank in front ends the loop at once, and the answer is 0.
  std::u16string_view digits = View();
  const bool negative = digits.starts_with(u'-');
  if (negative) digits.remove_prefix(1);
  int32_t value = 0;
  for (const UniChar c : digits) {
    if (c < '0' || c > '9') break;
    value = value * 10 + (c - '0');
  }
  return negative ? -value : value;
}

bool UString::ToCharSet(char* text, int32_t room, CharSet charSet, int32_t& written) const {
  // A negative room becomes 0 here, as the cast to size_t would turn it into a huge one.
  const Conversion result = DefaultConverter().FromUnicode(
      charSet, View(), {text, static_cast<size_t>(std::max(room, 0))});
  written = static_cast<int32_t>(result.written);
  return result.done;
}

bool UString::ToPStringInCharSet(unsigned char* text, int32_t size, CharSet charSet) const {
  if (size < 1) return false;
  int32_t written;
  // One byte is kept for the length, which can't count beyond 255 however large the buffer is.
  const bool complete =
      ToCharSet(reinterpret_cast<char*>(text + 1), std::min(size - 1, 255), charSet, written);
  text[0] = static_cast<unsigned char>(written);
  return complete;
}

bool UString::ToCStringInCharSet(char* text, int32_t size, CharSet charSet) const {
  if (size < 1) return false;
  int32_t written;
  // One byte is kept for the zero, which goes behind what was written even when the text was cut.
  const bool complete = ToCharSet(text, size - 1, charSet, written);
  text[written] = 0;
  return complete;
}

OwnedHandle UString::ToHandle() const {
  // Two bytes are set aside for each character, then the handle shrinks to what the conversion
  // wrote. Without memory the caller gets an empty handle.
  OwnedHandle handle = gMemoryMgr.NewHandle(static_cast<Size>(Length() * 2));
  if (!handle) return handle;
  int32_t written;
  ToCharSet(*handle, Length() * 2, kMacCharSet, written);
  gMemoryMgr.SetHandleSize(handle.get(), written);
  return handle;
}

}  // namespace zv
