#include "platform/base/plain_letters.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <string_view>

namespace zv {
namespace {

// Letters that Unicode doesn't take apart, each before its plain one.
constexpr std::u16string_view kStruck = u"ŁLłlĐDđdĦHħhŦTŧtØOøoÐDðdÞTþtŊNŋnıiƏEəeƗIɨi";

}  // namespace

char16_t PlainLetterOf(char16_t character) {
  const auto category = u_charType(character);
  if (category == U_NON_SPACING_MARK || category == U_ENCLOSING_MARK || category == U_FORMAT_CHAR ||
      U16_IS_TRAIL(character))
    return 0;
  for (size_t i = 0; i < kStruck.size(); i += 2)
    if (kStruck[i] == character) return kStruck[i + 1];
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* parts = unorm2_getNFKDInstance(&error);
  char16_t buffer[32];
  const int32_t length = unorm2_getDecomposition(parts, character, buffer, 32, &error);
  return U_SUCCESS(error) && length > 0 ? buffer[0] : character;
}

}  // namespace zv
