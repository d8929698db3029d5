/*
 * Stores users' copies of a form as form resources in the custom file, with a directory for each
 * designer's form that maps names to the ids of copies. A copy is current while its stamp equals
 * the designer's, which must not be 0. Finding and listing pass over outdated copies, whereas
 * FindOrCreateUserForm overwrites them with the designer's form under the same id. Directory
 * changes go through ChangeDirectory, which first makes sure that there is a file; helpers that
 * run inside it or on a found entry use the file without asking again.
 */
#include "forms/model/layout/user_forms.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <utility>

#include "data/pseudores/pseudo_res_chain.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "forms/model/layout/form_layout.h"
#include "net/protocol/resource_types.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// The view points into the handle's own block, so it holds only while that block is neither
// changed nor freed.
std::string_view BytesIn(Handle data) {
  return data ? std::string_view(*data, static_cast<size_t>(GetHandleSize(data)))
              : std::string_view();
}

// Another one with each version of the designer's. 0: users have nothing to change there.
int32_t StampOf(Handle stored) {
  FormLayout form;
  // A form that is missing or can't be read also gives 0, and so counts as one that users can't
  // change.
  const bool isSound = stored && FormLayout::Read(stored, form) == FormError::kNone;
  return isSound ? form.properties.userStamp : 0;
}
int32_t StampOfForm(int16_t form) { return StampOf(GetPseudoResource(kFormType, form)); }

UserFormDirectory DirectoryOf(int16_t form) {
  CPseudoCustResFile* file = FileOfUserForms();
  return file ? ReadUserFormDirectory(BytesIn(file->GetResource({kUserFormsType, form})))
              : UserFormDirectory();
}

// `change` answers 0 or an error, and the list is then written. What it names is always there.
OSErr ChangeDirectory(int16_t form, const std::function<OSErr(UserFormDirectory&)>& change) {
  CPseudoCustResFile* file = FileOfUserForms();
  return file ? file->ChangeTable({kUserFormsType, form},
                                  [&](std::string& stored) {
                                    UserFormDirectory directory = ReadUserFormDirectory(stored);
                                    const OSErr error = change(directory);
                                    // On an error `stored` stays as it was, so changes that
                                    // `change` made to the parsed directory are lost with it.
                                    if (error == 0) stored = WriteUserFormDirectory(directory);
                                    return error;
                                  })
              : OSErr{kNoPseudoResFile};
}

UserFormDirectory::iterator FindName(UserFormDirectory& directory, PView name) {
  // The wanted name is put into the type of the stored names first, so that it is compared in the
  // same form in which a new entry would keep it.
  return std::ranges::find_if(directory, [wanted = PStr<31>(name)](const UserFormEntry& entry) {
    return AreTextsEqual(entry.name.View(), wanted.View());
  });
}

bool IsUpToDate(int16_t copy, int32_t stamp) {
  // The test for 0 matters: an unreadable copy has stamp 0 too, and would otherwise match a form
  // that users can't change.
  return stamp != 0 && StampOf(FileOfUserForms()->GetResource({kFormType, copy})) == stamp;
}

// The bytes are copied whole, stamp included, so the new copy is up to date at once. They go into
// a handle of their own because AddResource takes it over.
OSErr CopyForm(int16_t form, int16_t copy) {
  const std::string_view bytes = BytesIn(GetPseudoResource(kFormType, form));
  OwnedHandle data(bytes.empty() ? nullptr : NewHandleOf(bytes.data(), bytes.size()));
  const bool isStored = data && FileOfUserForms()->AddResource(std::move(data), {kFormType, copy});
  return isStored ? OSErr{0} : OSErr{kPseudoResNotFound};
}

// A copy that can't be read is still the user's own.
OSErr BringUpToDate(int16_t form, int16_t copy) {
  const int32_t stamp = StampOfForm(form);
  if (stamp == 0) return kPseudoResNotFound;
  const Handle stored = FileOfUserForms()->GetResource({kFormType, copy});
  const OSErr error = stored ? OSErr{0} : gStructure.ReadingError();
  // Other reading errors end here, so that a copy that may still be good isn't overwritten. A
  // missing or damaged one goes on: its stamp is 0, which can't equal the designer's, and it is
  // made anew.
  if (error != 0 && error != kDamagedPseudoRes) return error;
  return StampOf(stored) == stamp ? OSErr{0} : CopyForm(form, copy);
}

}  // namespace

CPseudoCustResFile* FileOfUserForms() {
  const CPseudoResFile* structure = gPseudoResManager.StructureFile();
  CPseudoCustResFile* file = structure ? structure->CustomFile() : nullptr;
  return file && file->OpenIfOnServer() ? file : nullptr;
}

int16_t FindUserForm(int16_t form, PView name) {
  // Kept in a variable because `found` points into it.
  UserFormDirectory directory = DirectoryOf(form);
  const auto found = FindName(directory, name);
  return found != directory.end() && IsUpToDate(found->id, StampOfForm(form)) ? found->id
                                                                              : int16_t{0};
}

int16_t FindOrCreateUserForm(int16_t form, PView name) {
  int16_t copy = 0;
  bool isMade = false;
  const OSErr error = ChangeDirectory(form, [&](UserFormDirectory& directory) -> OSErr {
    if (const auto found = FindName(directory, name); found != directory.end()) {
      copy = found->id;
      return BringUpToDate(form, copy);
    }
    copy = FileOfUserForms()->UniqueID(kFormType);
    if (copy == 0) return kPseudoResNotFound;
    // The entry may be added before the form is stored: if CopyForm fails, its error keeps the
    // directory from being written.
    directory.push_back({copy, PStr<31>(name)});
    const OSErr failure = CopyForm(form, copy);
    isMade = failure == 0;
    return failure;
  });
  if (error == 0) return copy;
  // Reached with isMade set when the copy was stored but the directory was not: no entry names the
  // copy, so it is removed. For an entry that was there before, isMade stays false and the user's
  // copy is kept.
  if (CPseudoCustResFile* file = FileOfUserForms(); file && isMade)
    std::ignore = file->Remove({kFormType, copy});
  return 0;
}

bool DeleteUserFormCopy(int16_t form, PView name) {
  int16_t copy = 0;
  const OSErr error = ChangeDirectory(form, [&](UserFormDirectory& directory) -> OSErr {
    const auto found = FindName(directory, name);
    if (found == directory.end()) return kPseudoResNotFound;
    copy = found->id;
    directory.erase(found);
    return 0;
  });
  CPseudoCustResFile* file = FileOfUserForms();
  // The form is removed only after the directory was written without it; if that fails, the entry
  // still leads to a form.
  return error == 0 && file && file->Remove({kFormType, copy});
}

std::vector<PStr<31>> ListUserForms(int16_t form) {
  std::vector<PStr<31>> names;
  const int32_t stamp = StampOfForm(form);
  for (const UserFormEntry& entry : DirectoryOf(form))
    if (IsUpToDate(entry.id, stamp)) names.push_back(entry.name);
  return names;
}

bool IsOfCurrentForm(const FormLayout& copy, int16_t form) {
  // The designer's stamp is asked for again here, so a copy that was loaded before the form
  // changed is recognised as outdated.
  return copy.properties.userStamp == StampOfForm(form);
}

bool MayUsersChangeForm(int16_t form) { return StampOfForm(form) != 0; }

}  // namespace zv
