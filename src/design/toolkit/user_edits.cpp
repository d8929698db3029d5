/*
 * Changes users, groups, memberships and passwords, and tells the user when that fails. The edit
 * functions store through StoreUser, StoreGroup or a load of the whole block, pass the error to
 * Report, and on success give AddStep an object with the states before and after. Exchange of such
 * a step puts the other state back and then swaps the two, so one object serves both undo and
 * redo. Passwords and new groups add no step.
 */
#include "design/toolkit/user_edits.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_change.h"
#include "lang/interp/process/error_dialogs.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"
#include "resources/design/texts.h"
#include "resources/design/toolkit.h"
#include "resources/users/access.h"
#include "shell/environment.h"
#include "toolbox/containers/row_merge.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "users/access/access_tests.h"
#include "users/access/security_token.h"
#include "users/access/users_document.h"

namespace zv {
namespace {

// True without an error; else the user is told.
bool Report(int16_t error) {
  constexpr int16_t kNotChanged = 106;
  if (error == 0) return true;
  const StPseudoResFile structure(StructurePseudoResFile());
  // One error has two causes: with a lock owner somebody is editing the users, and without one the
  // user may change just his own entry.
  if (error == kUsersAreEditedError && GetPseudoResourceLockOwner(kUsersType, 0) != 0) {
    ShowAlreadyEditedAlert(kUsersType, 0, GetIndexedString(kUsersAreEditedText));
  } else if (error == kUsersAreEditedError) {
    Alert(kOnlyYourOwnEntryText);
  } else if (error == kChangedSinceError) {
    Alert(kChangedSinceText);
  } else if (error == kErrExists) {
    Alert(kNameIsTakenText);
  } else {
    ShowErrorText(kNotChanged, error);
  }
  return false;
}

UndoStep::Outcome OutcomeOf(int16_t error) {
  if (Report(error)) return UndoStep::kDone;
  // A change by somebody else makes the step useless for good. After other errors it can be tried
  // again.
  return error == kChangedSinceError ? UndoStep::kNeverAgain : UndoStep::kNotNow;
}

class UserStep final : public UndoStep {
 public:
  UserStep(int16_t user, const UserRecord& now, const UserRecord& other)
      : fUser(user), fNow(now), fOther(other) {}

  Outcome Exchange() override {
    const Outcome outcome = OutcomeOf(PutUserBack(fUser, fNow, fOther));
    if (outcome == kDone) std::swap(fNow, fOther);
    return outcome;
  }
  size_t GetSize() const override { return sizeof *this; }

 private:
  const int16_t fUser;
  UserRecord fNow, fOther;
};

// Members are compared in order, so 2, 3 and 3, 2 count as different.
bool AreEqual(const UserGroup& a, const UserGroup& b) {
  return a.name.View() == b.name.View() && a.owner == b.owner && a.members == b.members;
}

class GroupStep final : public UndoStep {
 public:
  GroupStep(int16_t group, UserGroup now, UserGroup other)
      : fGroup(group), fNow(std::move(now)), fOther(std::move(other)) {}

  Outcome Exchange() override {
    bool isOld = false;
    int16_t number = fGroup;
    // The comparison runs on the group as it is stored at this moment. If it isn't fNow, it is
    // left alone and isOld overrides the error, which may well be 0.
    const int16_t error = StoreGroup(number, [&](UserGroup& group) {
      isOld = !AreEqual(group, fNow);
      if (!isOld) group = fOther;
    });
    const Outcome outcome = OutcomeOf(isOld ? kChangedSinceError : error);
    if (outcome == kDone) std::swap(fNow, fOther);
    return outcome;
  }
  size_t GetSize() const override { return sizeof *this; }

 private:
  const int16_t fGroup;
  UserGroup fNow, fOther;
};

class MembershipStep final : public UndoStep {
 public:
  MembershipStep(int16_t user, std::vector<int16_t> now, std::vector<int16_t> other)
      : fUser(user), fNow(std::move(now)), fOther(std::move(other)) {}

  Outcome Exchange() override;
  size_t GetSize() const override { return sizeof *this; }

 private:
  const int16_t fUser;
  std::vector<int16_t> fNow, fOther;
};

// Those that such a document holds, to see whether somebody has changed them. Their logins go on
// meanwhile, and deleted ones keep their entries. Nothing: they can't be read now.
std::optional<std::string> BytesOfUsers() {
  if (UpdateUserTables() != 0) return std::nullopt;
  const auto tables = CurrentUserTables();
  ByteWriter out;
  if (!tables) return std::nullopt;
  for (const NamedNumber& user : ListUsers(*tables)) {
    if (user.number > 0 || !UserOrGroupExists(*tables, user.number)) continue;
    // A copy, so clearing the login fields leaves the tables as they are.
    UserRecord record = *tables->User(user.number);
    record.loginCount = 0;
    std::ranges::fill(record.lastLogin, 0);
    out.Put(be16(user.number));
    out.Put(record);
  }
  for (const UserGroup& group : tables->SecondGroups()) {
    std::vector<int16_t> members = group.members;
    std::erase_if(members, [&](int16_t member) { return !UserOrGroupExists(*tables, member); });
    // Sorted, so order doesn't matter: 9, 5, 2 with 9 deleted gives the same bytes as 2, 5.
    std::ranges::sort(members);
    out.PString(group.name.View());
    out.Put(be16(group.owner));
    // The count keeps a list of members from running into the group after it.
    out.U32(static_cast<uint32_t>(members.size()));
    for (const int16_t member : members) out.Put(be16(member));
  }
  return std::string(out.View());
}

class AllUsersStep final : public UndoStep {
 public:
  // Reads fNow from the tables, so the step has to be made after the new users are loaded.
  explicit AllUsersStep(std::string other) : fNow(BytesOfUsers()), fOther(std::move(other)) {}

  Outcome Exchange() override {
    // Without fNow nobody can tell whether the users have changed, so the step counts as outdated.
    if (!fNow || BytesOfUsers() != fNow) return OutcomeOf(kChangedSinceError);
    // Saved before loading replaces everything; fOther takes it over only when the load has
    // worked.
    const OwnedHandle now = SaveUsersAndGroups();
    if (!now) return kNotNow;
    std::string bytes(BytesOfHandle(now.get()));
    const Outcome outcome = OutcomeOf(LoadUsersAndGroups(fOther));
    if (outcome != kDone) return outcome;
    fOther = std::move(bytes);
    fNow = BytesOfUsers();
    return kDone;
  }
  size_t GetSize() const override {
    return sizeof *this + (fNow ? fNow->size() : 0) + fOther.size();
  }

 private:
  std::optional<std::string> fNow;
  std::string fOther;
};

void AddStep(TextId what, std::unique_ptr<UndoStep> step) {
  // In other processes the step is dropped and the change can't be taken back.
  if (IsDesignProcess()) gDesignHistory.Add(GetIndexedString(what).View(), std::move(step));
}

UndoStep::Outcome MembershipStep::Exchange() {
  if (const int16_t error = UpdateUserTables(); error != 0) return OutcomeOf(error);
  // Both lists come from GroupsOfUser, in the order of ListGroups, so a plain comparison will do.
  if (GroupsOfUser(fUser) != fNow) return OutcomeOf(kChangedSinceError);
  int16_t user = fUser;
  const Outcome outcome = OutcomeOf(StoreUser(
      user, [](UserRecord&) {}, fOther));
  if (outcome == kDone) std::swap(fNow, fOther);
  return outcome;
}

}  // namespace

bool EditUser(TextId what, int16_t& user, const std::function<void(UserRecord&)>& change) {
  UserRecord before, after;
  // Both copies are taken inside StoreUser, so before is what was stored and not what the page
  // showed.
  const int16_t error = StoreUser(user, [&](UserRecord& record) {
    before = record;
    change(record);
    after = record;
  });
  if (!Report(error)) return false;
  if (what == kAddUserStepText) {  // taken back it is one that was deleted
    before = after;
    before.state = UserRecord::kDeleted;
  }
  AddStep(what, std::make_unique<UserStep>(user, after, before));
  return true;
}

bool SetPasswordOfUser(int16_t user, PView typed) {
  // The current user's password goes through his own token instead, and the password table is read
  // again afterwards.
  if (user != GetCurrentUserId())
    return Report(StoreUser(
        user, [&](UserRecord& record) { record.password = ScramblePasswordText(typed); }));
  const Counted<VSecurityToken> token = FindUserToken(user, std::nullopt);
  const bool isStored = token && token->ChangePassword(typed);
  if (isStored) ReloadPasswordTable();
  return isStored || Report(kNoSuchUserError);
}

std::vector<int16_t> GroupsOfUser(int16_t user) {
  std::vector<int16_t> numbers;
  const auto tables = CurrentUserTables();
  if (!tables) return numbers;
  for (const NamedNumber& group : ListGroups(*tables)) {
    const std::vector<int16_t>& members = tables->Group(GroupOfNumber(group.number))->members;
    if (std::ranges::find(members, user) != members.end()) numbers.push_back(group.number);
  }
  return numbers;
}

bool EditGroupsOfUser(int16_t user, const std::vector<int16_t>& shown,
                      const std::vector<int16_t>& groups) {
  if (!Report(UpdateUserTables())) return false;
  // Read after the update, so the choice made on the page is merged with the groups the user has
  // now.
  std::vector<int16_t> before = GroupsOfUser(user);
  if (!Report(StoreUser(
          user, [](UserRecord&) {}, MergeRows(shown, groups, before))))
    return false;
  // GroupsOfUser is asked again, since after the merge the result can differ from groups.
  AddStep(kChangeUserStepText,
          std::make_unique<MembershipStep>(user, GroupsOfUser(user), std::move(before)));
  return true;
}

bool EditGroup(TextId what, int16_t& group, const std::function<void(UserGroup&)>& change) {
  UserGroup before, after;
  const int16_t error = StoreGroup(group, [&](UserGroup& stored) {
    before = stored;
    change(stored);
    after = stored;
  });
  if (!Report(error)) return false;
  if (what != kAddGroupStepText)  // groups keep their numbers, so they stay
    AddStep(what, std::make_unique<GroupStep>(group, std::move(after), std::move(before)));
  return true;
}

bool DeleteDesignedUser(int16_t user) {
  UserRecord before;
  // The record has to be read first: afterwards the undo step would have nothing to put back.
  if (!ReadUserRecord(user, before) || !Report(DeleteUserAndToken(user))) return false;
  UserRecord after = before;
  after.state = UserRecord::kDeleted;
  AddStep(kDeleteUserStepText, std::make_unique<UserStep>(user, after, before));
  return true;
}

bool ReplaceAllUsers(std::string_view block) {
  // Nothing is loaded unless the old users could be saved, as the step needs them.
  const OwnedHandle before = SaveUsersAndGroups();
  if (!before || !Report(LoadUsersAndGroups(block))) return false;
  AddStep(kLoadUsersStepText,
          std::make_unique<AllUsersStep>(std::string(BytesOfHandle(before.get()))));
  return true;
}

}  // namespace zv
