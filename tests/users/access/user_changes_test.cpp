/*
 * Checks that changes to users and groups start from what the server holds now, not from tables
 * read earlier. One test makes the kept tables stale, lets the server refuse a request and expects
 * the store to fail without writing. The other lets a second program change a group and asks a
 * token that was made before. Both rely on SetUp having read the tables.
 */
#include "users/access/user_changes.h"

#include "tests/data/pseudores/structure_fixture.h"
#include "users/access/security_token.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

class UserChangesTest : public StructureResourcesTest {
 protected:
  void SetUp() override {
    StructureResourcesTest::SetUp();
    ASSERT_TRUE(ReloadPasswordTable());
  }
  void TearDown() override {
    ForgetUserTables();
    StructureResourcesTest::TearDown();
  }
};

INSTANTIATE_TEST_SUITE_P(Server, UserChangesTest, testing::Values(std::vector<std::string>{}));

TEST_P(UserChangesTest, NobodyGetsRightsBackFromOldTables) {
  const UserGroup office{.name = "Office", .owner = 1, .members = {}},
      managers{.name = "Managers", .owner = 1, .members = {2}};
  UserGroup empty = managers;
  empty.members = {};
  ASSERT_TRUE(WriteGroupTables({office, managers}, {}));
  int16_t group = NumberOfGroup(1), user = 2;
  const auto rename = [](UserGroup& changed) { changed.name = "Shop"; };
  // 78 tells whether something has changed, 74 what it is.
  for (const char* refused : {"78 -10605", "74 -10605"}) {
    SCOPED_TRACE(refused);
    // Each round puts user 2 back into Managers and reads that, so that the next write leaves the
    // kept tables out of date.
    ASSERT_TRUE(WriteGroupTables({office, managers}, {}) && ReloadPasswordTable());
    ASSERT_TRUE(WriteGroupTables({office, empty}, {}));  // as a colleague does
    server.Refuse(refused);
    EXPECT_NE(StoreGroup(group, rename), 0);
    // The record stays as it is, but the list names group 2. Had it been stored, the check for
    // empty members below would fail.
    EXPECT_NE(StoreUser(
                  user, [](UserRecord&) {}, std::vector{NumberOfGroup(1), NumberOfGroup(2)}),
              0);
    server.Refuse("");
    ASSERT_TRUE(ReloadPasswordTable());
    EXPECT_TRUE(CurrentUserTables()->Group(2)->members.empty());
    EXPECT_EQ(CurrentUserTables()->Group(1)->name, "Office");
  }
  EXPECT_EQ(StoreGroup(group, rename), 0);
}

// The server tells of them with its next reply.
TEST_P(UserChangesTest, AnotherAdministratorsChangesCountAtOnce) {
  Disconnect();
  const OtherProgram other(
      *this, {[] {
                EXPECT_TRUE(
                    WriteGroupTables({{.name = "Office", .owner = 1, .members = {2}}}, {}));
              },
              [] { EXPECT_TRUE(WriteGroupTables({{.name = "Office", .owner = 1}}, {})); }});
  Connect();
  LogIn();
  ASSERT_TRUE(ReloadPasswordTable());
  const Counted<VSecurityToken> user(new VSecurityToken_Zv(2));
  UserRecord record;
  for (const bool isMember : {true, false}) {
    EXPECT_NE(user->BelongsToGroup(1), isMember);
    other.DoNext();
    // The record itself is not looked at. The request is made for its reply, after which the same
    // token must answer differently without a reload.
    EXPECT_TRUE(ReadUserRecord(2, record));
    EXPECT_EQ(user->BelongsToGroup(1), isMember);
  }
}

}  // namespace
}  // namespace zv
