/*
 * Keeps the users and groups of the open database as a snapshot, and exchanges them with the
 * server. LoadTables puts a new UserTables object in place of the old one, so whoever holds a
 * pointer from CurrentUserTables goes on with consistent, if older, tables. Before loading,
 * RefreshPasswordTableIfStale and UpdateUserTables compare the server's stamp with that of the
 * snapshot. Writing goes to the server alone and doesn't touch the snapshot, so a load has to
 * follow before the change is seen here.
 */
#include "users/access/user_tables.h"

#include <algorithm>
#include <cstdlib>

#include "data/pseudores/pseudo_res_manager.h"
#include "net/link/language_host.h"
#include "net/link/request_link.h"
#include "platform/base/clock.h"
#include "resources/users/access.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "users/access/password_module.h"

namespace zv {
namespace {

constexpr int16_t kSecondTableBase = 10;   // user -(n + 10) is the n-th of the second table
constexpr int32_t kCheckInterval = 36000;  // ticks

struct {
  std::shared_ptr<const UserTables> tables;
  uint32_t lastCheck = 0;    // ticks
  uint32_t seenChanges = 0;  // gResourceChanges then
} gUsers;

// A slot takes N + 1 bytes, the length and room for N characters, however short the text is.
template <int N>
PStr<N> ReadSlot(ByteReader& bytes) {
  return PStr<N>(PView(bytes.PStringSlot(N + 1)));
}

// The sides are read one by one, so that the reader's byte order is turned into the big-endian one
// of the record.
beRect ReadRect(ByteReader& bytes) {
  beRect rect;
  for (be16* side : {&rect.top, &rect.left, &rect.bottom, &rect.right}) *side = bytes.S16();
  return rect;
}

// Older servers have shorter names of start-up methods.
UserRecord ReadUser(ByteReader& bytes, bool isOldForm) {
  UserRecord user{};
  user.state = bytes.S32();
  user.name = ReadSlot<31>(bytes);
  user.password = ReadSlot<15>(bytes);
  // The shorter slot of the old form is widened, so the rest of the program knows one kind of
  // record.
  user.startupMethod = isOldForm ? PStr<31>(ReadSlot<15>(bytes)) : ReadSlot<31>(bytes);
  user.mainWindow = ReadRect(bytes);
  user.tableWindow = ReadRect(bytes);
  user.loginCount = bytes.S16();
  for (be16& part : user.lastLogin) part = bytes.S16();
  user.defaultOwner = bytes.S32();
  return user;
}

// Each is preceded by its member count, which it holds itself, too.
UserGroup ReadGroup(ByteReader& bytes) {
  UserGroup group;
  bytes.S16();
  group.name = ReadSlot<31>(bytes);
  const int16_t count = bytes.S16();
  group.owner = bytes.S16();
  // The count is checked against what is left of the reply before any member is read.
  if (!bytes.Expect(count, sizeof(int16_t))) return group;
  for (int16_t i = 0; i < count; ++i) group.members.push_back(bytes.S16());
  return group;
}

std::string WriteGroups(const std::vector<UserGroup>& groups) {
  ByteWriter bytes;
  // No numbers are written: a group's number is its place. Groups must therefore keep their order,
  // and leaving one out would renumber those behind it.
  bytes.U16(static_cast<uint16_t>(groups.size()));
  for (const UserGroup& group : groups) {
    const auto count = static_cast<uint16_t>(group.members.size());
    bytes.U16(count);
    bytes.Put(group.name);
    bytes.U16(count);
    bytes.U16(static_cast<uint16_t>(group.owner));
    for (const int16_t member : group.members) bytes.U16(static_cast<uint16_t>(member));
  }
  return std::string(bytes.View());
}

// Reached through ReloadPasswordTable alone; UpdateUserTables hands its error to the caller
// instead.
void ReportFailedLoad(int16_t error) {
  constexpr int16_t kUsersCantBeRead = 7;
  gLanguageHost.ReportError(kUsersCantBeRead, error);
  StopFlag() = true;
}

int16_t LoadTables() {
  const be16 body(2);
  // If the count is 7 here and 8 when the reply arrives, 7 is what gets noted, and the next
  // refresh asks the server again.
  const uint32_t changes = gResourceChanges;  // the reply may be older than what comes meanwhile
  const ServerReply reply = sendxrequest(req_getlistusers, BytesOf(body));
  if (!reply.HasBody()) return kPseudoResNotFound;
  std::shared_ptr<const UserTables> tables = UserTables::Read(reply.Reader(ServerByteOrder()));
  if (!tables) return kNoReplyError;
  // Reached only with tables that were read whole; after an error the former ones stay in use.
  gUsers = {std::move(tables), TickCount(), changes};
  return 0;
}

// Whether the server has newer tables than those that are known here, if any.
int16_t AskForChanges(bool& isOld) {
  isOld = false;
  // Without tables there is nothing to renew, and that is no error.
  if (!gUsers.tables) return 0;
  // Noted before the request, so a question that fails isn't repeated at each call but after the
  // interval or the next resource change.
  gUsers.lastCheck = TickCount();
  gUsers.seenChanges = gResourceChanges;
  const ServerReply reply = sendxrequest(req_passcount, {});
  if (reply.Error() != 0) return reply.Error();
  if (!reply.HasBody()) return kNoReplyError;
  // The tables are tested again, since they may have been forgotten during the request. Any other
  // stamp counts as newer, not just a higher one.
  isOld = gUsers.tables && reply.Reader().S32() != gUsers.tables->Stamp();
  return 0;
}

UserRecord DefaultUser(TextId name) {
  UserRecord user{};
  user.name = PStr<31>(GetIndexedString(name));
  user.mainWindow = user.tableWindow = Rect{-1, -1, -1, -1};
  return user;
}

ProcessLock gTurn;

// Wildcards in either name must not count.
bool IsSameName(PView a, PView b) { return AreTextsEqual(a, b); }

}  // namespace

bool GroupSet::Has(int16_t group) const {
  const std::vector<bool>& side = group > 0 ? first : second;
  const auto place = static_cast<size_t>(std::abs(int{group}));
  // Group 0 is had by everybody; -2 is looked up as second[1], and a number beyond the table gives
  // false.
  return group == 0 || (place <= side.size() && side[place - 1]);
}

std::shared_ptr<const UserTables> UserTables::Read(ByteReader reply) {
  auto tables = std::make_shared<UserTables>();
  tables->fStamp = reply.S32();
  const bool isWhole = ReadSide(reply, tables->fFirst) && ReadSide(reply, tables->fSecond);
  return isWhole ? tables : nullptr;
}

bool UserTables::ReadSide(ByteReader& reply, Side& side) {
  constexpr uint16_t kCurrentForm = 0xA0A0;
  constexpr size_t kOldUserSize = 96;
  const uint16_t first = reply.U16();
  // The old form starts with the user count itself. The mark can't be mistaken for one, since
  // 0xA0A0 read as a signed count would be -24416.
  const bool isOldForm = first != kCurrentForm;
  const int16_t users = isOldForm ? static_cast<int16_t>(first) : reply.S16();
  const int16_t groups = reply.S16();
  if (!reply.Expect(users, isOldForm ? kOldUserSize : sizeof(UserRecord))) return false;
  for (int16_t i = 0; i < users; ++i) side.users.push_back(ReadUser(reply, isOldForm));
  // Groups vary in length, so unlike the users they can't be checked in advance; the loop stops as
  // soon as the reply runs out. A negative count skips it and is refused below.
  for (int16_t i = 0; i < groups && reply.Ok(); ++i) side.groups.push_back(ReadGroup(reply));
  return reply.Ok() && groups >= 0;
}

// User -12 has place 12 - 10 = 2 and is users[1]; 0 and -1 to -10 give no valid place and so null.
// The pointer lives as long as these tables, so the caller must hold on to them.
const UserRecord* UserTables::User(int16_t id) const {
  const std::vector<UserRecord>& users = id > 0 ? fFirst.users : fSecond.users;
  const int place = id > 0 ? id : -id - kSecondTableBase;
  return place > 0 && place <= std::ssize(users) ? &users[place - 1] : nullptr;
}

std::vector<int16_t> UserTables::LivingUsers() const {
  std::vector<int16_t> ids;
  for (int16_t i = 1; i <= std::ssize(fFirst.users); ++i) ids.push_back(i);
  for (int16_t i = 1; i <= std::ssize(fSecond.users); ++i)
    ids.push_back(static_cast<int16_t>(-(i + kSecondTableBase)));
  std::erase_if(ids, [this](int16_t id) { return User(id)->IsDeleted(); });
  return ids;
}

int16_t UserTables::FindIdByName(PView name) const {
  // The first table comes first, so it wins if a name fits users in both.
  for (const int16_t id : LivingUsers()) {
    if (IsSameName(User(id)->name, name)) return id;
  }
  return kNoUser;
}

// Deleted users leave their names free, and `exceptUser` lets a user keep his own.
bool UserTables::IsUserNameUnique(PView name, int16_t exceptUser) const {
  return std::ranges::none_of(
      LivingUsers(), [&](int16_t id) { return id != exceptUser && User(id)->name == name; });
}

const UserGroup* UserTables::Group(int16_t group) const {
  const std::vector<UserGroup>& groups = group > 0 ? fFirst.groups : fSecond.groups;
  const int place = std::abs(int{group});
  return place > 0 && place <= std::ssize(groups) ? &groups[place - 1] : nullptr;
}

// Membership counts through nested groups, too: if group 2 contains user 5 and group 1 contains
// 15002, user 5 has both.
GroupSet UserTables::GroupsOf(int16_t user) const {
  const GroupSet none{std::vector<bool>(fFirst.groups.size()),
                      std::vector<bool>(fSecond.groups.size())};
  GroupSet groups = none;
  for (size_t i = 0; i < groups.first.size(); ++i) {
    // Must be empty for each group: marks left from an earlier walk would cut this one short and
    // hide a membership.
    GroupSet visited = none;
    groups.first[i] =
        IsMemberRecursive(user, static_cast<int16_t>(kGroupMemberBase + i + 1), visited);
  }
  for (size_t i = 0; i < groups.second.size(); ++i) {
    GroupSet visited = none;
    groups.second[i] =
        IsMemberRecursive(user, static_cast<int16_t>(-kGroupMemberBase - i - 1), visited);
  }
  return groups;
}

// Groups may contain each other in circles.
bool UserTables::IsMemberRecursive(int16_t user, int16_t member, GroupSet& visited) const {
  // Up to 15000 either way the number is a user's, and the walk ends with a comparison.
  if (std::abs(int{member}) <= kGroupMemberBase) return member == user;
  const auto number =
      static_cast<int16_t>(member > 0 ? member - kGroupMemberBase : member + kGroupMemberBase);
  const UserGroup* group = Group(number);
  // A group seen before on this walk adds nothing new, which ends circles. The test for a missing
  // group also makes the index in the next line valid.
  if (!group || visited.Has(number)) return false;
  (number > 0 ? visited.first : visited.second)[std::abs(int{number}) - 1] = true;
  return std::ranges::any_of(
      group->members, [&](int16_t inner) { return IsMemberRecursive(user, inner, visited); });
}

std::shared_ptr<const UserTables> CurrentUserTables() { return gUsers.tables; }

bool IsUserOrGroupDeleted(int16_t user) {
  if (IsPasswordModuleActive()) return false;  // the server knows users that the tables lack
  const UserRecord* record = gUsers.tables ? gUsers.tables->User(user) : nullptr;
  // Without tables or without a record the user counts as deleted, too.
  return !record || record->IsDeleted();
}

bool ReloadPasswordTable() {
  const int16_t error = LoadTables();
  if (error != 0) ReportFailedLoad(error);
  return error == 0;
}

void RefreshPasswordTableIfStale(bool force) {
  // The unsigned difference stays right when the tick counter wraps: from 0xFFFFFFF0 to 0x10 it is
  // 32.
  const auto passed = static_cast<int32_t>(TickCount() - gUsers.lastCheck);
  const bool hasNews = gUsers.seenChanges != gResourceChanges;
  bool isOld = false;
  if (!force && !hasNews && std::abs(passed) <= kCheckInterval) return;
  // If the question itself fails, nothing is reported and the known tables go on being used.
  if (AskForChanges(isOld) == 0 && isOld) ReloadPasswordTable();
}

int16_t UpdateUserTables() {
  bool isOld = false;
  const int16_t error = AskForChanges(isOld);
  return error == 0 && isOld ? LoadTables() : error;
}

void ForgetUserTables() { gUsers = {}; }

void AllocateUserGroupTables() {
  // Does nothing unless tables are loaded and empty, so existing users get no second pair.
  if (!gUsers.tables || !gUsers.tables->IsEmpty()) return;
  WriteUserRecord(kNewUser, DefaultUser(kDesignerText));
  WriteUserRecord(kNewUser, DefaultUser(kAdministratorText));
  ReloadPasswordTable();
}

UsersTurn::UsersTurn() : fIsHeld(gTurn.Take()) {}

UsersTurn::~UsersTurn() {
  // Without the test, an object that failed to get the turn would give away somebody else's.
  if (fIsHeld) gTurn.Give();
}

bool ReadUserRecord(int16_t user, UserRecord& record) {
  const be16 body(user);
  const ServerReply reply = sendxrequest(req_lispass, BytesOf(body));
  // A reply too short for a whole record means failure and leaves `record` as it was.
  if (reply.Bytes().size() < sizeof record) return false;
  record = reply.Reader().Get<UserRecord>();
  return true;
}

bool ChangeUserRecord(int16_t user, const std::function<bool(UserRecord&)>& change) {
  const UsersTurn turn;
  UserRecord record;
  // The steps run in this order and stop at the first that fails, so nothing is written when
  // `change` answers false.
  return turn.IsHeld() && ReadUserRecord(user, record) && change(record) &&
         WriteUserRecord(user, record);
}

bool WriteUserRecord(int16_t user, const UserRecord& record) {
  const struct {
    UserRecord record;
    be16 user;
  } body{record, be16(user)};
  return sendxrequest(req_ecrispass, BytesOf(body)).Error() == 0;
}

bool WriteGroupTables(const std::vector<UserGroup>& first, const std::vector<UserGroup>& second) {
  // The second table is sent only after the first is stored. If the second fails, the first
  // remains changed on the server.
  return sendxrequest(req_ecrisgroups, WriteGroups(first)).Error() == 0 &&
         sendxrequest(req_ecrisgroupsu, WriteGroups(second)).Error() == 0;
}

}  // namespace zv
