/*
 * Saves the administrator's users and groups into a scrambled block and loads it again, with
 * servers of either byte order. SetUp makes the user Bob, who gets number -11, and the group
 * Sales, number -1, and keeps the saved block for the tests. They unscramble it to look at its
 * layout, load it over changed tables, and see that rights do not pass to a newcomer. The last
 * test asks an external token of the designer instead.
 */
#include "users/access/users_document.h"

#include "platform/base/text_memory.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "toolbox/core/password_scrambling.h"
#include "users/access/external_token.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

class UsersDocumentTest : public StructureResourcesTest {
 protected:
  void SetUp() override {
    StructureResourcesTest::SetUp();
    ASSERT_TRUE(ReloadPasswordTable());
    AddUser("Bob");
    ASSERT_TRUE(WriteGroupTables({}, {{.name = "Sales", .owner = 2, .members = {-11, 1}}}));
    fSaved = BytesOfHandle(SaveUsersAndGroups().get());
  }
  void TearDown() override {
    // The kept tables are dropped before the base class takes down what they were read from.
    ForgetUserTables();
    StructureResourcesTest::TearDown();
  }

  static void AddUser(PView name) {
    UserRecord user{};
    user.name = name;
    // 258 is 0x0102. Its two bytes differ, so a wrong order would show, as 513 in two bytes.
    user.loginCount = 258;
    ASSERT_TRUE(WriteUserRecord(kNewAdministratorsUser, user));
  }

  std::string fSaved;
};

INSTANTIATE_TEST_SUITE_P(Servers, UsersDocumentTest,
                         testing::Values(std::vector<std::string>{},
                                         std::vector<std::string>{"--order=little"}),
                         [](const auto& info) {
                           return info.param.empty() ? "Ours" : "OtherOrder";
                         });

TEST_P(UsersDocumentTest, IsTheSameFromServersOfBothOrders) {
  EXPECT_TRUE(HoldsUsers(fSaved));
  std::string plain = fSaved;
  // The same call that scrambles a block makes it plain again.
  ScramblePasswordBlock(plain);
  ByteReader block(plain);
  for (const int number : {0xA0A0, 1, 1}) EXPECT_EQ(block.U16(), number);
  const auto user = block.Get<UserRecord>();
  EXPECT_EQ(user.name, "Bob");
  EXPECT_EQ(user.loginCount, 258);
  // The group follows the user and begins with the count of its members, -11 and 1.
  EXPECT_EQ(block.U16(), 2);

  // With the groups emptied first, group -1 can only come from the saved block.
  ASSERT_TRUE(WriteGroupTables({}, {}));
  ASSERT_EQ(LoadUsersAndGroups(fSaved), 0);
  const auto tables = CurrentUserTables();
  ASSERT_TRUE(tables->User(-11) && tables->Group(-1));
  EXPECT_EQ(tables->User(-11)->loginCount, 258);
  EXPECT_EQ(tables->Group(-1)->members, std::vector<int16_t>({-11, 1}));
}

TEST_P(UsersDocumentTest, LeavesTheNumbersOfThoseWhoAreGoneToNobody) {
  AddUser("Ann");
  ASSERT_TRUE(WriteGroupTables({{.name = "Office", .owner = 1, .members = {-12, -11}}}, {}));
  ASSERT_EQ(LoadUsersAndGroups(fSaved), 0);
  // Ann was number -12 in Office and the saved block doesn't know her. Whatever number Eve is
  // given, she must not inherit that place, while Bob keeps his.
  AddUser("Eve");
  ASSERT_TRUE(ReloadPasswordTable());
  const auto tables = CurrentUserTables();
  EXPECT_EQ(tables->FindIdByName("Ann"), kNoUser);
  EXPECT_FALSE(tables->GroupsOf(tables->FindIdByName("Eve")).Has(1));
  EXPECT_TRUE(tables->GroupsOf(tables->FindIdByName("Bob")).Has(1));
}

// The server takes everybody for the designer while he has no password.
TEST_P(UsersDocumentTest, TheDesignerOfAModulePassesForEveryGroup) {
  VSecurityToken_External designer(kDesignerUser);
  EXPECT_TRUE(designer.IsDesigner());
  for (const int16_t group : {0, 1, -1, 7}) EXPECT_TRUE(designer.BelongsToGroup(group)) << group;
}

}  // namespace
}  // namespace zv
