// Texts of methods whose windows had to go before they could be stored, as when the server was
// lost. They are there again as soon as somebody designs.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "toolbox/core/pstring.h"

namespace zv {

struct UnsavedMethod {
  int16_t code = 0;
  PStr<255> name;      // with that of its table and form: another database has other methods
  std::string stored;  // what the text belongs to
  std::string text;
};
inline std::vector<UnsavedMethod> gUnsavedMethods;

}  // namespace zv
