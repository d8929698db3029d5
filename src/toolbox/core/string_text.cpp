// Comparing and searching strings, changing their case, replacing in them.

#include <algorithm>
#include <optional>

#include "toolbox/core/string.h"

namespace zv {
namespace {

// Holds the shared converter's wildcard setting for one scope: it is switched off here and put
// back by the destructor, so an early return restores it too. Nested guards each restore what they
// found. Copying is deleted because a second destructor would restore the setting at the wrong
// moment.
class StWildcardOff {
 public:
  StWildcardOff() : fBefore(DefaultConverter().WildcardEnabled()) {
    DefaultConverter().EnableWildcard(false);
  }
  ~StWildcardOff() { DefaultConverter().EnableWildcard(fBefore); }
  StWildcardOff(const StWildcardOff&) = delete;
  StWildcardOff& operator=(const StWildcardOff&) = delete;

 private:
  bool fBefore;
};

bool SameLetter(UniChar a, UniChar b) {
  return a == b || DefaultConverter().CompareChars(a, b, false) == 0;
}

UniView MacCharacters(PView text) {
  return UniView(text, kMacCharSet, kUniCharSet, DefaultConverter());
}

// What "%" and the letter stand for, or nothing when the argument is of another type.
std::optional<VText> TextFor(UniChar letter, const FormatArgument& argument) {
  if (letter == 'd' && argument.Integer()) {
    VText number;
    number.AppendLong64(*argument.Integer());
    return number;
  }
  if ((letter == 's' || letter == 'S') && argument.Text()) return VText(*argument.Text());
  return std::nullopt;
}

}  // namespace

// Any value that isn't a string is first written out as text, so a number is compared by its
// characters, not by its size. The last parameter is ignored.
int32_t VString::CompareTo(const VValue& other, bool diacritical, int32_t) const {
  if (other.GetKind() == kStringValue) {
    return Compare(static_cast<const VString&>(other), diacritical);
  }
  VStr<255> text;
  other.GetString(text);
  return Compare(text, diacritical);
}

int32_t VString::Compare(const VString& other, bool diacritical) const {
  // Null sorts before everything else: null against a text gives 0 - 1 = -1, a text against null
  // gives 1 - 0 = 1, and two nulls are equal.
  if (IsNull() || other.IsNull()) return other.IsNull() - IsNull();
  return DefaultConverter().CompareUniStrings(UniView(*this), UniView(other), diacritical);
}

int32_t VString::CompareNoWildcard(const VString& other, bool diacritical) const {
  const StWildcardOff off;
  return Compare(other, diacritical);
}

int32_t VString::CompareWithPString(PView text, CharSet charSet, bool diacritical) const {
  if (IsNull()) return -1;
  // kOwnCharSet means this string's own set, but only while it isn't Unicode. Whatever then isn't
  // kAnsiCharSet is read as Mac characters.
  const CharSet set = charSet == kOwnCharSet && !IsUnicode() ? GetCharSet() : charSet;
  return DefaultConverter().CompareUniStrings(
      UniView(*this),
      UniView(text, set == kAnsiCharSet ? kAnsiCharSet : kMacCharSet, kUniCharSet, Converter()),
      diacritical);
}

int32_t VString::CompareWithCString(const char* text, CharSet charSet, bool diacritical) const {
  return CompareWithPString(PView(text), charSet, diacritical);
}

int32_t VString::CompareWithUniCString(const UniChar* text, bool diacritical) const {
  if (IsNull()) return -1;
  return DefaultConverter().CompareUniStrings(UniView(*this), text, diacritical);
}

// The sign is that of the text against this string, the reverse of Compare. Length decides first:
// "zz" against "abc" gives -1, and letters count only between equal lengths.
int32_t VString::CompareCStringByLength(const char* text) const {
  const UniView textView = MacCharacters(text), ownView(*this);
  const std::u16string_view other = textView, own = ownView;
  if (other.size() != own.size()) return other.size() < own.size() ? -1 : 1;
  for (size_t i = 0; i < own.size(); ++i) {
    if (const int32_t order = DefaultConverter().CompareChars(other[i], own[i], false))
      return order;
  }
  return 0;
}

bool VString::BeginsWith(const VString& pattern, bool diacritical) const {
  return Find(pattern, 1, diacritical) == 1;
}

bool VString::EndsWith(const VString& pattern, bool diacritical) const {
  // An empty pattern ends every string. Otherwise start is where the pattern would have to lie: 7
  // characters and a pattern of 3 give 5. A pattern longer than the string gives a start below 1,
  // and Find isn't called.
  if (pattern.IsEmpty()) return true;
  const int32_t start = GetLength() - pattern.GetLength() + 1;
  return start >= 1 && Find(pattern, start, diacritical) == start;
}

bool VString::ContainsCString(const char* text) const {
  const UniView patternView = MacCharacters(text), ownView(*this);
  const std::u16string_view pattern = patternView, own = ownView;
  // The empty pattern needs its own test: in an empty string the search would answer begin, which
  // is also end, and so look like a failure.
  return pattern.empty() || std::ranges::search(own, pattern, SameLetter).begin() != own.end();
}

int32_t VString::CountChar(char character) const {
  const UniView wantedView = MacCharacters(std::string_view(&character, 1)), ownView(*this);
  const std::u16string_view wanted = wantedView, own = ownView;
  return wanted.empty() ? 0 : static_cast<int32_t>(std::ranges::count(own, wanted[0]));
}

bool VString::RemovePrefixChar(UniChar character) {
  if (IsEmpty() || GetCharAt(1) != character) return false;
  Remove(1, 1);
  return true;
}

// Replaces from start onwards, at most maxCount times; 0 replaces nothing and a negative count
// sets no practical limit.
void VString::ReplaceAll(const VString& pattern, const VString& replacement, int32_t start,
                         int32_t maxCount) {
  if (pattern.IsEmpty()) return;
  const VText wanted(pattern), inserted(replacement);  // either may be this string
  while (start <= GetLength() && maxCount-- != 0) {
    const int32_t found = Find(wanted, start);
    if (found == 0) return;
    Remove(found, wanted.GetLength());
    Insert(inserted, found);
    // Goes on behind the inserted text, so replacing "a" by "aa" ends instead of finding its own
    // result again.
    start = found + inserted.GetLength();
  }
}

int32_t VString::SubstituteArgs(std::initializer_list<FormatArgument> arguments) {
  const FormatArgument* argument = arguments.begin();
  int32_t from = 1;
  while (from < GetLength()) {
    const int32_t found = FindUniChar('%', from);
    if (found == 0 || found == GetLength()) break;
    // By default the search goes on behind both characters, so "%%" stays as it stands and uses up
    // no argument.
    from = found + 2;
    const UniChar letter = GetCharAt(found + 1);
    if (letter == '%') continue;
    if (argument == arguments.end()) break;
    // The argument is used up even when its type doesn't suit the letter; the placeholder then
    // stays in the text.
    const std::optional<VText> text = TextFor(letter, *argument++);
    // Inserted text isn't searched for placeholders: "125" put in at position 3 moves from to 6.
    if (text && Replace(*text, found, 2)) from = found + text->GetLength();
  }
  return GetLength();
}

void VString::ToUpper() {
  std::u16string text(std::u16string_view(UniView(*this)));
  DefaultConverter().ToUpperChars(text);
  if (!IsEmpty()) SetUniChars(text);
}

void VString::ToLower() {
  std::u16string text(std::u16string_view(UniView(*this)));
  DefaultConverter().ToLowerChars(text);
  if (!IsEmpty()) SetUniChars(text);
}

}  // namespace zv
