// What users keep in documents of the program's own: formulas, queries and tables of characters.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct UserDocument {
  OSType type = 0;
  int16_t readError = 0, writeError = 0;  // messages for a document that can't be read or written
};

// The user chooses it. Nothing: he cancelled, or was told what is wrong.
std::optional<std::string> ReadUserDocument(const UserDocument& kind);
// `name` is offered, and becomes that of the document. One that is there stays as it is until the
// new one is complete.
bool WriteUserDocument(const UserDocument& kind, PStr<63>& name, std::string_view bytes);

}  // namespace zv
