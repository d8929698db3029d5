/*
 * Puts users into groups from pages that may be out of date, and checks that only the differences
 * are applied. EditUser and EditGroup hand the record to a function that changes it, and
 * EditGroupsOfUser takes the groups that a page showed and those that are wanted.
 */
#include "design/toolkit/user_edits.h"

#include "resources/design/toolkit.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

class UserEditsTest : public StructureResourcesTest {};

// Two people put a user into groups, each on a page that doesn't show what the other has done.
TEST_P(UserEditsTest, GroupsThatSomebodyElseHasAddedMeanwhileStay) {
  ReloadPasswordTable();
  // With kNewUser a new record is made, and its number is written back to the variable. Groups use
  // the same value.
  int16_t user = kNewUser, mine = kNewUser, theirs = kNewUser;
  ASSERT_TRUE(EditUser(kAddUserStepText, user, [](UserRecord& record) { record.name = "Ann"; }));
  ASSERT_TRUE(EditGroup(kAddGroupStepText, mine, [](UserGroup& group) { group.name = "Office"; }));
  ASSERT_TRUE(EditGroup(kAddGroupStepText, theirs, [](UserGroup& group) { group.name = "Shop"; }));
  ASSERT_TRUE(EditGroupsOfUser(user, {}, {theirs}));
  // This page still shows no groups, although the user is in one by now. Only the difference
  // counts, so mine is added and theirs stays.
  ASSERT_TRUE(EditGroupsOfUser(user, {}, {mine}));
  EXPECT_EQ(GroupsOfUser(user), (std::vector{mine, theirs}));
  // Here mine was shown and is no longer wanted, so the user leaves that group.
  ASSERT_TRUE(EditGroupsOfUser(user, {mine, theirs}, {theirs}));
  EXPECT_EQ(GroupsOfUser(user), std::vector{theirs});
}

// The deletion may be taken back.
TEST_P(UserEditsTest, DeletedUsersStayInGroupsThatChange) {
  ReloadPasswordTable();
  int16_t user = kNewUser, group = kNewUser;
  ASSERT_TRUE(EditUser(kAddUserStepText, user, [](UserRecord& record) { record.name = "Bob"; }));
  ASSERT_TRUE(EditGroup(kAddGroupStepText, group, [](UserGroup& one) { one.name = "Sales"; }));
  ASSERT_TRUE(EditGroupsOfUser(user, {}, {group}));
  ASSERT_TRUE(DeleteDesignedUser(user));
  // The variable holds a number by now, so this call renames the existing group, whatever the step
  // text says.
  ASSERT_TRUE(EditGroup(kAddGroupStepText, group, [](UserGroup& one) { one.name = "Sellers"; }));
  std::vector<int16_t> members;
  // The edit changes nothing and serves to read the members, among whom the deleted user must
  // still be.
  ASSERT_TRUE(EditGroup(kAddGroupStepText, group, [&](UserGroup& one) { members = one.members; }));
  EXPECT_EQ(members, std::vector{user});
}

INSTANTIATE_TEST_SUITE_P(Server, UserEditsTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
