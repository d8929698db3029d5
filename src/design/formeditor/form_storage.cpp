#include "design/formeditor/form_storage.h"

#include <string>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_change.h"
#include "design/common/stored_forms.h"
#include "forms/model/layout/entry_order.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr ResType kFormType = "FOZv"_4;

}  // namespace

ReadForm ReadDesignedForm(TableDefinition table, int16_t id) {
  ReadForm read;
  const auto entry = FindFormRecord(table, id);
  const Handle stored = GetPseudoResource(kFormType, id);
  read.isMissing = !entry || !stored;
  if (entry) read.form.entry = *entry;
  if (stored) read.error = FormLayout::Read(stored, read.form.layout);
  return read;
}

bool StoreDesignedForm(LayoutEditor& editor) {
  constexpr OSErr kNotWritten = -36;
  FormLayout form = editor.GetForm();
  SortEntryOrder(form);
  const OwnedHandle stored = form.Write();
  DesignChange change({}, nullptr);
  OSErr error = stored ? OSErr{0} : kNotWritten;
  const int16_t id = editor.GetId();
  if (error == 0) {
    const std::string_view bytes(*stored, static_cast<size_t>(GetHandleSize(stored.get())));
    error = change.Write(kFormType, id, bytes);
  }
  if (error == 0) {
    error = ChangeFormRecord(change, editor.GetTable(), id,
                             [&](FormRecord& entry) { entry = editor.GetEntry(); });
  }
  // What was made of the form before.
  for (const ResType type : {"LAYc"_4, "POSW"_4})
    if (error == 0) error = change.Remove(type, id);
  if (!change.Finish(error)) return false;
  editor.MarkSaved();
  return true;
}

}  // namespace zv
