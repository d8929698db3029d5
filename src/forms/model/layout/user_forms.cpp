#include "forms/model/layout/user_forms.h"

#include <algorithm>
#include <bit>
#include <tuple>
#include <utility>

#include "data/pseudores/pseudo_res_chain.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "forms/model/layout/form_layout.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr ResType kDirectoryType = "FOZU"_4;
constexpr int32_t kVersion = 1;

std::string_view BytesIn(Handle data) {
  return data ? std::string_view(*data, static_cast<size_t>(GetHandleSize(data)))
              : std::string_view();
}

// Another one with each version of the designer's. 0: users have nothing to change there.
int32_t StampOf(Handle stored) {
  FormLayout form;
  const bool isSound = stored && FormLayout::Read(stored, form) == FormError::kNone;
  return isSound ? form.properties.userStamp : 0;
}
int32_t StampOfForm(int16_t form) { return StampOf(GetPseudoResource(kFormType, form)); }

UserFormDirectory DirectoryOf(int16_t form) {
  CPseudoCustResFile* file = FileOfUserForms();
  return file ? ReadUserFormDirectory(BytesIn(file->GetResource({kDirectoryType, form})))
              : UserFormDirectory();
}

bool StoreDirectory(int16_t form, const UserFormDirectory& directory) {
  const std::string bytes = WriteUserFormDirectory(directory);
  OwnedHandle data(NewHandleOf(bytes.data(), bytes.size()));
  return data && FileOfUserForms()->AddResource(std::move(data), {kDirectoryType, form});
}

UserFormDirectory::iterator FindName(UserFormDirectory& directory, PView name) {
  return std::ranges::find_if(directory, [wanted = PStr<31>(name)](const UserFormEntry& entry) {
    return AreTextsEqual(entry.name.View(), wanted.View());
  });
}

bool IsUpToDate(int16_t copy, int32_t stamp) {
  return stamp != 0 && StampOf(FileOfUserForms()->GetResource({kFormType, copy})) == stamp;
}

bool CopyForm(int16_t form, int16_t copy) {
  const std::string_view bytes = BytesIn(GetPseudoResource(kFormType, form));
  OwnedHandle data(bytes.empty() ? nullptr : NewHandleOf(bytes.data(), bytes.size()));
  return data && FileOfUserForms()->AddResource(std::move(data), {kFormType, copy});
}

}  // namespace

UserFormDirectory ReadUserFormDirectory(std::string_view stored) {
  constexpr uint32_t kVersionSwapped = 0x01000000;
  UserFormDirectory directory;
  ByteReader bytes(stored);
  const uint32_t version = bytes.U32();
  if (version >= kVersionSwapped) {
    bytes = ByteReader(stored, std::endian::little);
    bytes.Skip(sizeof version);
  } else if (version > kVersion) {
    return directory;
  }
  for (int32_t left = bytes.S32(); left > 0 && bytes.Ok(); --left) {
    UserFormEntry entry{.id = bytes.S16()};
    bytes.Skip(sizeof(int16_t));  // the length of what follows
    entry.name = bytes.PString();
    if (bytes.Ok()) directory.push_back(std::move(entry));
  }
  return directory;
}

std::string WriteUserFormDirectory(const UserFormDirectory& directory) {
  ByteWriter bytes;
  bytes.U32(kVersion);
  bytes.U32(static_cast<uint32_t>(directory.size()));
  for (const UserFormEntry& entry : directory) {
    bytes.U16(static_cast<uint16_t>(entry.id));
    bytes.U16(static_cast<uint16_t>(entry.name.View().size() + 1));
    bytes.PString(entry.name.View());
  }
  return std::string(bytes.View());
}

CPseudoCustResFile* FileOfUserForms() {
  CPseudoResFile* structure = gPseudoResManager.StructureFile();
  return structure ? structure->CustomFile() : nullptr;
}

int16_t FindUserForm(int16_t form, PView name) {
  UserFormDirectory directory = DirectoryOf(form);
  const auto found = FindName(directory, name);
  return found != directory.end() && IsUpToDate(found->id, StampOfForm(form)) ? found->id
                                                                              : int16_t{0};
}

int16_t FindOrCreateUserForm(int16_t form, PView name) {
  CPseudoCustResFile* file = FileOfUserForms();
  if (!file) return 0;
  UserFormDirectory directory = DirectoryOf(form);
  if (const auto found = FindName(directory, name); found != directory.end()) {
    const bool isThere = IsUpToDate(found->id, StampOfForm(form)) || CopyForm(form, found->id);
    return isThere ? found->id : int16_t{0};
  }
  const int16_t copy = file->UniqueID(kFormType);
  if (copy == 0 || !CopyForm(form, copy)) return 0;
  directory.push_back({copy, PStr<31>(name)});
  if (StoreDirectory(form, directory)) return copy;
  std::ignore = file->Remove({kFormType, copy});
  return 0;
}

bool DeleteUserFormCopy(int16_t form, PView name) {
  UserFormDirectory directory = DirectoryOf(form);
  const auto found = FindName(directory, name);
  if (found == directory.end()) return false;
  CPseudoCustResFile& file = *FileOfUserForms();
  const int16_t copy = found->id;
  directory.erase(found);
  // What the list names is always there.
  const bool isStored =
      directory.empty() ? file.Remove({kDirectoryType, form}) : StoreDirectory(form, directory);
  return isStored && file.Remove({kFormType, copy});
}

std::vector<PStr<31>> ListUserForms(int16_t form) {
  std::vector<PStr<31>> names;
  const int32_t stamp = StampOfForm(form);
  for (const UserFormEntry& entry : DirectoryOf(form))
    if (IsUpToDate(entry.id, stamp)) names.push_back(entry.name);
  return names;
}

bool IsOfCurrentForm(const FormLayout& copy, int16_t form) {
  return copy.properties.userStamp == StampOfForm(form);
}

bool MayUsersChangeForm(int16_t form) { return StampOfForm(form) != 0; }

}  // namespace zv
