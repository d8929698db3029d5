// Stored forms, by the id of their resource.
#pragma once

#include <cstdint>
#include <memory>

#include "forms/model/records/form_record.h"
#include "platform/base/memory.h"

namespace zv {

enum class FormSource : bool { kStructure, kProgram };  // of the database, or the program's dialogs

struct LoadedForm {
  std::unique_ptr<FormPageTable> form;  // null: there is none, or it can't be read
  OSErr error = 0;
};
// With the objects of the form that it inherits from.
LoadedForm LoadFormDefinition(int16_t id, FormSource source);

// Makes a form of what is stored; null: it is damaged. The room that knows the stored objects fills
// this in; until then no form can be read.
using FormReaderHook = std::unique_ptr<FormPageTable> (*)(Handle data, bool isProgramForm);
inline constinit FormReaderHook gFormReader = [](Handle, bool) -> std::unique_ptr<FormPageTable> {
  return nullptr;
};

}  // namespace zv
