// Pictures of records, which pages show under addresses of their own.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "lang/interp/process/variable_ref.h"
#include "zvvalue.h"

namespace zv {

class VFormContext;

// The tag that shows the field of the table's current record; empty: there is none.
std::string WebImageTagForFieldPlain(const ZvFieldReference& field);
// The same of a variable, which only a session keeps until the browser asks for it.
std::string WebImageTagForVariable(const VariableRef& variable);

// "/Zvimg/kind/number": pictures of the program, of the database's structure and its library; of a
// session also those that its form shows, its variables and its records. Without a picture the
// reply is empty.
// "/ZvImgField/table.field.record-number": for who may read the table. Without a picture this
// answers kErrNotFound.
// 0 or an error of the network.
int32_t WebSendPictureByURL(std::string_view path, const VFormContext* form = nullptr);

}  // namespace zv
