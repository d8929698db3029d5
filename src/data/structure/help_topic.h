// The place in the database's help page that F1 opens in a form: its number is that of an anchor
// there. It lies in the form's entry in its table's list.
#pragma once

#include <cstdint>

#include "net/protocol/structure_records.h"

namespace zv {

int32_t GetHelpTopic(const FormRecord& entry);  // 0: the page from its beginning
void SetHelpTopic(FormRecord& entry, int32_t topic);

}  // namespace zv
