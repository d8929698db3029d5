// What users search for, as they write it.
#pragma once

#include <cstdint>

#include "forms/model/runtime/entry_text.h"
#include "net/protocol/query_records.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Into the criterion. False: the text is no value of such a field, and it keeps the one it has.
bool ReadSearchedValue(PView text, uint8_t fieldType, EntryMessages messages,
                       QueryCriterion& criterion);

}  // namespace zv
