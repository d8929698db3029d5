// Texts of methods whose windows had to go before they could be stored, as when the server was
// lost. They are there again as soon as somebody designs the same database; until then quitting
// asks about them. One whose method is gone becomes a new method.
#pragma once

#include <cstdint>
#include <string>

#include "toolbox/core/pstring.h"
#include "zvvalue.h"

namespace zv {

struct UnsavedMethod {
  int16_t code = 0;
  PStr<255> name;      // with that of its table and form
  std::string stored;  // what the text belongs to
  std::string text;
  ZvFieldReference home{};  // whose fields stand there without their table
};

void KeepUnsavedMethod(UnsavedMethod unsaved);
void InstallUnsavedMethods();

}  // namespace zv
