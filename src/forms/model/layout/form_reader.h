// Running forms, from those that are designed and stored.
#pragma once

#include <memory>

#include "forms/model/layout/form_layout.h"
#include "forms/model/records/form_record.h"
#include "platform/base/memory.h"

namespace zv {

std::unique_ptr<FormPageTable> MakeRunningForm(const FormLayout& layout);

// Of a whole stored document. Null: it is damaged. `isProgramForm`: one of the program's own
// dialogs.
std::unique_ptr<FormPageTable> ReadFormFromIFF(Handle data, bool isProgramForm);

// Rooms below load forms through this one.
void InstallFormReader();

}  // namespace zv
