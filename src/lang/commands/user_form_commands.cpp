/*
 * Lets methods edit, make, list and remove users' own copies of a designer's form. Each command
 * hands its work to WithForm, which reads the table and form name, checks access and the file of
 * user forms, and sets OK and reports any error afterwards. The work itself only returns 0 or an
 * error code.
 */
#include "lang/commands/user_form_commands.h"

#include "data/structure/tables.h"
#include "forms/model/layout/user_forms.h"
#include "forms/model/records/form_lookup.h"
#include "lang/commands/language_documents.h"
#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "net/link/language_host.h"
#include "platform/files/catalog.h"
#include "resources/lang/user_form_commands.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// What WithForm has found out about the designer's form by the time the work runs.
struct TemplateForm {
  TableDefinition table;
  int16_t id = 0;
  PStr<31> name;
  // If the name of the form is argument 2, this is 3, and commands count their further arguments
  // from here. The table in front is optional, so fixed positions wouldn't do.
  int next = 1;  // the argument behind its name
};

// `work` answers 0 or an error, which the user sees.
template <class Work>
void WithForm(CommandParams& params, const Work& work) {
  const LeadingTable leading = ArgLeadingTable(params);
  const TableDefinition table = leading.table ? GetTable(leading.table) : TableDefinition();
  const PStr<31> name = ArgText(params, leading.next);
  // Without a table or a form name there is nothing to do, and that counts as success.
  if (!table || name.IsEmpty()) return SetOK(true);
  int16_t error = kNoFormOfThatName;
  if (const int16_t position = FindTableFormByName(table, name)) {
    const FormRecord& entry = table.Form(position);
    const TemplateForm form{table, entry.id, PStr<31>(PView(entry.name)), leading.next + 1};
    // The first test that fails decides the error, and `work` runs only when all have passed. It
    // can therefore rely on the form being open to users and on the file being there.
    error = !UserBelongsToGroup(entry.accessGroup) ? kNoAccessToForm
            : !MayUsersChangeForm(form.id)         ? kFormNotForUsers
            : !FileOfUserForms()                   ? kNoFileOfUserForms
                                                   : work(form);
  }
  SetOK(error == 0);
  if (error != 0) gLanguageHost.ReportErrorCode(error);
}

// Without a name it is the copy that takes the place of the form itself.
void Edit(CommandParams& params) {
  WithForm(params, [&](const TemplateForm& form) -> int16_t {
    const std::string path(ArgText(params, form.next + 1));
    FSRef item;
    FSSpec library;
    // The path is turned into an FSRef and then into the FSSpec that the editor takes. With an
    // empty path `library` is never filled, so null is passed further down.
    if (!path.empty() && (FindItem(path, item) != 0 ||
                          FSGetCatalogInfo(item, kCatNone, nullptr, nullptr, &library) != 0))
      return kNoObjectLibrary;
    const PStr<31> name = ArgText(params, form.next);
    // The nameless copy is made on first use. A named one must already exist, so a mistyped name
    // gives an error and no new form.
    const int16_t copy =
        name.IsEmpty() ? FindOrCreateUserForm(form.id, name) : FindUserForm(form.id, name);
    if (copy == 0) return name.IsEmpty() ? kUserFormNotStored : kNoSuchUserForm;
    return gEditUserForm(form.table, form.id, copy, name.IsEmpty() ? form.name : name,
                         path.empty() ? nullptr : &library);
  });
}

void Make(CommandParams& params) {
  WithForm(params, [&](const TemplateForm& form) -> int16_t {
    const PStr<31> name = ArgText(params, form.next);
    if (name.IsEmpty()) return kUserFormWithoutName;
    // Tested first because FindOrCreateUserForm would quietly return the existing copy, and Make
    // would seem to have succeeded.
    if (FindUserForm(form.id, name)) return kUserFormExists;
    return FindOrCreateUserForm(form.id, name) ? int16_t{0} : kUserFormNotStored;
  });
}

void List(CommandParams& params) {
  WithForm(params, [&](const TemplateForm& form) -> int16_t {
    // Begun before the loop, so a form without copies gives an array without elements.
    TypedValue* const names = BeginResultTextArray(params, form.next);
    for (const PStr<31>& name : ListUserForms(form.id))
      if (!names || !AppendResultArrayElement(*names, name.View())) break;
    return 0;
  });
}

void Remove(CommandParams& params) {
  WithForm(params, [&](const TemplateForm& form) -> int16_t {
    const PStr<31> name = ArgText(params, form.next);
    // Tells a name that doesn't exist from a deletion that fails. An empty name is not refused, so
    // this can also remove the copy that Edit makes without a name.
    if (!FindUserForm(form.id, name)) return kNoSuchUserForm;
    return DeleteUserFormCopy(form.id, name) ? int16_t{0} : kUserFormNotStored;
  });
}

}  // namespace

void InstallUserFormCommands() {
  RegisterCommand(kEditUserFormCommand, Edit);
  RegisterCommand(kMakeUserFormCommand, Make);
  RegisterCommand(kNamesOfUserFormsCommand, List);
  RegisterCommand(kRemoveUserFormCommand, Remove);
}

}  // namespace zv
