// Computes a form from a recipe, a table and fields. Nothing is stored, and no request is sent, so
// dialogs build at each click:
//
//   const BuiltForm built = BuildForm(sample, table, groups);
//   OwnedHandle picture = DrawFormPreview(built.form, {.table = table});
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "design/wizard/form_sample.h"
#include "forms/model/layout/form_layout.h"
#include "net/protocol/structure_records.h"

namespace zv {

// What a button wants from the database. It is stored together with the form, by name, so a second
// form adds nothing.
struct ButtonNeed {
  ObjectKey object = 0;
  std::string method;  // lines of code; empty: none
  PStr<15> tipName;    // empty: none
  std::string tip;
  PStr<31> pictureName;   // in the library; empty: none
  int16_t picture = 0;    // of the program
  int8_t formatPart = 0;  // of a button that shows it: where its format names the picture
};

struct BuiltForm {
  FormLayout form;
  FormRecord entry{};                // all but name, id, owner and method
  std::vector<ChosenField> missing;  // that fit nowhere
  int16_t missingButtons = 0;
  std::vector<ButtonNeed> needs;
};
BuiltForm BuildForm(const AFormSample& sample, TableDefinition table,
                    std::span<const AFieldGroup> groups);

// --- Making it a form of the table ---

struct NewForm {
  PStr<31> name;
  bool isForUse = false;  // it becomes the table's input or output form; else only if there is none
};
// The form with all that it needs, as one step of undo. 0: it couldn't be stored, which the user
// knows; nothing has changed then. Else the id of the form.
int16_t MakeFormFromSample(const AFormSample& sample, TableDefinition table,
                           std::span<const AFieldGroup> groups, const NewForm& form);

}  // namespace zv
