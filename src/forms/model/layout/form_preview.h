// Pictures of forms, wherever one is shown without being run: in dialogs that choose one, in the
// explorer, and in subforms of the form editor.
#pragma once

#include <cstdint>

#include "data/structure/table_definition.h"
#include "forms/model/layout/form_layout.h"
#include "forms/model/layout/layout_drawing.h"
#include "platform/base/memory.h"

namespace zv {

// Pictures are 'PICT' data. Null: the form has no such page, can't be read, or is just being drawn:
// forms may show and inherit each other.

// One of a table's forms, by its position in the table's list.
OwnedHandle DrawFormPreview(TableDefinition table, int16_t position);
// The same for places that may be too small for it: its thin lines grow pale there, but stay.
OwnedHandle DrawSmallForm(TableDefinition table, int16_t position);
// `page` shows with page 0 and the inherited form behind it.
OwnedHandle DrawFormPreview(const FormLayout& form, const LayoutView& view, int32_t page = 1);
// The form that a subform repeats for its rows.
OwnedHandle DrawSubformPreview(const SubformSettings& subform, TableDefinition table);

// In the current port: what the page shows, from the back to the front, without its background.
void DrawFormPage(const FormLayout& form, const LayoutView& view, int32_t page);

// The form that another one inherits: what it has on every page and on its first one.
void DrawInheritedForm(const FormPropertiesBlock& heir, LayoutView view);

struct FormExtent {
  int32_t width = 0, height = 0;
};
// As the form's settings have it, over all of its pages.
FormExtent ComputeFormSize(const FormLayout& form);

}  // namespace zv
