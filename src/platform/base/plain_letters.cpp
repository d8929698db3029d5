/*
 * Replaces a character by plainer ones, using the table kAlike and Unicode's compatibility
 * decomposition. PlainTextAt tries the cases in order: marks vanish, digits of any script become
 * ASCII, the table comes next and the decomposition last. Only number signs and raised or lowered
 * characters then look at their neighbours for a separator. PlainLetterOf asks the same for a
 * character standing alone.
 */
#include "platform/base/plain_letters.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>

namespace zv {
namespace {

// What Unicode doesn't take apart, each before its plain one: letters, then signs.
constexpr std::u16string_view kAlike =
    u"ŁLłlĐDđdĦHħhŦTŧtØOøoÐDðdÞTþtŊNŋnıiƏEəeƗIɨiẞßμµΔ∆"
    u"−-‐-‑-‒-―-×x′'ʼ'″\"⁄/∕/\u2028\r\u2029\r";

// The second half of a surrogate pair counts as well, so PlainTextAt gives nothing for it.
bool OnlyChangesOthers(char16_t character) {
  const auto category = u_charType(character);
  return category == U_NON_SPACING_MARK || category == U_ENCLOSING_MARK ||
         category == U_FORMAT_CHAR || U16_IS_TRAIL(character);
}

char16_t AlikeOf(char16_t character) {
  for (size_t i = 0; i < kAlike.size(); i += 2)
    if (kAlike[i] == character) return kAlike[i + 1];
  return character;
}

bool IsDigit(char16_t character) { return u_charType(character) == U_DECIMAL_DIGIT_NUMBER; }

// "½", "²", "⑫"
bool IsNumberSign(char16_t character) { return u_charType(character) == U_OTHER_NUMBER; }

// Raised or lowered.
bool IsShifted(char16_t character) {
  const int32_t kind = u_getIntPropertyValue(character, UCHAR_DECOMPOSITION_TYPE);
  return kind == U_DT_SUPER || kind == U_DT_SUB;
}

// Keeps the digits of a number apart from those that aren't its own.
std::u16string_view Between(char16_t before, char16_t sign) {
  // "7½" gets a space, "10⁶" a "^"; in "10²³" the 3 gets nothing, because the 2 before it is
  // raised too.
  if (!IsDigit(before) && !IsNumberSign(before)) return {};
  if (!IsShifted(sign)) return u" ";
  if (IsShifted(before)) return {};
  return u_getIntPropertyValue(sign, UCHAR_DECOMPOSITION_TYPE) == U_DT_SUPER ? u"^" : u" ";
}

}  // namespace

std::u16string PlainTextAt(std::u16string_view whole, size_t place) {
  const char16_t character = whole[place];
  if (OnlyChangesOthers(character)) return {};
  if (IsDigit(character)) return {static_cast<char16_t>(u'0' + u_charDigitValue(character))};
  if (const char16_t alike = AlikeOf(character); alike != character) return {alike};

  constexpr int32_t kLongest = 32;
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* parts = unorm2_getNFKDInstance(&error);
  char16_t buffer[kLongest];
  const int32_t length = unorm2_getDecomposition(parts, character, buffer, kLongest, &error);
  if (U_FAILURE(error) || length <= 0) return {character};
  std::u16string text;
  // The parts go through the table as well: "½" comes apart with a fraction slash, which only
  // AlikeOf turns into "/".
  for (const char16_t part : std::u16string_view(buffer, static_cast<size_t>(length)))
    if (!OnlyChangesOthers(part)) text += AlikeOf(part);
  if (text.empty() || !(IsNumberSign(character) || IsShifted(character))) return text;
  if (place > 0) text.insert(0, Between(whole[place - 1], character));
  // Without the space "½3" would read "1/23".
  if (place + 1 < whole.size() && IsDigit(text.back()) && IsDigit(whole[place + 1])) text += u' ';
  return text;
}

char16_t PlainLetterOf(char16_t character) {
  const std::u16string text = PlainTextAt({&character, 1}, 0);
  // A longer replacement doesn't fit into one place, so "½" stays itself.
  return text.empty() ? char16_t{0} : text.size() == 1 ? text[0] : character;
}

}  // namespace zv
