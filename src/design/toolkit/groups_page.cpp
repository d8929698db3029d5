/*
 * Runs the page where user groups are listed, made, renamed and given an owner and members, and
 * where all users and groups go to or come from a document. Lists and details are built from
 * CurrentUserTables, while changes to a group go through EditGroup. ShowDetails remembers the
 * owners and members it has put on the screen, and TakeDetail reads the user's choice against
 * them. It must therefore have run for the selected group before a detail is taken.
 */
#include <algorithm>

#include "data/structure/chooser_names.h"
#include "design/toolkit/members_list.h"
#include "design/toolkit/named_objects_page.h"
#include "design/toolkit/toolkit_pages.h"
#include "design/toolkit/user_edits.h"
#include "design/toolkit/users_watch.h"
#include "platform/base/text_memory.h"
#include "resources/design/toolkit.h"
#include "shell/user_documents.h"
#include "toolbox/containers/row_merge.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "users/access/access_tests.h"
#include "users/access/users_document.h"

namespace zv {
namespace {

constexpr char kOwner[] = "bat_owner", kExport[] = "bat_bExport", kImport[] = "bat_bImport",
               kNew[] = "bat_bNew", kMembers[] = "bat_members";
constexpr UserDocument kUsersDocument{
    .type = "ZvUG"_4, .readError = 74, .writeError = 76, .isPrivate = true};

class GroupsPage final : public NamedObjectsPage {
 public:
  GroupsPage()
      : NamedObjectsPage({.page = kGroupsPage,
                          .form = "BAT_Dialog_2",
                          .list = "bat_lh_groups",
                          .name = "bat_group_name",
                          .longestName = 31,
                          .nameOfNew = kNewGroupNameText}),
        fMembers(Context()) {}

 private:
  bool HasNews() override { return fWatch.HasNews(); }

  // What is allowed goes by their numbers, so none is ever deleted.
  std::vector<PageObject> ListObjects() override {
    std::vector<PageObject> objects;
    const auto tables = CurrentUserTables();
    if (!tables) return objects;
    const std::vector<NamedNumber> own = ListManageableGroups(*tables);
    for (const NamedNumber& group : ListGroups(*tables)) {
      // Groups that the current user may not manage are listed all the same, only marked as not
      // their own.
      const bool isOwn = std::ranges::find(own, group.number, &NamedNumber::number) != own.end();
      objects.push_back({group.number, group.name, !isOwn, true});
    }
    return objects;
  }

  bool MakeObject(PView name, const PageObject*, int32_t& id) override {
    // The starting value tells EditGroup that a group is to be added, and depends on whether a
    // designer is adding it. The variable is read again afterwards for the id.
    int16_t group = IsCurrentUserDesigner() ? kNewUser : kNewAdministratorsUser;
    const bool isMade =
        EditGroup(kAddGroupStepText, group, [&](UserGroup& made) { made.name = name; });
    id = group;
    return isMade;
  }
  // The number of a group does not depend on its name, so the id is left as it is.
  bool RenameObject(const PageObject& object, PView name, int32_t&) override {
    return Edit(object, [&](UserGroup& group) { group.name = name; });
  }
  bool DeleteObject(const PageObject&) override { return false; }

  // The callback works on the group that EditGroup hands it, not on a copy kept by the page.
  static bool Edit(const PageObject& object, const std::function<void(UserGroup&)>& change) {
    auto group = static_cast<int16_t>(object.id);
    return EditGroup(kChangeGroupStepText, group, change);
  }

  // --- Details ---

  void ShowDetails(const PageObject* object) override {
    // Without tables `group` is null and every list below comes out empty.
    const auto tables = CurrentUserTables();
    const UserGroup* group =
        object && tables ? tables->Group(GroupOfNumber(static_cast<int16_t>(object->id))) : nullptr;
    std::vector<NamedNumber> all;
    if (tables) {
      all = ListUsers(*tables);
      std::ranges::copy(ListGroups(*tables), std::back_inserter(all));
      // Drops numbers that no longer exist, and the selected group itself, so that it is not
      // offered as its own member.
      std::erase_if(all, [&](const NamedNumber& each) {
        return !UserOrGroupExists(*tables, each.number) || (object && each.number == object->id);
      });
    }
    fOwners = {};
    // Only numbers that belong to no group, which means users, can be chosen as owner.
    for (const NamedNumber& each : all)
      if (GroupOfNumber(each.number) == 0) fOwners.Add(each.name, each.number);
    fOwners.SelectNumber(group ? group->owner : int16_t{0});
    OwnedValue names;
    // The dialog gets a copy, because fOwners has to stay intact for TakeDetail to turn a row back
    // into a number.
    DuplicateValue(fOwners.names, names);
    DefineDialogVariable(Context(), kOwner, std::move(names), true);
    // Filled in the order of `all`, not in that of the group's own list. TakeDetail compares it
    // with the marked rows to see whether anything has changed.
    fShown.clear();
    for (const NamedNumber& each : all)
      if (group && std::ranges::find(group->members, each.number) != group->members.end())
        fShown.push_back(each.number);
    fMembers.Show(group ? all : std::vector<NamedNumber>(), fShown);
    for (const char* part : {kOwner, kMembers}) EnableObject(part, object && !object->isFixed);
    EnableObject(kNew, IsCurrentUserDesignerOrAdmin());
    for (const char* button : {kExport, kImport}) EnableObject(button, IsCurrentUserDesigner());
  }

  bool TakeDetail(const PageObject& object, PView variable) override {
    if (object.isFixed && !MembersList::IsFor(variable)) return true;
    if (DialogNameEquals(variable, kOwner)) {
      // Row 3 is place 2. Row 0 wraps around to a huge number and is refused by the test below.
      const auto place = static_cast<size_t>(GetDialogNumVariable(Context(), kOwner)) - 1;
      if (place >= fOwners.numbers.size()) return true;
      return Edit(object, [&](UserGroup& group) { group.owner = fOwners.numbers[place]; });
    }
    if (!MembersList::IsFor(variable)) return true;
    const std::vector<int16_t> marked = fMembers.GetMarked();
    if (marked == fShown) return true;
    // The merge gets the members as shown, as marked now and as the group holds them at the moment
    // of the edit, so that changes by others in between can be told from those made here.
    const bool isStored = Edit(object, [&](UserGroup& group) {
      group.members = MergeRows(fShown, marked, group.members);  // others may have changed them
    });
    // Also after a failed edit: the marks and fShown then follow what is really stored.
    ShowDetails(GetSelected());
    return isStored;
  }

  // --- All of them, in a document ---

  int32_t HandleHit(DialogHit& hit) override {
    // The buttons act before the base class handles the hit, which it gets in any case.
    if (!hit.ended && IsHitObject(kExport)) Export();
    if (!hit.ended && IsHitObject(kImport)) Import();
    return NamedObjectsPage::HandleHit(hit);
  }

  static void Export() {
    const OwnedHandle users = SaveUsersAndGroups();
    PStr<63> name(TextOf(kUsersAndGroupsText));
    if (users) WriteUserDocument(kUsersDocument, name, BytesOfHandle(users.get()));
  }

  void Import() {
    // The answer tells only whether the bytes hold users. Declining the question also returns
    // true, so a document that was read but not used still counts as read.
    const bool isRead = ReadUserDocument(kUsersDocument, [this](std::string_view bytes) {
      if (!HoldsUsers(bytes)) return false;
      if (AlertDanger(GetWindow(), kAskReplaceUsersText)) std::ignore = ReplaceAllUsers(bytes);
      return true;
    });
    if (isRead) Refill();
  }

  MembersList fMembers;
  std::vector<int16_t> fShown;  // members of the selected group
  // Names and numbers run in parallel: row n of the kOwner list is numbers[n - 1].
  NameChoice fOwners;
  UsersWatch fWatch;
};

}  // namespace

std::unique_ptr<ToolKitWindow> MakeGroupsPage() { return std::make_unique<GroupsPage>(); }

}  // namespace zv
