/*
 * Builds replies of the server byte by byte and reads them into user tables. A reply holds a stamp
 * and then two sides, each with its counts, users and groups. The first side's users and groups
 * count up from 1, the second side's users go down from -11 and its groups from -1. The tests look
 * up names, follow groups within groups, read an older layout and cut the reply short.
 */
#include "users/access/user_tables.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace zv {
namespace {

constexpr uint16_t kMarker = 0xA0A0;

// The two forms differ in the room for the start method, 15 characters in the old one and 31 in
// the new. The last number, 7, comes back as the default owner.
void PutUser(ByteWriter& bytes, PView name, bool isOldForm = false, int32_t state = 0) {
  bytes.U32(static_cast<uint32_t>(state));
  bytes.Put(PStr<31>(name));
  bytes.Put(PStr<15>("secret"));
  if (isOldForm) {
    bytes.Put(PStr<15>("start"));
  } else {
    bytes.Put(PStr<31>("start"));
  }
  for (int i = 0; i < 12; ++i) bytes.U16(0);
  bytes.U32(7);
}

void PutGroup(ByteWriter& bytes, std::initializer_list<int> members) {
  bytes.U16(static_cast<uint16_t>(members.size()));
  bytes.Put(PStr<31>("group"));
  bytes.U16(static_cast<uint16_t>(members.size()));
  bytes.U16(1);
  for (const int member : members) bytes.U16(static_cast<uint16_t>(member));
}

std::string SampleReply() {
  ByteWriter bytes;
  bytes.U32(55);
  for (const uint16_t number : {kMarker, uint16_t{4}, uint16_t{4}}) bytes.U16(number);
  PutUser(bytes, "Designer");
  PutUser(bytes, "Administrator");
  PutUser(bytes, "Ann@");
  PutUser(bytes, "Bob", false, UserRecord::kDeleted);
  // Members from 15001 up stand for groups, so 15003 is group 3, and -15001 is group -1.
  PutGroup(bytes, {3});
  PutGroup(bytes, {15003, 15001});  // 2 and 3 contain each other
  PutGroup(bytes, {15002});
  PutGroup(bytes, {-15001});
  for (const uint16_t number : {kMarker, uint16_t{1}, uint16_t{1}}) bytes.U16(number);
  PutUser(bytes, "Cid");
  PutGroup(bytes, {-11});
  return std::string(bytes.View());
}

TEST(UserTablesTest, KnowUsersAndTheirGroups) {
  // The string lives only until the end of this statement, so the tables can't lean on its bytes
  // afterwards.
  const auto tables = UserTables::Read(ByteReader(SampleReply()));
  ASSERT_TRUE(tables);
  EXPECT_EQ(tables->Stamp(), 55);
  EXPECT_TRUE(tables->NeedsPasswords());
  EXPECT_EQ(tables->LivingUsers(), std::vector<int16_t>({1, 2, 3, -11}));
  EXPECT_TRUE(tables->User(4)->IsDeleted());
  EXPECT_EQ(tables->User(-11)->name, "Cid");
  for (const int16_t nobody : {0, 5, -1, -10, -12}) EXPECT_EQ(tables->User(nobody), nullptr);

  // User 3 is in group 1, which is in 2, which is in 3. User -11 is in -1 and through it in 4. The
  // ring of 2 and 3 must not keep the search going.
  struct {
    int16_t user;
    std::vector<int16_t> groups;
  } const cases[] = {{3, {1, 2, 3}}, {-11, {4, -1}}, {2, {}}};
  for (const auto& test : cases) {
    const GroupSet groups = tables->GroupsOf(test.user);
    EXPECT_TRUE(groups.Has(0));
    for (const int16_t group : {1, 2, 3, 4, 5, -1, -2}) {
      EXPECT_EQ(groups.Has(group), std::ranges::count(test.groups, group) > 0)
          << test.user << " in " << group;
    }
  }
}

// A name with a wildcard must not log in as somebody else.
TEST(UserTablesTest, FindUsersByTheirWholeNames) {
  const auto tables = UserTables::Read(ByteReader(SampleReply()));
  EXPECT_EQ(tables->FindIdByName("cid"), -11);
  // "Annabel" would fit the stored name "Ann@" if that were taken as a pattern, and Bob is
  // deleted.
  for (PView name : {"@", "Des@", "Ann", "Annabel", "Bob", ""})
    EXPECT_EQ(tables->FindIdByName(name), kNoUser) << name;
  EXPECT_TRUE(tables->IsUserNameUnique("Bob", kNoUser));
  EXPECT_FALSE(tables->IsUserNameUnique("Cid", 3));
}

TEST(UserTablesTest, ReadTheOldForm) {
  // The old form has no marker before the counts. A wrong length for the start method would shift
  // what follows, including the owner 7 of the second side.
  ByteWriter bytes;
  bytes.U32(1);
  for (int side = 0; side < 2; ++side) {
    bytes.U16(1);
    bytes.U16(0);
    PutUser(bytes, "Designer", true);
  }
  const auto tables = UserTables::Read(ByteReader(bytes.View()));
  ASSERT_TRUE(tables);
  EXPECT_EQ(tables->User(1)->startupMethod, "start");
  EXPECT_EQ(tables->User(-11)->defaultOwner, 7);
}

TEST(UserTablesTest, RefuseDamagedReplies) {
  const std::string reply = SampleReply();
  for (size_t length = 0; length < reply.size(); length += 3)
    EXPECT_EQ(UserTables::Read(ByteReader(reply.data(), length)), nullptr) << length;
}

}  // namespace
}  // namespace zv
