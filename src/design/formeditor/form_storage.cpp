/*
 * Reads designed forms, makes empty ones and stores edited ones. A form is spread over a layout
 * resource, an optional page setup resource and a record in the list of its table, found by the
 * same id. Storing works on a copy of the layout and runs its writes through one DesignChange:
 * each step needs the error to be still 0, and Finish gets the outcome. The editor counts as saved
 * once Finish has succeeded, not earlier.
 */
#include "design/formeditor/form_storage.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_change.h"
#include "design/common/stored_forms.h"
#include "design/common/stored_methods.h"
#include "design/formeditor/edit/marker_lines.h"
#include "forms/model/layout/entry_order.h"
#include "net/protocol/resource_types.h"
#include "platform/base/numbers.h"
#include "resources/design/form_editor.h"
#include "resources/design/texts.h"
#include "toolbox/core/indexed_strings.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr ResType kPageSetupType = "PSZv"_4;

// After a deletion the editor's stored copy says nothing about what is there, so `wasGone`
// overrides the comparison. An empty setup is kept as no resource at all.
OSErr WritePageSetup(DesignChange& change, const LayoutEditor& editor, bool wasGone) {
  const std::string& setup = editor.GetPageSetup();
  if (setup == editor.GetStored().pageSetup && !wasGone) return 0;
  return setup.empty() ? change.Remove(kPageSetupType, editor.GetId())
                       : change.Write(kPageSetupType, editor.GetId(), setup);
}

// They went with the form when it was deleted. Their ids will be those of other methods.
void ForgetLostMethods(LayoutEditor& editor) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const auto isLost = [](int16_t id) {
    return id != 0 && FindPseudoResFileOfResource(kCodeType, id) == 0;
  };
  FormEdit edit(editor, UndoKind::kMethod);
  if (isLost(editor.GetEntry().methodId)) edit.Entry().methodId = int16_t{0};
  // A copy, because each Change below replaces objects in the form's own lists during the walk.
  const PageTable pages = editor.GetForm().pages;
  ForEachObject(pages, [&](const ObjectRef& object) {
    std::vector<int16_t> methods = object->GetMethods();
    if (std::ranges::none_of(methods, isLost)) return false;
    // Set to 0 rather than taken out, so that the other ids keep their places in the list.
    std::ranges::replace_if(methods, isLost, int16_t{0});
    edit.Change(object->key, [&](LayoutObject& changed) { changed.SetMethods(methods); });
    return false;
  });
}

}  // namespace

// Whatever is found is filled in, even if the form counts as missing: with a record but no layout,
// `entry` is set, `isMissing` is true and `error` stays kNone.
ReadForm ReadDesignedForm(TableDefinition table, int16_t id) {
  ReadForm read;
  const auto entry = FindFormRecord(table, id);
  const Handle stored = GetPseudoResource(kFormType, id);
  read.isMissing = !entry || !stored;
  if (entry) read.form.entry = *entry;
  if (stored) read.error = FormLayout::Read(stored, read.form.layout);
  if (const Handle setup = GetPseudoResource(kPageSetupType, id))
    read.form.pageSetup.assign(*setup, static_cast<size_t>(GetHandleSize(setup)));
  return read;
}

FormRecord UsualFormEntry() {
  constexpr std::pair<size_t, int16_t> kUsual[] = {
      {48, 100}, {172, 10}, {174, 10}, {176, 1}, {178, 12}, {182, 1}, {184, 1}, {188, 1}, {190, 1}};
  FormRecord entry{};
  char* const bytes = reinterpret_cast<char*>(&entry);
  for (const auto& [place, value] : kUsual) {
    be16 stored;
    stored = value;
    // Copied as a big-endian number: {48, 100} makes byte 48 a 0 and byte 49 a 100. The places are
    // offsets into FormRecord, so they hold only as long as its fields stay where they are.
    std::memcpy(bytes + place, &stored, sizeof stored);
  }
  constexpr int16_t kSettingsVersion = 2004;
  entry.version = kSettingsVersion;
  entry.usage = entry.breakCount = int16_t{1};
  entry.redrawsHighlight = 1;
  return entry;
}

// Counts up until a name has no fault: if 1 and 2 are refused, the result ends in 3.
PStr<31> FreeFormName(TableDefinition table) {
  for (int number = 1;; ++number) {
    const std::string name = TextOf(kNewFormNameText) + " " + std::to_string(number);
    if (FaultOfFormName(table, name).IsEmpty()) return name;
  }
}

int16_t CreateEmptyForm(TableDefinition table, PView name, int16_t usage) {
  FormRecord entry = UsualFormEntry();
  SetUsage(entry, usage);
  entry.name = name.empty() ? FreeFormName(table) : PStr<31>(name);
  entry.owner = GetCurrentUserDefaultOwner();
  constexpr int16_t kMargin = -20;  // around the objects
  FormLayout layout;
  layout.properties.width = layout.properties.height = kMargin;
  const OwnedHandle stored = layout.Write();
  if (!stored) return 0;
  const std::string_view bytes(*stored, static_cast<size_t>(GetHandleSize(stored.get())));
  int16_t form = 0;
  DesignChange change(kNewFormStepText);
  // AddForm fills in `form` before Finish runs, and the id is read after both.
  return change.Finish(AddForm(change, table, entry, bytes, form)) ? form : int16_t{0};
}

int32_t NewUserStamp() {
  constexpr uint32_t kBits = 0x3FFFFFFF;
  uint32_t stamp = 0;
  while (stamp == 0) {
    SecureRandom(&stamp, sizeof stamp);
    // Leaves 30 bits, so the stamp is between 1 and 1073741823 and stays positive as an int32_t. A
    // 0 is drawn again.
    stamp &= kBits;
  }
  return static_cast<int32_t>(stamp);
}

bool StoreDesignedForm(LayoutEditor& editor) {
  constexpr OSErr kNotWritten = -36;
  int16_t id = editor.GetId();
  const bool isGone = !FindFormRecord(editor.GetTable(), id);
  // Has to come before the layout and the entry are taken from the editor, or the lost ids would
  // be stored.
  if (isGone) ForgetLostMethods(editor);
  FormLayout form = editor.GetForm();
  SortEntryOrder(form);
  // Zero stays zero; any other stamp is replaced at each storing.
  if (form.properties.userStamp != 0) form.properties.userStamp = NewUserStamp();
  const OwnedHandle stored = form.Write();
  DesignChange change({}, nullptr);
  OSErr error = stored ? OSErr{0} : kNotWritten;
  if (error == 0) {
    const std::string_view bytes(*stored, static_cast<size_t>(GetHandleSize(stored.get())));
    error = isGone ? AddForm(change, editor.GetTable(), editor.GetEntry(), bytes, id)
                   : change.Write(kFormType, id, bytes);
  }
  if (error == 0) error = WritePageSetup(change, editor, isGone);
  const PStr<31> name = editor.GetEntry().name;
  // Starts as the new name, so that nothing is renamed unless the record turns out to have another
  // one.
  PStr<31> before = name;
  if (error == 0) {
    error = ChangeFormRecord(change, editor.GetTable(), id, [&](FormRecord& entry) {
      before = entry.name;
      entry = editor.GetEntry();
    });
  }
  std::string stayed;
  if (error == 0 && !(before == name))
    error = RenameInForms(change, editor.GetTable(), before, name, stayed);
  // What was made of the form before.
  for (const ResType type : {"LAYc"_4, "POSW"_4})
    if (error == 0) error = change.Remove(type, id);
  if (!change.Finish(error)) return false;
  editor.MarkSaved();
  TellWhatKeepsOldName(stayed);
  return true;
}

}  // namespace zv
