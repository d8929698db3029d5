#include "design/formeditor/unsaved_forms.h"

#include <string>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "design/common/design_document.h"
#include "design/common/design_process.h"
#include "design/common/stored_forms.h"
#include "design/formeditor/editor_windows.h"
#include "design/formeditor/form_storage.h"
#include "lang/interp/run/method_bytes.h"
#include "net/link/kept_work.h"
#include "net/link/unsaved_work.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

struct UnsavedForm {
  int16_t table, id;
  std::string stored;  // what the changes belong to
  DesignedForm form;
};
KeptWork<UnsavedForm> gKept;

std::string BytesOf(const DesignedForm& form) {
  const OwnedHandle bytes = form.layout.Write();
  if (!bytes) return {};
  return std::string(form.entry.name.View()) + std::string(BytesOfHandle(bytes.get()));
}

bool IsAsItWas(const UnsavedForm& unsaved, TableDefinition table) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const ReadForm read = ReadDesignedForm(table, unsaved.id);
  return !read.isMissing && BytesOf(read.form) == unsaved.stored;
}

void ShowWhyItIsHere(int16_t form, TextId text) {
  if (DesignDocument* document = FindDocument(kFormType, form))
    document->Reveal({.error = GetIndexedString(text)});
}

// As a step. False: others have changed the form, or edit it.
bool ShowInItsForm(const UnsavedForm& unsaved) {
  const TableDefinition table = FindTableOfForm(unsaved.id);
  if (!table || !IsAsItWas(unsaved, table)) return false;
  if (!GetNameOfEditor(kFormType, unsaved.id).IsEmpty() && !FindFormEditor(unsaved.id))
    return false;
  OpenDocument(kFormType, unsaved.id, {.table = table});
  LayoutEditor* editor = FindFormEditor(unsaved.id);
  if (!editor || !editor->IsEditable()) return false;
  editor->ReplaceForm(unsaved.form);
  ShowWhyItIsHere(unsaved.id, kFormChangesKeptText);
  return true;
}

PStr<31> FindFreeName(TableDefinition table, PView name) {
  constexpr size_t kLongest = 31;
  for (int number = 1;; ++number) {
    const std::string suffix = number == 1 ? std::string() : " " + std::to_string(number);
    const PStr<31> free(std::string(name.substr(0, kLongest - suffix.size())) + suffix);
    if (FaultOfFormName(table, free).IsEmpty()) return free;
  }
}

// 0: it is gone.
int16_t CopyMethod(int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = id == 0 ? nullptr : GetPseudoResource(kCodeType, id);
  const LoadedMethod read = stored ? ReadMethodCode(BytesOfHandle(stored)) : LoadedMethod();
  return read.code && SaveMethodCode(*read.code) == 0 ? read.code->id : int16_t{0};
}

// With methods of its own. False: the user knows why not, or its table is gone.
bool StoreAnew(const UnsavedForm& unsaved) {
  const TableDefinition table = GetTable(unsaved.table);
  if (!table) return false;
  const int16_t id = CreateEmptyForm(table, FindFreeName(table, unsaved.form.entry.name));
  if (id == 0) return false;
  OpenDocument(kFormType, id, {.table = table});
  LayoutEditor* editor = FindFormEditor(id);
  if (!editor || !editor->IsEditable()) return false;
  DesignedForm form = unsaved.form;
  form.entry.id = id;
  form.entry.name = editor->GetEntry().name;
  form.entry.methodId = CopyMethod(form.entry.methodId);
  {
    FormEdit edit(*editor, UndoKind::kRevert);
    editor->ReplaceForm(form);
    ForEachObject(unsaved.form.layout.pages, [&](const ObjectRef& object) {
      std::vector<int16_t> methods = object->GetMethods();
      for (int16_t& method : methods) method = CopyMethod(method);
      if (!methods.empty())
        edit.Change(object->key, [&](LayoutObject& changed) { changed.SetMethods(methods); });
      return false;
    });
  }
  ShowWhyItIsHere(id, kFormKeptAsNewText);
  return true;
}

bool MayLoseUnsavedForms() {
  const auto nameOf = [](const UnsavedForm& unsaved) {
    return PStr<31>(unsaved.form.entry.name.View());
  };
  return gKept.MayBeLost(kAskQuitUnsavedFormsText, nameOf, OpenDesign);
}

}  // namespace

void KeepUnsavedForm(const LayoutEditor& editor) {
  const TableDefinition table = editor.GetTable();
  gKept.Keep({.table = table ? int16_t{table->number} : int16_t{0},
              .id = editor.GetId(),
              .stored = BytesOf(editor.GetStored()),
              .form = {editor.GetForm(), editor.GetEntry(), editor.GetPageSetup()}},
             false);
}

void ShowUnsavedForms() {
  for (UnsavedForm& unsaved : gKept.TakeThoseOfOpenDatabase())
    if (!ShowInItsForm(unsaved) && !StoreAnew(unsaved)) gKept.Keep(std::move(unsaved), true);
}

void InstallUnsavedForms() {
  RegisterUnsavedWork({.whose = WorkOf::kDesigner,
                       .isThere = [] { return !gKept.IsEmpty(); },
                       .mayLeave = MayLoseUnsavedForms,
                       .keep = [](ProcessNumber) { gKept.OfferAgain(); },
                       .showAgain = ShowUnsavedForms});
}

}  // namespace zv
