// How often methods, menus and users name an object, for the questions before it gets another name
// or goes.
#pragma once

#include <cstdint>
#include <span>

#include "data/structure/table_definition.h"
#include "lang/tokens/token_stream.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Whether a token of the line stands for the method: a call, or its name as a text for a command
// that will run it, such as "New process".
bool NamesMethod(std::span<const TokenRecord> line, size_t token, PView method);
int32_t CountCalls(PView method);  // lines with such a token
int32_t CountMenuItemsOf(PView method);
int32_t CountUsersStartingWith(PView method);
// Lines that call it, or have its name as any text.
int32_t CountUsesOfMethod(PView method);
int32_t CountFormsWithMenuBar(int16_t bar);
int32_t CountUsesOfForm(TableDefinition table, PView form);

}  // namespace zv
