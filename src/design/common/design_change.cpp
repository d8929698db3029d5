/*
 * Makes a change of the design out of several stored resources, which succeed together or are
 * taken back together. Each successful write adds a Part with the bytes before and after to
 * fParts, and its lock stays in fLocks to the end. Finish takes everything back on an error;
 * otherwise it tells the other clients and puts a Step into the history. A change that is
 * destroyed unfinished takes itself back. A Step runs its parts backwards through a new
 * DesignChange, whose own parts then serve the opposite direction, so undo and redo are the same
 * exchange.
 */
#include "design/common/design_change.h"

#include <algorithm>
#include <cstring>
#include <ranges>
#include <tuple>
#include <utility>

#include "data/pseudores/lent_structure.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/pseudores/pseudo_res_store.h"
#include "data/structure/design_stamp.h"
#include "data/structure/tables.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/scheduler/record_locks.h"
#include "lang/interp/scheduler/structure_changes.h"
#include "net/link/keep_alive.h"
#include "net/link/request_link.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "resources/design/texts.h"
#include "resources/users/access.h"
#include "shell/menus/menu_records.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/screen/alerts.h"
#include "zvnet.h"

namespace zv {
namespace {

constexpr int16_t kChangeFailed = 44;

// A name was free when it was looked at, and its object was there, but another designer may have
// been faster.
void TellFailure(OSErr error) {
  if (error == kErrExists)
    Alert(kNameIsTakenText);
  else if (error == kPseudoResNotFound || error == kErrNotFound)
    Alert(kDeletedMeanwhileText);
  else if (error != kErrBusy && error != kZvNetConnectionLost)  // which the link has told
    ShowErrorText(kChangeFailed, error);
}

// The manager may name no error for a failed call. The given one then stands in, as 0 would look
// like success to the caller.
OSErr ErrorOr(OSErr otherwise) { return PseudoResError() != 0 ? PseudoResError() : otherwise; }

// What is there and can't be read is an error.
OSErr ReadStored(ResType type, int16_t id, std::optional<std::string>& bytes) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle resource = GetPseudoResource(type, id);
  // A ReadingError of 0 means that the resource isn't there: the result is success and the bytes
  // stay empty.
  if (!resource) return gStructure.ReadingError();
  bytes = BytesOfHandle(resource);
  return 0;
}

std::optional<std::string> ReadStored(ResType type, int16_t id) {
  std::optional<std::string> bytes;
  // Empty here can mean missing or unreadable; callers that have to tell them apart use the other
  // form.
  std::ignore = ReadStored(type, id, bytes);
  return bytes;
}

// Removes it without bytes.
OSErr Store(ResType type, int16_t id, const std::optional<std::string>& bytes) {
  const StPseudoResFile structure(StructurePseudoResFile());
  if (bytes) return PutPseudoResource(*bytes, type, id) ? OSErr{0} : ErrorOr(kErrReadOnly);
  // Removing what is already gone counts as done, unless it only couldn't be read.
  if (!GetPseudoResource(type, id)) return gStructure.ReadingError();
  return RemovePseudoResourceById(type, id) ? OSErr{0} : ErrorOr(kErrReadOnly);
}

std::string ReadName(ResType type, int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  return std::string(GetPseudoResourceName(type, id).View());
}

OSErr StoreName(ResType type, int16_t id, std::string_view name) {
  const StPseudoResFile structure(StructurePseudoResFile());
  return SetPseudoResourceName(type, id, name) ? OSErr{0} : ErrorOr(kErrReadOnly);
}

StructureChangeRecord NoticeOf(ResType type) {
  StructureChangeRecord change{};
  switch (type) {
    case kStructureType:
    case kTableType: change.kind = kTableChange; break;
    case kTableFormsType:
    case kFormType: change.kind = kFormChange; break;
    case kMethodsType:
    case kCodeType:
      change.kind = kListChange;
      change.references[0] = kMethodsChanged;
      break;
    case kChoiceListType: change.kind = kChoiceListChange; break;
    default: change.kind = kObjectChange; break;
  }
  return change;
}

// The table that the resource defines or lists the forms of; none: it is another one.
TableDefinition TableOfResource(ResType type, int16_t id) {
  if (type == kTableType) return FindDefinitionOfResource(id);
  // For other types the loop doesn't begin. GetTable is asked anew for each number, so no
  // reference into a definition is kept.
  for (int16_t table = 1; type == kTableFormsType && table <= CountTables(); ++table)
    if (GetTable(table)->formList == id) return GetTable(table);
  return {};
}

class RenameStep final : public UndoStep {
 public:
  RenameStep(PView now, PView other, DesignChange::Rename rename)
      : fNow(now), fOther(other), fRename(std::move(rename)) {}

  Outcome Exchange() override {
    // Built with the old name first, since nothing is renamed until Finish runs it once. From A
    // and B, Finish renames A to B and swaps, so undo renames B to A, and redo A to B again.
    fRename(fNow, fOther);
    std::swap(fNow, fOther);
    return kDone;
  }
  size_t GetSize() const override { return sizeof *this; }

 private:
  PStr<63> fNow, fOther;
  const DesignChange::Rename fRename;
};

}  // namespace

// The same change the other way round, with what is there now.
class DesignChange::Step final : public UndoStep {
 public:
  Step(PView name, Parts parts, Companions companions)
      : fName(name), fParts(std::move(parts)), fCompanions(std::move(companions)) {}

  Outcome Exchange() override;
  size_t GetSize() const override;

 private:
  // What it would bring back may exist nowhere else.
  bool HoldsWhatIsGone() const {
    return std::ranges::any_of(fParts, [](const Part& part) {
      // The part removed a resource that isn't stored now either, so the only copy of its bytes is
      // in this step. Exchange then answers kNotNow instead of kNeverAgain.
      return part.before && !part.after && !ReadStored(part.type, part.id);
    });
  }
  // False: somebody has changed the resource since.
  static bool TakeBack(const Part& part, DesignChange& change, OSErr& error);

  const PStr<63> fName;
  Parts fParts;
  const Companions fCompanions;
};

UndoStep::Outcome DesignChange::Step::Exchange() {
  PollServerNow();  // others may have changed the same a moment ago
  // Without a history, so that Finish adds no second step: this one turns itself round instead.
  DesignChange change(fName, nullptr);
  OSErr error = 0;
  // Backwards, because a part expects what it left behind. When a resource went from A to B and
  // then to C, the last part finds C and restores B, and the first finds B and restores A.
  // Forwards, the first would find C and refuse.
  for (const Part& part : std::views::reverse(fParts)) {
    if (!TakeBack(part, change, error)) {
      // Puts back the parts already exchanged, before the alert waits for the user.
      change.TakeBack();
      Alert(kChangedSinceText);
      return HoldsWhatIsGone() ? kNotNow : kNeverAgain;
    }
    if (error != 0) break;
  }
  // Finish empties the parts of the change, so they are copied first. They were recorded while
  // going back, so before and after are exchanged and the order is reversed, ready for the next
  // run.
  Parts done = change.fParts;
  if (!change.Finish(error)) return kNotNow;
  fParts = std::move(done);
  for (const auto& companion : fCompanions) std::ignore = companion->Exchange();
  return kDone;
}

// False means only that somebody changed the resource. Failures to read or write come back as true
// with the error set, and Exchange leaves them to Finish.
bool DesignChange::Step::TakeBack(const Part& part, DesignChange& change, OSErr& error) {
  if (part.isName) {
    if (ReadName(part.type, part.id) != *part.after) return false;
    error = change.SetName(part.type, part.id, *part.before);
    return true;
  }
  if (part.shape.entry == 0) {
    std::optional<std::string> now;
    error = ReadStored(part.type, part.id, now);
    if (error != 0) return true;
    // Without a shape the resource is compared whole; both sides empty means that it was removed
    // and still is.
    if (now != part.after) return false;
    // Others may have taken the new menu into a bar of theirs.
    if (part.type == kMenuType && !part.before && IsInMenuBar(part.id)) return false;
    error = part.before ? change.Write(part.type, part.id, *part.before)
                        : change.Remove(part.type, part.id);
    return true;
  }
  bool isOld = false;
  error = change.ChangeTable(
      part.type, part.id,
      [&](std::string& table) {
        // A table is merged instead of compared whole, so that changes others made elsewhere in it
        // can stay. Only when the merge fails does the part count as changed since.
        auto merged = MergeTable(table, *part.after, *part.before, part.shape);
        isOld = !merged;
        // Just an error to make the change stop without storing; the caller goes by isOld and
        // drops it.
        if (isOld) return kErrBusy;
        // Another designer may have used the old name meanwhile. This is reported as a taken name,
        // not as a changed table.
        if (HasNameTwice(*merged, table, part.shape)) return kErrExists;
        table = std::move(*merged);
        return OSErr{0};
      },
      part.shape);
  return !isOld;
}

size_t DesignChange::Step::GetSize() const {
  size_t size = sizeof *this;
  for (const Part& part : fParts)
    size += sizeof part + part.before.value_or("").size() + part.after.value_or("").size();
  return size;
}

DesignChange::DesignChange(PView name, UndoSteps* history) : fName(name), fHistory(history) {}

// Does nothing after Finish, which leaves no parts.
DesignChange::~DesignChange() { TakeBack(); }

bool DesignChange::DefinesTables(const Part& part) {
  return part.type == kStructureType || part.type == kTableType || part.type == kTableFormsType;
}

void DesignChange::TakeAlong(PView before, PView now, Rename rename) {
  TakeAlong(std::make_unique<RenameStep>(before, now, std::move(rename)));
}

void DesignChange::TellOthers(const Parts& parts) {
  std::vector<ResType> told;
  for (const Part& part : parts) {
    // One notice for each type, with the id of its first part. A change that writes three forms
    // sends a single form notice.
    if (std::ranges::find(told, part.type) != told.end()) continue;
    told.push_back(part.type);
    StructureChangeRecord change = NoticeOf(part.type);
    if (const TableDefinition table = TableOfResource(part.type, part.id)) {
      // Field 0 makes the reference name the table or subtable itself; subtables are given by the
      // path from their table.
      const ZvFieldReference place = MakeFieldReference(table, 0);
      ByteWriter reference;
      for (const int16_t number : {place.field, place.table, place.depth}) reference.U16(number);
      for (const int16_t number : place.path) reference.U16(number);
      std::ranges::copy(reference.View(), change.references);
    }
    change.values[0] = part.id;
    NotifyServerDesignChange(change);
  }
}

// After false the earlier parts have usually been taken back already, so callers must not go on
// writing but return kErrBusy.
bool DesignChange::Lock(ResType type, int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  OSErr error = 0;
  if (TryLock(type, id, &error)) return true;
  if (error != 0) {
    TakeBack();
    TellFailure(error);
    return false;
  }
  const bool isEdited = GetPseudoResourceLockOwner(type, id) != 0;
  // Nobody edits it and it isn't there: it was deleted meanwhile. No alert is shown and the
  // earlier parts stay until Finish or the destructor takes them back.
  if (!isEdited && !GetPseudoResource(type, id)) return false;
  TakeBack();  // nobody shall see half of it while the user reads
  isEdited ? ShowAlreadyEditedAlert(type, id) : Alert(kBelongsToOthersText);
  return false;
}

bool DesignChange::TryLock(ResType type, int16_t id, OSErr* error) {
  const StPseudoResFile structure(StructurePseudoResFile());
  auto lock = std::make_unique<EditLock>(type, id);
  if (error) *error = lock->Refusal(0);
  // A lock that isn't held is dropped on return; a held one moves into fLocks and lasts until
  // Finish or TakeBack.
  if (!lock->IsHeld()) return false;
  fLocks.push_back(std::move(lock));
  return true;
}

void DesignChange::LockWhenFree(ResType type, int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  auto lock = std::make_unique<EditLock>(type, id);
  // When the waiting ends without the lock, the change goes on without it and the caller isn't
  // told.
  if (lock->IsHeld() || lock->Wait()) fLocks.push_back(std::move(lock));
}

OSErr DesignChange::ChangeTable(ResType type, int16_t id, const TableChange& change,
                                TableShape shape) {
  Part part{type, id, shape, {}, {}};
  const OSErr error = ChangeStoredTable(type, id, [&](std::string& table) {
    // Both states are taken from the bytes that ChangeStoredTable hands over, so the part matches
    // what was really changed and not an earlier reading.
    part.before = table;
    const OSErr result = change(table);
    part.after = table;
    return result;
  });
  // A change that altered nothing leaves no part, so Finish has nothing to tell others and adds no
  // step to undo.
  if (error == 0 && part.before != part.after) fParts.push_back(std::move(part));
  return error;
}

OSErr DesignChange::Write(ResType type, int16_t id, std::string_view bytes) {
  Part part{type, id, {}, {}, std::string(bytes)};
  OSErr error = ReadStored(type, id, part.before);
  if (error != 0) return error;  // taking it back would remove what was there
  // Only an existing resource is locked; a new one has nobody editing it. A refused lock has also
  // emptied fParts, so this part is added only after storing.
  if (part.before && !Lock(type, id)) return kErrBusy;
  error = Store(type, id, part.after);
  if (error == 0) fParts.push_back(std::move(part));
  return error;
}

OSErr DesignChange::WriteWith(ResType type, int16_t id, const std::function<OSErr()>& store) {
  Part part{type, id, {}, {}, {}};
  if (const OSErr error = ReadStored(type, id, part.before)) return error;
  if (!Lock(type, id)) return kErrBusy;
  if (const OSErr error = store()) return error;
  // The caller's function does the storing, so the new bytes are known only by reading them back.
  // Unlike Write, this locks even when nothing was there before.
  part.after = ReadStored(type, id);
  fParts.push_back(std::move(part));
  return 0;
}

OSErr DesignChange::Add(ResType type, std::string_view bytes, int16_t& id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  id = UniquePseudoResID(type);
  // An id of 0 means that none was to be had. Otherwise the caller has the id even if writing
  // fails.
  return id == 0 ? ErrorOr(kErrReadOnly) : Write(type, id, bytes);
}

OSErr DesignChange::Remove(ResType type, int16_t id) {
  Part part{type, id, {}, {}, {}};
  OSErr error = ReadStored(type, id, part.before);
  // Already gone is a success without a part, so undo won't bring back what others removed.
  if (error != 0 || !part.before) return error;
  if (!Lock(type, id)) return kErrBusy;
  error = Store(type, id, {});
  if (error == 0) fParts.push_back(std::move(part));
  return error;
}

OSErr DesignChange::SetName(ResType type, int16_t id, PView name) {
  // For names both sides are always set, even if empty, and so they are read without a check when
  // they are taken back.
  Part part{type, id, {}, ReadName(type, id), std::string(name), true};
  if (part.before == part.after) return 0;
  if (!Lock(type, id)) return kErrBusy;
  const OSErr error = StoreName(type, id, name);
  if (error == 0) fParts.push_back(std::move(part));
  return error;
}

void DesignChange::NoteAdded(ResType type, int16_t id) {
  // For a resource that was stored by other means. With nothing before, taking the part back
  // removes it.
  fParts.push_back({type, id, {}, {}, ReadStored(type, id)});
}

bool DesignChange::Finish(OSErr error) {
  if (error != 0) {
    // Before the message, so that others don't see half a change while the user reads.
    TakeBack();
    TellFailure(error);
    return false;
  }
  // While the structure is lent, the change stays stored, but nobody is told and no step is added.
  if (!fParts.empty() && !IsStructureLent()) {
    // TellOthers looks its resources up among the loaded tables, so these hear of the change
    // first.
    if (std::ranges::any_of(fParts, DefinesTables)) TablesHaveChanged();
    IncrementDesignStamp();
    TellOthers(fParts);
    // Companions run once here, which turns them round; only then do they go into the step, ready
    // for undo.
    for (const auto& companion : fCompanions) std::ignore = companion->Exchange();
    if (fHistory)
      fHistory->Add(fName.View(), std::make_unique<Step>(fName, fParts, std::move(fCompanions)));
  }
  // Without parts the destructor takes nothing back. The locks go last, when everything has been
  // told.
  fParts.clear();
  fLocks.clear();
  return true;
}

// What can't be put back now was lost with the server, whose structure is sound in each state.
void DesignChange::TakeBack() {
  // Backwards, so that a resource written twice ends with its oldest bytes: from A to B to C, B is
  // stored first and then A.
  for (const Part& part : std::views::reverse(fParts)) {
    if (part.isName) {
      std::ignore = StoreName(part.type, part.id, *part.before);
      continue;
    }
    if (part.shape.entry == 0) {
      std::ignore = Store(part.type, part.id, part.before);
      continue;
    }
    std::ignore = ChangeStoredTable(part.type, part.id, [&](std::string& table) {
      // Merged into the table as it is stored now, which keeps what others added to it. If that
      // can't be done, the stored table stays as it is.
      if (auto merged = MergeTable(table, *part.after, *part.before, part.shape))
        table = std::move(*merged);
      return OSErr{0};
    });
  }
  // Emptied so that a second call does nothing: Lock may have taken back already when Finish or
  // the destructor does. The locks are held until the old bytes are stored.
  fParts.clear();
  fLocks.clear();
}

// --- Who edits what ---

void ShowAlreadyEditedAlert(ResType type, int16_t id, PView message) {
  // Comes first because such a lock has no owner whose name could be shown.
  if (BelongsToOthers(type, id)) return Alert(kBelongsToOthersText);
  const StPseudoResFile structure(StructurePseudoResFile());
  const PStr<255> usual = GetIndexedString(type == kCodeType   ? kMethodIsEditedText
                                           : type == kFormType ? kFormIsEditedText
                                                               : kObjectIsEditedText);
  ShowLockerDialog("alreadyedit", message.empty() ? PView(usual) : message,
                   GetPseudoResourceLockOwner(type, id));
}

void ShowLockHolderAlert(TableDefinition table) {
  ShowAlreadyEditedAlert(kTableType, GetDefinitionResource(table),
                         GetIndexedString(kTableIsEditedText));
}

PStr<31> GetNameOfEditor(ResType type, int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const int16_t owner = GetPseudoResourceLockOwner(type, id);
  // The server names this program's own processes, too.
  return owner != 0 && EditLock(type, id).IsHeldByOther() ? NameOfLocker(owner) : PStr<31>();
}

bool BelongsToOthers(ResType type, int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  // Somebody holds the lock, but the structure names no owner for it. With an owner,
  // GetNameOfEditor can give a name.
  return GetPseudoResourceLockOwner(type, id) == 0 && EditLock(type, id).IsHeldByOther();
}

// --- Telling others ---

void NotifyServerDesignChange(const StructureChangeRecord& change) {
  std::ignore = sendxrequest(req_addinfostruct, BytesOf(change));  // a notice: all is stored
}

}  // namespace zv
