/*
 * Carries unstored changes of forms from an editor that has to close to a later one.
 * KeepUnsavedForm puts the form, the bytes of its stored state and the code of its new methods
 * into gKept. ShowUnsavedForms takes them out again and tries ShowInItsForm first, which needs the
 * stored form to be as it was, then StoreAnew, which makes another form. What fails in both goes
 * back into gKept. Methods are stored before the form is shown, as the form has to name them by
 * the numbers they get.
 */
#include "design/formeditor/unsaved_forms.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "design/common/design_change.h"
#include "design/common/design_document.h"
#include "design/common/design_process.h"
#include "design/common/stored_forms.h"
#include "design/formeditor/editor_windows.h"
#include "design/formeditor/form_storage.h"
#include "net/link/kept_work.h"
#include "net/link/request_link.h"
#include "net/link/unsaved_work.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

struct UnsavedForm {
  int16_t table, id;
  // Made by BytesOf when the form was kept; IsAsItWas compares it with what the database has now.
  std::string stored;  // what the changes belong to
  DesignedForm form;
  // Code of those that the stored form doesn't name, by their numbers. In an older copy of the
  // database these are free, or belong to others.
  std::map<int16_t, std::string> newMethods;
};
KeptWork<UnsavedForm> gKept;

// Entry, page setup and layout in a row, only to be compared with each other. Empty if the layout
// can't be written.
std::string BytesOf(const DesignedForm& form) {
  const OwnedHandle bytes = form.layout.Write();
  if (!bytes) return {};
  return std::string(BytesOf(form.entry)) + form.pageSetup +
         std::string(BytesOfHandle(bytes.get()));
}

// Also when the server has stored the changes, and was lost before it could say so.
bool IsAsItWas(const UnsavedForm& unsaved, TableDefinition table) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const ReadForm read = ReadDesignedForm(table, unsaved.id);
  // A deleted form counts as changed, so the caller goes on to StoreAnew.
  if (read.isMissing) return false;
  const std::string now = BytesOf(read.form);
  return now == unsaved.stored || now == BytesOf(unsaved.form);
}

void ShowWhyItIsHere(int16_t form, TextId text) {
  // Only an open document is found, so callers open the form first.
  if (DesignDocument* document = FindDocument(kFormType, form))
    document->Reveal({.error = GetIndexedString(text)});
}

// By those that the unsaved form names.
using MethodNumbers = std::map<int16_t, int16_t>;

// `mayKeep`: only what isn't there any more gets a new one. Nothing: it can't be stored, which the
// user knows.
std::optional<MethodNumbers> StoreMethods(const UnsavedForm& unsaved, bool mayKeep) {
  const StPseudoResFile structure(StructurePseudoResFile());
  MethodNumbers numbers;
  DesignChange change({}, nullptr);
  OSErr error = 0;
  // Each method ends up with the number that the form shall use. Say the form names a new method
  // 12: if the database has the same code under 12, it stays 12; if 12 is free or has other code,
  // its code is added and the form gets the number of that.
  for (const int16_t id : MethodsOf(unsaved.form)) {
    numbers[id] = id;
    const auto written = unsaved.newMethods.find(id);
    const bool isNew = written != unsaved.newMethods.end();
    // The stored form already named this one, so its number holds without a look at its code.
    if (mayKeep && !isNew) continue;
    const Handle stored = GetPseudoResource(kCodeType, id);
    // A method that isn't there is no error; its code then counts as empty.
    if (!stored && PseudoResError() != kPseudoResNotFound) error = PseudoResError();
    const std::string now(stored ? BytesOfHandle(stored) : std::string_view()),
        code = isNew ? written->second : now;
    // The method may have been stored just before the server was lost. Without this it would be
    // there twice.
    if (mayKeep && now == code) continue;
    numbers[id] = 0;
    // Empty code isn't added, so the number stays 0 and the form names no method there.
    if (error == 0 && !code.empty()) error = change.Add(kCodeType, code, numbers[id]);
    if (error != 0) break;
  }
  // Finish is called after an error too, and is told of it.
  if (!change.Finish(error)) return {};
  return numbers;
}

// As a step.
void ShowForm(LayoutEditor& editor, DesignedForm form, MethodNumbers numbers) {
  // A number that the map doesn't have comes out as 0.
  form.entry.methodId = numbers[form.entry.methodId];
  // It lives until the end of the function, so the new form and the new numbers of its methods are
  // one step.
  FormEdit edit(editor, UndoKind::kRevert);
  editor.ReplaceForm(form);
  ForEachObject(form.layout.pages, [&](const ObjectRef& object) {
    std::vector<int16_t> methods = object->GetMethods();
    for (int16_t& method : methods) method = numbers[method];
    if (methods != object->GetMethods())
      edit.Change(object->key, [&](LayoutObject& changed) { changed.SetMethods(methods); });
    return false;
  });
}

// False: others have changed the form, or edit it, or its methods can't be stored.
bool ShowInItsForm(const UnsavedForm& unsaved) {
  const TableDefinition table = FindTableOfForm(unsaved.id);
  if (!table || !IsAsItWas(unsaved, table)) return false;
  // The form has an editor, but no window of it is here: somebody else is at it.
  if (!GetNameOfEditor(kFormType, unsaved.id).IsEmpty() && !FindFormEditor(unsaved.id))
    return false;
  OpenDocument(kFormType, unsaved.id, {.table = table});
  LayoutEditor* editor = FindFormEditor(unsaved.id);
  if (!editor || !editor->IsEditable()) return false;
  // Only now is something stored. The checks above come first, so that a form that can't be shown
  // leaves no methods behind.
  const auto methods = StoreMethods(unsaved, true);
  if (!methods) return false;
  ShowForm(*editor, unsaved.form, *methods);
  ShowWhyItIsHere(unsaved.id, kFormChangesKeptText);
  return true;
}

// Tries the name itself, then "Input 2", "Input 3" and so on. The name is cut to make room for the
// number: one of 31 characters keeps 29 before " 2".
PStr<31> FindFreeName(TableDefinition table, PView name) {
  constexpr size_t kLongest = 31;
  for (int number = 1;; ++number) {
    const std::string suffix = number == 1 ? std::string() : " " + std::to_string(number);
    const PStr<31> free(std::string(name.substr(0, kLongest - suffix.size())) + suffix);
    if (FaultOfFormName(table, free).IsEmpty()) return free;
  }
}

// With methods of its own. False: the user knows why not, or its table is gone.
bool StoreAnew(const UnsavedForm& unsaved) {
  const TableDefinition table = GetTable(unsaved.table);
  if (!table) return false;
  // Every method that has code is added again, so that the new form shares none with the old one.
  const auto methods = StoreMethods(unsaved, false);
  if (!methods) return false;
  const int16_t id = CreateEmptyForm(table, FindFreeName(table, unsaved.form.entry.name));
  if (id == 0) return false;
  OpenDocument(kFormType, id, {.table = table});
  LayoutEditor* editor = FindFormEditor(id);
  if (!editor || !editor->IsEditable()) return false;
  DesignedForm form = unsaved.form;
  // Number and name are those of the form just created; the kept ones belong to the old form.
  form.entry.id = id;
  form.entry.name = editor->GetEntry().name;
  ShowForm(*editor, std::move(form), *methods);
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
  UnsavedForm unsaved{.table = table ? int16_t{table->number} : int16_t{0},
                      .id = editor.GetId(),
                      .stored = BytesOf(editor.GetStored()),
                      .form = {editor.GetForm(), editor.GetEntry(), editor.GetPageSetup()}};
  const std::set<int16_t> stored = MethodsOf(editor.GetStored());
  const StPseudoResFile structure(StructurePseudoResFile());
  // Only methods that the stored form lacks. One whose code can't be had here is left out, and
  // StoreMethods then treats it as one of the database.
  for (const int16_t method : MethodsOf(unsaved.form))
    if (const Handle code =
            stored.contains(method) ? nullptr : PeekPseudoResource(kCodeType, method))
      unsaved.newMethods[method] = BytesOfHandle(code);
  gKept.Keep(std::move(unsaved), false);
}

void ShowUnsavedForms() {
  // Both attempts only read the form, so it is still whole when it is moved back.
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
