// Reading stored forms for running.
#pragma once

#include <cstdint>
#include <memory>

#include "forms/model/records/form_record.h"
#include "platform/base/memory.h"

namespace zv {

// Of the whole document. Null: it is damaged. `isProgramForm`: one of the program's own dialogs.
std::unique_ptr<FormPageTable> ReadFormFromIFF(Handle data, bool isProgramForm);

// Rooms below load forms through this one.
void InstallFormReader();

}  // namespace zv
