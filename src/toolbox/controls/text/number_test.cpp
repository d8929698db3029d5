/*
 * Scans a text once from the left and refuses it at the first character that no number could have
 * there, with separators taken from the settings.
 */
#include "toolbox/controls/text/number_test.h"

#include "toolbox/core/settings.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

char16_t FromMac(char character) {
  VStr<1> text;
  text.FromChar(character);
  return text.GetCharAt(1);
}

}  // namespace

NumberSeparators GetNumberSeparators() {
  return {FromMac(gSettings.decimalSeparator), FromMac(gSettings.thousandsSeparator)};
}

bool MayBecomeNumber(std::u16string_view text, NumberKind kind, NumberSeparators separators) {
  if (kind == NumberKind::kNone) return true;
  const bool isSigned = kind == NumberKind::kInteger || kind == NumberKind::kReal;
  const bool isReal = kind == NumberKind::kReal || kind == NumberKind::kPositiveReal;
  // A lone "-" leaves an empty text, which passes, as the digits may still come.
  if (isSigned && text.starts_with(u'-')) text.remove_prefix(1);
  bool hasDigits = false, hasDecimals = false;
  for (const char16_t character : text) {
    if (character >= u'0' && character <= u'9') {
      hasDigits = true;
    } else if (!hasDigits || hasDecimals) {
      return false;  // separators stand behind digits
    } else if (character == separators.decimal && isReal) {
      // With "." and "," as separators, "1.5" passes from here on only with more digits; "1.5,"
      // fails above.
      hasDecimals = true;
    } else if (character != separators.thousands) {
      return false;
    }
  }
  return true;
}

}  // namespace zv
