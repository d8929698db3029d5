// Print records as they are stored with forms: the pseudo-resources 'PSZv'.
#pragma once

#include <string_view>

#include "toolbox/graphics/printing/print_record.h"

namespace zv {

OwnedHandle PrintRecordBuildStored(const PrintRecord& record);  // null: memory is short
// False: these are no settings, and the record stays as it is.
bool PrintRecordApplyStored(PrintRecord& record, std::string_view stored);

// Turns a stored record of the other byte order.
void SwapPrintRecordBytes(Handle stored);

}  // namespace zv
