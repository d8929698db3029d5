// Where designed forms are stored: their objects in a 'FOZv', the rest in the list of their table.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

struct ReadForm {
  DesignedForm form;
  FormError error = FormError::kNone;
  bool isMissing = false;  // there is no such form, or the server doesn't give it
};
ReadForm ReadDesignedForm(TableDefinition table, int16_t id);

// The entry of a new form, for one record; with the settings of printing and of other editors that
// each form has.
FormRecord UsualFormEntry();
PStr<31> FreeFormName(TableDefinition table);  // "Form 1", or the next one that no form has
// An empty one; without a name it gets a free one. 0: it couldn't be stored, which the user knows.
int16_t CreateEmptyForm(TableDefinition table, PView name = {}, int16_t usage = 1);

// By which users' copies know the version that they were made of. Above 0.
int32_t NewUserStamp();

// As one change that others hear of. One that has been deleted is there again. False: the form is
// as it was stored before, and the user knows why.
[[nodiscard]] bool StoreDesignedForm(LayoutEditor& editor);

}  // namespace zv
