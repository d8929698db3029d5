/*
 * Gives a structure file a companion that is created only when something is first written to it.
 * Both ways of adding go through EnsureCreated, which tries the server's file first and makes a
 * local one only if the server has none. ChangeTable edits one stored table as a unit: it locks
 * the resource, changes a copy and stores that.
 */
#include "data/pseudores/pseudo_res_custom.h"

#include <tuple>

#include "data/pseudores/edit_claims.h"
#include "data/pseudores/written_resources.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"

namespace zv {
namespace {

constexpr ResType kCustomKind = "AlDB"_4;

// "Contacts.res" has "Contacts.REA" beside it.
FSSpec SpecBeside(const FSSpec& owner) {
  constexpr size_t kExtension = 3, kLongestName = 63;
  FSSpec spec = owner;
  const PStr<63> ownName(PView(owner.name));
  const size_t stop = ownName.View().rfind('.');
  // At most 60 characters are kept, so that the new extension still fits the 63 of a name.
  const std::string name(ownName.View().substr(0, std::min(stop + 1, kLongestName - kExtension)));
  PBuffer(spec.name).Assign(name + "REA");
  return spec;
}

}  // namespace

bool CPseudoCustResFile::OpenIfOnServer() {
  if (IsOpen() || gServerPseudoResFiles.custom == 0) return true;
  if (!fOpening.Take()) return false;
  // Asked again under the lock, since another process may have opened the file while this one
  // waited.
  const bool isOpen = IsOpen() || OpenOnServer(gServerPseudoResFiles.custom);
  fOpening.Give();
  return isOpen;
}

bool CPseudoCustResFile::EnsureCreated() {
  return OpenIfOnServer() && (IsOpen() || Create(fCreator, GetFileType()));
}

OSErr CPseudoCustResFile::ChangeTable(PseudoResKey key, const TableChange& change) {
  // Only what exists can be locked. Who adds it a moment later than another client changes nothing.
  if (!FindEntry(key) && !AddResource(OwnedHandle(NewHandle(0)), key)) return PseudoResError();
  if (!fChanging.Take()) return kErrBusy;
  OSErr error = Lock(key);
  if (error == 0) {
    const EditClaims::Place place{Number(), key};
    gEditClaims.Add(place, EditClaims::kScoped);
    error = ChangeLocked(key, change);
    std::ignore = gEditClaims.Remove(place, EditClaims::kScoped);
  }
  fChanging.Give();
  return error;
}

OSErr CPseudoCustResFile::Lock(PseudoResKey key) {
  constexpr int32_t kRetryTicks = 60;
  bool isHeldByOther = false;
  // GetForEdit can answer a handle although another client has the lock, so both are tested. A
  // null handle ends the loop too, and the error then says why.
  while (GetForEdit(key, isHeldByOther) && isHeldByOther) {
    if (gProcesses.MustStop()) return kErrBusy;
    gProcesses.Delay(gProcesses.Current(), kRetryTicks);
    gProcesses.Yield();
  }
  return PseudoResError();
}

OSErr CPseudoCustResFile::ChangeLocked(PseudoResKey key, const TableChange& change) {
  const Handle stored = GetResource(key);
  if (!stored) return PseudoResError();
  // The change works on a copy, so if it fails the stored table stays as it was.
  std::string table(BytesOfHandle(stored));
  if (const OSErr error = change(table); error != 0) return error;
  return AddResource(OwnedHandle(NewHandleOf(table.data(), table.size())), key) ? OSErr{0}
                                                                                : PseudoResError();
}

bool CPseudoCustResFile::AddResource(OwnedHandle&& data, PseudoResKey key, bool isOurs) {
  return EnsureCreated() && CPseudoResFile::AddResource(std::move(data), key, isOurs);
}

bool CPseudoCustResFile::AddResourceData(std::string_view data, PseudoResKey key, uint32_t date) {
  return EnsureCreated() && CPseudoResFile::AddResourceData(data, key, date);
}

CPseudoCustResFile& OpenCustomPseudoResFile(CPseudoResFile& owner, OSType creator) {
  if (!owner.CustomFile()) {
    auto file = std::make_unique<CPseudoCustResFile>(SpecBeside(owner.Spec()), creator);
    std::ignore = file->OpenIfOnServer();
    file->SetKind(kCustomKind);
    owner.SetCustomFile(std::move(file));
  }
  // A server file that couldn't be opened is no error yet: the next write tries again.
  PseudoResError() = 0;
  return *owner.CustomFile();
}

}  // namespace zv
