// The locales that the user has set in the environment. SystemLocale, of text_encodings.h, is that
// of his language.
#pragma once

#include <string>

namespace zv {

// "LC_TIME" for dates, "LC_NUMERIC" for numbers and money. Such as "de_CH"; "en_US" when none is
// set.
std::string LocaleOf(const char* category);

}  // namespace zv
