// Forms that show one record, on the screen or on paper.
#pragma once

#include <span>

#include "design/wizard/build_form.h"
#include "design/wizard/object_makers.h"

namespace zv {

// Fills the pages, the size and the lines of the form.
void BuildPageForm(FormMaker& maker, std::span<const AFieldGroup> groups, BuiltForm& built);

// In pixels, and in points on paper.
struct PageArea {
  int32_t width = 0, height = 0;
};
PageArea GetPageArea(const AFormSample& sample);
// The user's main window, which entry forms and lists of the usual size fill.
PageArea GetUsualWindow();
// The paper of the recipe, or what the printer proposes.
OwnedHandle PaperOfSample(const AFormSample& sample, bool isLandscape);

}  // namespace zv
