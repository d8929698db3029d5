// Pictures of records, which pages show under addresses of their own.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "zvvalue.h"

namespace zv {

// The tag that shows the field of the table's current record; empty: there is none.
std::string WebImageTagForFieldPlain(const ZvFieldReference& field);

// "/ZvImgField/table.field.record-number", for who may read the table. 0, or kErrNotFound when
// there is no such picture.
int32_t WebSendPictureField(std::string_view path);

}  // namespace zv
