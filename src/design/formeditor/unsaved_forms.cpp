#include "design/formeditor/unsaved_forms.h"

#include <algorithm>
#include <string>
#include <utility>

namespace zv {
namespace {

struct UnsavedForm {
  int16_t id;
  std::string stored;  // what the changes belong to
  DesignedForm form;
};
std::vector<UnsavedForm> gUnsaved;

std::string BytesOf(const DesignedForm& form) {
  const OwnedHandle bytes = form.layout.Write();
  if (!bytes) return {};
  return std::string(form.entry.name.View()) +
         std::string(*bytes, static_cast<size_t>(GetHandleSize(bytes.get())));
}

}  // namespace

void KeepUnsavedForm(const LayoutEditor& editor) {
  std::erase_if(gUnsaved, [&](const UnsavedForm& known) { return known.id == editor.GetId(); });
  gUnsaved.push_back({editor.GetId(),
                      BytesOf(editor.GetStored()),
                      {.layout = editor.GetForm(), .entry = editor.GetEntry()}});
}

void ShowUnsavedForm(LayoutEditor& editor) {
  const auto found = std::ranges::find(gUnsaved, editor.GetId(), &UnsavedForm::id);
  if (found == gUnsaved.end() || !editor.IsEditable()) return;
  const UnsavedForm unsaved = std::move(*found);
  gUnsaved.erase(found);
  if (unsaved.stored == BytesOf(editor.GetStored())) editor.ReplaceForm(unsaved.form);
}

}  // namespace zv
