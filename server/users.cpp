/*
 * Keeps the users and groups of two sides, designers and administrators, in memory and in the
 * store. A place in a table gives the number that others refer to, so deleted users stay as
 * records and places don't move. Changes are made on a copy of one side's tables and handed to
 * Save, which writes them, raises the stamp and only then puts them in place; counting a login is
 * the exception and touches a single record. Passwords arrive scrambled and are kept as hashes
 * beside the records, which hold no more than a mark. Whole sides travel as blocks, which SetBlock
 * merges with the present tables by name, giving members and owners their numbers here.
 */
#include "server/users.h"

#include <crypt.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>
#include <stdexcept>

#include "platform/base/clock.h"
#include "platform/files/date_time.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

// Begins a block of the present form. The old form begins with the count of users instead, so
// ReadBlock would misread an old block of exactly 41120 users.
constexpr uint16_t kBlockMarker = 0xA0A0;
constexpr int kFirstAdministratorsID = 11;  // negated
constexpr size_t kNameWidth = 32;
// Since it isn't empty, IsPassword doesn't take it for a missing password, and crypt_r doesn't
// return it as the hash of anything.
constexpr char kNoPassword[] = "*";  // is right: not even an empty one

// Place 0 is user 1 among the designers and -11 among the administrators, place 2 is 3 or -13.
// TablesOf goes the other way, and both must change together.
int16_t NumberOfUser(Users::Side side, size_t place) {
  return int16_t(side == Users::kDesigners ? int(place) + 1 : -int(place) - kFirstAdministratorsID);
}

// Unlike users, the administrators' groups begin right at -1, so place 2 is group 3 or -3.
int16_t NumberOfGroup(Users::Side side, size_t place) {
  return int16_t(side == Users::kDesigners ? int(place) + 1 : -int(place) - 1);
}

bool IsOfSide(Users::Side side, int16_t number) {
  // 0 counts as the administrators' side.
  return (number > 0) == (side == Users::kDesigners);
}

bool IsChief(int16_t user) { return user == kDesignerUser || user == kAdministratorUser; }

// Among the members of a group, and back. 0: none, or a user.
int16_t AsMember(int16_t group) {
  // Group 3 becomes kGroupMemberBase + 3 and group -3 becomes -kGroupMemberBase - 3, so that users
  // and groups can share one list of members without being confused.
  const int base = group > 0 ? kGroupMemberBase : group < 0 ? -kGroupMemberBase : 0;
  return int16_t(group + base);
}
int16_t GroupOfMember(int16_t member) {
  const bool isGroup = std::abs(member) > kGroupMemberBase;
  return isGroup ? int16_t(member > 0 ? member - kGroupMemberBase : member + kGroupMemberBase) : 0;
}

struct GroupHeader {
  uint8_t name[kNameWidth];
  be16 memberCount;
  be16 owner;
};
static_assert(sizeof(GroupHeader) == 36);

// Clients may have sent a length that leads out of the field.
template <int N>
std::string_view TextOf(const PStr<N>& field) {
  return ByteReader(field.bytes, sizeof field.bytes).PString();
}

// Two of the same name, so that PlaceOf can search users and groups alike.
std::string_view NameOf(const UserRecord& user) { return TextOf(user.name); }
std::string_view NameOf(const Group& group) { return group.name; }

// The place of the newest one with this name, or the next that is free.
size_t PlaceOf(const auto& items, std::string_view name) {
  // Compared by key, as everywhere here, so names with the same key are one name. Deleted users
  // are found as well, which lets SetBlock give them their old number again.
  const std::string key = TextKey(name);
  for (size_t place = items.size(); place > 0; --place)
    if (TextKey(NameOf(items[place - 1])) == key) return place - 1;
  return items.size();
}

std::string HashOf(const std::string& password) {
  char settings[CRYPT_GENSALT_OUTPUT_SIZE];
  crypt_data data{};
  // Without random bytes of its own, crypt_gensalt_rn fetches some, so two users with the same
  // password get different hashes.
  const char* hash = crypt_gensalt_rn("$6$", 0, nullptr, 0, settings, sizeof settings)
                         ? crypt_r(password.c_str(), settings, &data)
                         : nullptr;
  // crypt_r may report failure by a text that begins with an asterisk instead of null. Throwing
  // here keeps SetUser and SetBlock from saving anything.
  if (!hash || *hash == '*') throw std::runtime_error("a password can't be kept");
  return hash;
}

bool IsHashOf(const std::string& hash, const std::string& password) {
  crypt_data data{};
  // The hash also holds the method and the salt that it was made with, so it serves as the
  // settings for hashing again.
  const char* found = crypt_r(password.c_str(), hash.c_str(), &data);
  return found && hash == found;
}

// With a shorter name of the start-up method.
UserRecord ReadOldUser(ByteReader& reader) {
  // The old field had 16 bytes where there are 32 now. The first 68 bytes are taken as they are,
  // 16 zeros fill the field up to 84, and the rest follows.
  constexpr size_t kMethod = 52, kOldWidth = 16, kBehind = 84;
  static_assert(offsetof(UserRecord, startupMethod) == kMethod);
  static_assert(offsetof(UserRecord, mainWindow) == kBehind);
  ByteWriter user;
  user.Bytes(reader.Bytes(kMethod + kOldWidth));
  user.Zeros(kBehind - user.Size());
  user.Bytes(reader.Bytes(sizeof(UserRecord) - kBehind));
  return ByteReader(user.View()).Get<UserRecord>();
}

bool ReadGroups(ByteReader& reader, int count, std::vector<Group>& groups) {
  for (int i = 0; i < count && reader.Ok(); ++i) {
    const int members = reader.S16();
    Group group;
    group.name = reader.PStringSlot(kNameWidth);
    // The count stands both before and behind the name. If the two differ, the bytes aren't a
    // group.
    if (reader.S16() != members) return false;
    group.owner = reader.S16();
    // Asked for the whole list before the first member is read. On failure the groups read so far
    // stay in the vector, so callers read into tables they can throw away.
    if (!reader.Expect(members, 2)) return false;
    for (int member = 0; member < members; ++member) group.members.push_back(reader.S16());
    groups.push_back(std::move(group));
  }
  return reader.Ok();
}

}  // namespace

// The counterpart of ReadGroups, for the store and for blocks alike. Both must keep the same
// layout, with the count written twice.
void WriteGroup(ByteWriter& out, const Group& group) {
  out.U16(uint16_t(group.members.size()));
  out.PStringSlot(group.name, kNameWidth);
  out.U16(uint16_t(group.members.size()));
  out.U16(uint16_t(group.owner));
  for (const int16_t member : group.members) out.U16(uint16_t(member));
}

UserRecord InOrder(UserRecord user, std::endian order) {
  if (order == std::endian::big) return user;
  // Records are put into replies and blocks as raw bytes, so each number has to be turned by hand.
  // A new number in UserRecord must be added here; texts stay as they are.
  const auto reverse = [](auto& number) { std::reverse(number.b.begin(), number.b.end()); };
  reverse(user.state);
  for (beRect* window : {&user.mainWindow, &user.tableWindow})
    for (be16* edge : {&window->top, &window->left, &window->bottom, &window->right})
      reverse(*edge);
  reverse(user.loginCount);
  for (be16& number : user.lastLogin) reverse(number);
  reverse(user.defaultOwner);
  return user;
}

Users::Users(Store& store, std::string scramblingKey)
    : fStore(store), fKey(std::move(scramblingKey)) {
  std::array<bool, 2> areOld{};
  // The order matters: the place in the vector is what the user's number is made from.
  Rows users = store.Query("SELECT side, data FROM usr ORDER BY side, n");
  while (users.Next()) {
    const size_t side = size_t(users.Int(0)) & 1;
    ByteReader reader(users.Bytes(1));
    fSides[side].users.push_back(reader.Get<UserRecord>());
    fSides[side].hashes.emplace_back(reader.Rest());
    UserRecord& user = fSides[side].users.back();
    // Passwords were once kept as they travel.
    if (fSides[side].hashes.back().empty() && !user.password.IsEmpty()) {
      // There are no earlier hashes to fall back on, so the record's own scrambled password is
      // hashed.
      SetPassword(fSides[side], fSides[side].users.size() - 1, {});
      areOld[side] = true;
    }
  }
  Rows groups = store.Query("SELECT side, data FROM grp ORDER BY side, n");
  while (groups.Next()) {
    ByteReader reader(groups.Bytes(1));
    ReadGroups(reader, 1, fSides[size_t(groups.Int(0)) & 1].groups);
  }
  fStamp = int32_t(
      store.Number("SELECT CAST(v AS INT) FROM meta WHERE k = ?", 1, std::string_view("users")));
  // Waits until groups and stamp are read, too. Save rewrites the groups of the side along with
  // the users and counts on from the stamp, so an earlier call would lose both.
  for (const Side side : {kDesigners, kAdministrators})
    if (areOld[side]) Save(side, fSides[side]);
}

// Nobody can type it.
PStr<15> Users::PasswordMark() const { return Scramble(std::string(15, '\0')); }

void Users::SetPassword(Tables& tables, size_t index, const Tables& before) {
  tables.hashes.resize(tables.users.size());
  PStr<15>& password = tables.users[index].password;
  // The mark means that the password stays as it was, so the hash is taken from the same place in
  // the earlier tables. A new user who comes with the mark has no hash there and can't log in
  // until he is given a password.
  if (password == PasswordMark()) {
    tables.hashes[index] = index < before.hashes.size() ? before.hashes[index] : kNoPassword;
  } else {
    const std::string plain = Scramble(std::string(TextOf(password)));
    tables.hashes[index] = plain.empty() ? std::string() : HashOf(plain);
  }
  // From here on the record tells only whether there is a password. An empty hash means that there
  // is none.
  password = tables.hashes[index].empty() ? PStr<15>() : PasswordMark();
}

void Users::SaveUser(Side side, const Tables& tables, size_t index) {
  ByteWriter user;
  user.Put(tables.users[index]);
  // The hash follows the record, whose size is fixed; on loading, whatever is left of the row is
  // the hash.
  user.Bytes(tables.hashes[index]);
  fStore.Run("REPLACE INTO usr VALUES(?, ?, ?)", side, int64_t(index), user.View());
}

// What can't be stored doesn't count.
void Users::Save(Side side, Tables tables) {
  // Opened before the first deletion. If anything throws before Commit, the tables in memory and
  // the stamp are still the old ones.
  Change change(fStore);
  fStore.Run("DELETE FROM usr WHERE side = ?", side);
  fStore.Run("DELETE FROM grp WHERE side = ?", side);
  for (size_t i = 0; i < tables.users.size(); ++i) SaveUser(side, tables, i);
  for (size_t i = 0; i < tables.groups.size(); ++i) {
    ByteWriter group;
    WriteGroup(group, tables.groups[i]);
    fStore.Run("INSERT INTO grp VALUES(?, ?, ?)", side, int64_t(i), group.View());
  }
  fStore.SetMeta("users", std::to_string(fStamp + 1));
  change.Commit();
  ++fStamp;
  fSides[side] = std::move(tables);
}

Users::Tables* Users::TablesOf(int16_t id, size_t& index) {
  const bool isFirst = id > 0;
  // 0 to -10 are nobody's numbers. SetUser uses two of them to ask for a new user.
  if (!isFirst && id > -kFirstAdministratorsID) return nullptr;
  // Not compared with the size of the table; that is left to the callers, as SetUser may go one
  // beyond the end.
  index = size_t(isFirst ? id - 1 : -id - kFirstAdministratorsID);
  return &fSides[isFirst ? kDesigners : kAdministrators];
}

const UserRecord* Users::User(int16_t id) const {
  size_t index = 0;
  // The cast only lets one TablesOf serve both kinds of callers; nothing is changed through it.
  // The record found may be a deleted one.
  const Tables* tables = const_cast<Users*>(this)->TablesOf(id, index);
  return tables && index < tables->users.size() ? &tables->users[index] : nullptr;
}

std::optional<int16_t> Users::FindUser(std::string_view name) const {
  const std::string wanted = TextKey(name);
  std::optional<int16_t> found;
  ForEachUser([&](int16_t id, const UserRecord& user) {
    // The walk can't be stopped, so later matches are passed over. The first one wins, with the
    // designers before the administrators; deleted users aren't visited.
    if (!found && TextKey(TextOf(user.name)) == wanted) found = id;
  });
  return found;
}

bool Users::NeedsPassword() const {
  const UserRecord* designer = User(kDesignerUser);
  // The designer's password decides for the whole server: as long as he has none, nobody needs
  // one.
  return designer && !designer->password.IsEmpty();
}

bool Users::IsPassword(int16_t user, std::string_view scrambled) const {
  size_t index = 0;
  const Tables* tables = const_cast<Users*>(this)->TablesOf(user, index);
  if (!tables || index >= tables->users.size()) return false;
  if (tables->users[index].state == UserRecord::kDeleted) return false;
  const std::string& hash = tables->hashes[index];
  // Somebody without a password gets in with an empty one only, and an empty one fits nobody else.
  // This also keeps an empty hash away from crypt_r.
  if (hash.empty() || scrambled.empty()) return hash.empty() && scrambled.empty();
  return IsHashOf(hash, Scramble(std::string(scrambled)));
}

void Users::ForEachUser(const std::function<void(int16_t, const UserRecord&)>& visit) const {
  for (const Side side : {kDesigners, kAdministrators}) {
    const std::vector<UserRecord>& users = fSides[side].users;
    // Deleted users are skipped but still take up their place, so the numbers of those behind them
    // stay right.
    for (size_t i = 0; i < users.size(); ++i)
      if (users[i].state != UserRecord::kDeleted) visit(NumberOfUser(side, i), users[i]);
  }
}

void Users::ForEachGroup(const std::function<void(int16_t, const Group&)>& visit) const {
  for (const Side side : {kDesigners, kAdministrators})
    for (size_t i = 0; i < fSides[side].groups.size(); ++i)
      visit(NumberOfGroup(side, i), fSides[side].groups[i]);
}

const Group* Users::GroupOf(int16_t id) const {
  const std::vector<Group>& groups = fSides[id > 0 ? kDesigners : kAdministrators].groups;
  // For 0 this wraps around to the largest number; the test of id below rules that out.
  const auto index = size_t(std::abs(id)) - 1;
  return id != 0 && index < groups.size() ? &groups[index] : nullptr;
}

// Groups may hold each other, even in a circle.
bool Users::IsMember(int16_t user, int16_t id, std::set<int16_t>& visited) const {
  const Group* group = GroupOf(id);
  // A group seen before isn't searched again. If group 1 holds 2 and 2 holds 1, the search comes
  // back to 1 and ends there.
  if (!group || !visited.insert(id).second) return false;
  return std::any_of(group->members.begin(), group->members.end(), [&](int16_t member) {
    // For a member that is a user GroupOfMember gives 0, which is no group, so the search goes no
    // deeper.
    return member == user || IsMember(user, GroupOfMember(member), visited);
  });
}

bool Users::BelongsTo(int16_t user, int16_t group) const {
  // Group 0 stands for everybody. The designer passes before his record is looked at.
  if (group == 0 || user == kDesignerUser) return true;
  const UserRecord* record = User(user);
  if (record && record->IsDeleted()) return false;  // he may still be working
  if (group == kChiefsGroup) return user == kAdministratorUser;
  std::set<int16_t> visited;
  return IsMember(user, group, visited);
}

bool Users::BelongsToAllGroupsOf(int16_t user, int16_t other) const {
  bool does = true;
  ForEachGroup([&](int16_t id, const Group&) {
    // Fails at the first group that holds the other but not this user. Groups that the other isn't
    // in don't matter.
    does = does && (BelongsTo(user, id) || !BelongsTo(other, id));
  });
  return does;
}

bool Users::IsNameFree(int16_t id, const UserRecord& user) const {
  const UserRecord* before = User(id);
  const std::string name = TextKey(TextOf(user.name));
  // Only a new or changed name is looked up. Otherwise a user would meet himself in FindUser and
  // could never be saved.
  if (user.IsDeleted() || (before && TextKey(TextOf(before->name)) == name)) return true;
  return !FindUser(TextOf(user.name));
}

bool Users::ChangesOnlyGroupsOf(int16_t user, Side side, ByteReader reader) const {
  const std::vector<Group>& before = fSides[side].groups;
  std::vector<Group> after;
  // Groups are compared place by place, so an owner can neither add nor remove one.
  if (!ReadGroups(reader, reader.S16(), after) || after.size() != before.size()) return false;
  return std::equal(before.begin(), before.end(), after.begin(),
                    [=](const Group& group, const Group& changed) {
                      // What counts is the owner before the change; naming oneself as the owner in
                      // the new list doesn't help.
                      return group == changed || (group.owner == user && user != kNoUser);
                    });
}

bool Users::KeepsDesigner(Side side, std::string_view block) const {
  const UserRecord* designer = User(kDesignerUser);
  if (side != kDesigners || !designer) return true;
  Tables tables;
  if (!ReadBlock(ByteReader(block), tables) || tables.users.empty()) return false;
  const UserRecord& after = tables.users.front();
  // Only these four fields are held fast; his windows, for example, may differ. The password has
  // to come back as the mark that was sent, as an empty one counts as a change.
  return after.state == designer->state && after.name == designer->name &&
         after.password == designer->password && after.startupMethod == designer->startupMethod;
}

bool Users::SetUser(int16_t id, const UserRecord& user) {
  size_t index = 0;
  // -1 asks for a new designer and -2 for a new administrator, whatever number comes next.
  const Tables* before = id == -1   ? &fSides[kDesigners]
                         : id == -2 ? &fSides[kAdministrators]
                                    : TablesOf(id, index);
  if (!before) return false;
  if (id == -1 || id == -2) index = before->users.size();
  // One beyond the last is allowed and adds a user. Anything further would leave a gap.
  if (index > before->users.size()) return false;
  Tables tables = *before;
  if (index == tables.users.size()) tables.users.emplace_back();
  tables.users[index] = user;
  SetPassword(tables, index, *before);
  Save(Side(before - fSides.data()), std::move(tables));
  return true;
}

void Users::CountLogin(int16_t id) {
  size_t index = 0;
  Tables* tables = TablesOf(id, index);
  if (!tables || index >= tables->users.size()) return;
  UserRecord& user = tables->users[index];
  // Stops at 32767 instead of turning negative.
  if (user.loginCount < INT16_MAX) user.loginCount = int16_t(user.loginCount + 1);
  uint32_t now;
  GetDateTime(&now);
  DateTimeRec today;
  SecondsToDate(now, &today);
  std::ranges::copy(std::array{today.day, today.month, today.year}, user.lastLogin);
  // Goes past Save on purpose of the stamp: it stays the same, so a login doesn't make the tables
  // look changed.
  SaveUser(Side(tables - fSides.data()), *tables, index);
}

bool Users::SetGroups(Side side, ByteReader& reader) {
  Tables tables = fSides[side];
  // The list given is the whole one: groups missing from it are gone, and an empty list removes
  // them all.
  tables.groups.clear();
  if (!ReadGroups(reader, reader.S16(), tables.groups)) return false;
  Save(side, std::move(tables));
  return true;
}

std::string Users::BlockOf(const Tables& tables, std::endian order) const {
  ByteWriter block(order);
  block.U16(kBlockMarker);
  block.U16(uint16_t(tables.users.size()));
  block.U16(uint16_t(tables.groups.size()));
  // The writer turns only the numbers written one by one, so a record has to be in the right order
  // before it is put.
  for (const UserRecord& user : tables.users) block.Put(InOrder(user, order));
  for (const Group& group : tables.groups) WriteGroup(block, group);
  return std::string(block.View());
}

std::string Users::Block(Side side, std::endian order) const {
  return BlockOf(fSides[side], order);
}

std::string Users::BlockForStrangers(Side side, std::endian order,
                                     const std::function<bool(int16_t)>& isNamed) const {
  Tables tables;
  for (const UserRecord& user : fSides[side].users) {
    // Taken before the new record is added, while the size is still this user's place. Each user
    // gets a record, even if an empty one, so that the numbers stay right.
    const int16_t number = NumberOfUser(side, tables.users.size());
    UserRecord& shown = tables.users.emplace_back();
    shown.state = user.state;
    if (isNamed(number)) shown.name = user.name;
    // No more than the mark or nothing, which tells whether a password is needed at all. Groups
    // are left out altogether.
    if (number == kDesignerUser) shown.password = user.password;
  }
  return BlockOf(tables, order);
}

std::string Users::Document(Side side, std::endian order) const {
  Tables tables = fSides[side];
  for (Group& group : tables.groups) {
    for (int16_t& member : group.members) {
      const UserRecord* user = IsOfSide(side, member) || IsChief(member) ? nullptr : User(member);
      if (!user || user->IsDeleted()) continue;
      // Somebody from the other side is named in the block by an extra record marked as deleted.
      // With three designers, member -12 becomes 4, and record 4 holds his name. SetBlock finds
      // him again by that name.
      member = NumberOfUser(side, tables.users.size());
      tables.users.emplace_back().state = UserRecord::kDeleted;
      tables.users.back().name = user->name;
    }
  }
  return BlockOf(tables, order);
}

bool Users::ReadBlock(ByteReader reader, Tables& tables) {
  int users = reader.U16();
  const bool isOldForm = users != kBlockMarker;
  if (!isOldForm) users = reader.U16();
  const int groups = reader.U16();
  for (int i = 0; i < users && reader.Ok(); ++i)
    tables.users.push_back(isOldForm ? ReadOldUser(reader) : reader.Get<UserRecord>());
  // This also reports a failure among the users, since ReadGroups ends by asking the same reader.
  return ReadGroups(reader, groups, tables.groups);
}

bool Users::SetBlock(Side side, std::string_view block) {
  Tables given;
  if (!ReadBlock(ByteReader(block), given)) return false;
  const Tables& before = fSides[side];
  Tables tables = before;
  // Whoever is in the block is overwritten below and so comes back. The others stay deleted at
  // their places, and their numbers don't pass to somebody else.
  for (UserRecord& user : tables.users) user.state = UserRecord::kDeleted;
  // Groups that the block doesn't name stay, but without members.
  for (Group& group : tables.groups) group.members.clear();

  std::map<int16_t, int16_t> numbers;  // of members, by those that the block gives them
  // The block's numbers of the other side say nothing about who is meant.
  const auto here = [&](int16_t member, bool isAsBefore) {
    const auto found = numbers.find(member);
    if (found != numbers.end()) return found->second;
    // A number that the block doesn't explain is kept for the two chiefs, or if it means the other
    // side and stood in the same spot before. Anything else becomes kNoUser.
    return IsChief(member) || (isAsBefore && !IsOfSide(side, member)) ? member : kNoUser;
  };
  // Groups come first because the users' default owners are groups, and their new numbers must be
  // known by then. If the block's second group bears the name of the fifth here, kGroupMemberBase
  // + 2 leads to kGroupMemberBase + 5.
  for (size_t i = 0; i < given.groups.size(); ++i) {
    const size_t place = PlaceOf(tables.groups, given.groups[i].name);
    if (place == tables.groups.size()) tables.groups.push_back({given.groups[i].name, 0, {}});
    numbers[AsMember(NumberOfGroup(side, i))] = AsMember(NumberOfGroup(side, place));
  }
  for (size_t i = 0; i < given.users.size(); ++i) {
    const UserRecord& user = given.users[i];
    const int16_t number = NumberOfUser(side, i);
    if (user.IsDeleted()) {
      // Such a record may stand for somebody of the other side, as Document writes them. He only
      // gets an entry in the map, not a place in this table.
      const auto other = FindUser(NameOf(user));
      if (other && !IsOfSide(side, *other)) numbers[number] = *other;
      continue;
    }
    size_t place = IsChief(number) ? i : PlaceOf(tables.users, NameOf(user));
    // Somebody who merely has the name of a chief must not overwrite him, and gets a new place at
    // the end.
    if (!IsChief(number) && IsChief(NumberOfUser(side, place))) place = tables.users.size();
    if (place >= tables.users.size()) tables.users.resize(place + 1);
    numbers[number] = NumberOfUser(side, place);
    UserRecord& record = tables.users[place];
    const auto owner = int16_t(user.defaultOwner);
    // Must be compared before the record is overwritten in the next line.
    const bool isAsBefore = user.defaultOwner == record.defaultOwner;
    record = user;
    record.defaultOwner = GroupOfMember(here(AsMember(owner), isAsBefore));
    // For a user who was here before, an empty password means unchanged, so the mark makes
    // SetPassword keep his hash. A new user with an empty one has no password.
    if (place < before.users.size() && user.password.IsEmpty()) record.password = PasswordMark();
    SetPassword(tables, place, before);
  }
  for (const Group& group : given.groups) {
    const size_t place = PlaceOf(tables.groups, group.name);
    // Taken from the earlier tables, as the members in the new ones were cleared above.
    const Group was = place < before.groups.size() ? before.groups[place] : Group();
    Group& now = tables.groups[place];
    now.owner = here(group.owner, group.owner == was.owner);
    for (const int16_t member : group.members)
      if (const int16_t who = here(member, std::ranges::count(was.members, member) > 0))
        now.members.push_back(who);
  }
  Save(side, std::move(tables));
  return true;
}

std::string Users::Scramble(std::string bytes) const {
  // Doing it twice gives back the same bytes, so one function serves both ways. The key starts
  // anew with each call, so bytes must be handed over from the same beginning as before.
  for (size_t i = 0; i < bytes.size() && !fKey.empty(); ++i) bytes[i] ^= fKey[i % fKey.size()];
  return bytes;
}

}  // namespace zv::server
