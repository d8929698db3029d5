#include "server/users.h"

#include <crypt.h>

#include <algorithm>
#include <array>
#include <cstdint>
#include <stdexcept>

#include "platform/base/clock.h"
#include "platform/files/date_time.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr uint16_t kBlockMarker = 0xA0A0;
constexpr int kFirstAdministratorsID = 11;  // negated
constexpr size_t kNameWidth = 32;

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

std::string HashOf(const std::string& password) {
  char settings[CRYPT_GENSALT_OUTPUT_SIZE];
  crypt_data data{};
  const char* hash = crypt_gensalt_rn("$6$", 0, nullptr, 0, settings, sizeof settings)
                         ? crypt_r(password.c_str(), settings, &data)
                         : nullptr;
  if (!hash || *hash == '*') throw std::runtime_error("a password can't be kept");
  return hash;
}

bool IsHashOf(const std::string& hash, const std::string& password) {
  crypt_data data{};
  const char* found = crypt_r(password.c_str(), hash.c_str(), &data);
  return found && hash == found;
}

bool ReadGroups(ByteReader& reader, int count, std::vector<Group>& groups) {
  for (int i = 0; i < count && reader.Ok(); ++i) {
    const int members = reader.S16();
    Group group;
    group.name = reader.PStringSlot(kNameWidth);
    if (reader.S16() != members) return false;
    group.owner = reader.S16();
    if (!reader.Expect(members, 2)) return false;
    for (int member = 0; member < members; ++member) group.members.push_back(reader.S16());
    groups.push_back(std::move(group));
  }
  return reader.Ok();
}

}  // namespace

void WriteGroup(ByteWriter& out, const Group& group) {
  out.U16(uint16_t(group.members.size()));
  out.PStringSlot(group.name, kNameWidth);
  out.U16(uint16_t(group.members.size()));
  out.U16(uint16_t(group.owner));
  for (const int16_t member : group.members) out.U16(uint16_t(member));
}

UserRecord InOrder(UserRecord user, std::endian order) {
  if (order == std::endian::big) return user;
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
  Rows users = store.Query("SELECT side, data FROM usr ORDER BY side, n");
  while (users.Next()) {
    const size_t side = size_t(users.Int(0)) & 1;
    ByteReader reader(users.Bytes(1));
    fSides[side].users.push_back(reader.Get<UserRecord>());
    fSides[side].hashes.emplace_back(reader.Rest());
    UserRecord& user = fSides[side].users.back();
    // Passwords were once kept as they travel.
    if (fSides[side].hashes.back().empty() && !user.password.IsEmpty()) {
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
  for (const Side side : {kDesigners, kAdministrators})
    if (areOld[side]) Save(side, fSides[side]);
}

// Nobody can type it.
PStr<15> Users::PasswordMark() const { return Scramble(std::string(15, '\0')); }

void Users::SetPassword(Tables& tables, size_t index, const Tables& before) {
  tables.hashes.resize(tables.users.size());
  PStr<15>& password = tables.users[index].password;
  if (password == PasswordMark()) {
    tables.hashes[index] = index < before.hashes.size() ? before.hashes[index] : std::string();
  } else {
    const std::string plain = Scramble(std::string(TextOf(password)));
    tables.hashes[index] = plain.empty() ? std::string() : HashOf(plain);
  }
  password = tables.hashes[index].empty() ? PStr<15>() : PasswordMark();
}

void Users::SaveUser(Side side, const Tables& tables, size_t index) {
  ByteWriter user;
  user.Put(tables.users[index]);
  user.Bytes(tables.hashes[index]);
  fStore.Run("REPLACE INTO usr VALUES(?, ?, ?)", side, int64_t(index), user.View());
}

// What can't be stored doesn't count.
void Users::Save(Side side, Tables tables) {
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
  if (!isFirst && id > -kFirstAdministratorsID) return nullptr;
  index = size_t(isFirst ? id - 1 : -id - kFirstAdministratorsID);
  return &fSides[isFirst ? kDesigners : kAdministrators];
}

const UserRecord* Users::User(int16_t id) const {
  size_t index = 0;
  const Tables* tables = const_cast<Users*>(this)->TablesOf(id, index);
  return tables && index < tables->users.size() ? &tables->users[index] : nullptr;
}

std::optional<int16_t> Users::FindUser(std::string_view name) const {
  const std::string wanted = TextKey(name);
  std::optional<int16_t> found;
  ForEachUser([&](int16_t id, const UserRecord& user) {
    if (!found && TextKey(TextOf(user.name)) == wanted) found = id;
  });
  return found;
}

bool Users::NeedsPassword() const {
  const UserRecord* designer = User(kDesignerUser);
  return designer && !designer->password.IsEmpty();
}

bool Users::IsPassword(int16_t user, std::string_view scrambled) const {
  size_t index = 0;
  const Tables* tables = const_cast<Users*>(this)->TablesOf(user, index);
  if (!tables || index >= tables->users.size()) return false;
  if (tables->users[index].state == UserRecord::kDeleted) return false;
  const std::string& hash = tables->hashes[index];
  if (hash.empty() || scrambled.empty()) return hash.empty() && scrambled.empty();
  return IsHashOf(hash, Scramble(std::string(scrambled)));
}

void Users::ForEachUser(const std::function<void(int16_t, const UserRecord&)>& visit) const {
  for (const Side side : {kDesigners, kAdministrators}) {
    const std::vector<UserRecord>& users = fSides[side].users;
    for (size_t i = 0; i < users.size(); ++i)
      if (users[i].state != UserRecord::kDeleted)
        visit(int16_t(side == kDesigners ? int(i) + 1 : -int(i) - kFirstAdministratorsID),
              users[i]);
  }
}

void Users::ForEachGroup(const std::function<void(int16_t, const Group&)>& visit) const {
  for (const Side side : {kDesigners, kAdministrators}) {
    const int sign = side == kDesigners ? 1 : -1;
    for (size_t i = 0; i < fSides[side].groups.size(); ++i)
      visit(int16_t(sign * (int(i) + 1)), fSides[side].groups[i]);
  }
}

const Group* Users::GroupOf(int16_t id) const {
  const std::vector<Group>& groups = fSides[id > 0 ? kDesigners : kAdministrators].groups;
  const auto index = size_t(std::abs(id)) - 1;
  return id != 0 && index < groups.size() ? &groups[index] : nullptr;
}

// Groups may hold each other, even in a circle.
bool Users::IsMember(int16_t user, int16_t id, std::set<int16_t>& visited) const {
  const Group* group = GroupOf(id);
  if (!group || !visited.insert(id).second) return false;
  return std::any_of(group->members.begin(), group->members.end(), [&](int16_t member) {
    if (member == user) return true;
    if (std::abs(member) <= kGroupMemberBase) return false;
    return IsMember(
        user, int16_t(member > 0 ? member - kGroupMemberBase : member + kGroupMemberBase), visited);
  });
}

bool Users::BelongsTo(int16_t user, int16_t group) const {
  if (group == 0 || user == kDesignerUser) return true;
  const UserRecord* record = User(user);
  if (record && record->IsDeleted()) return false;  // he may still be working
  std::set<int16_t> visited;
  return IsMember(user, group, visited);
}

bool Users::IsNameFree(int16_t id, const UserRecord& user) const {
  const UserRecord* before = User(id);
  const std::string name = TextKey(TextOf(user.name));
  if (user.IsDeleted() || (before && TextKey(TextOf(before->name)) == name)) return true;
  return !FindUser(TextOf(user.name));
}

bool Users::ChangesOnlyGroupsOf(int16_t user, Side side, ByteReader reader) const {
  const std::vector<Group>& before = fSides[side].groups;
  std::vector<Group> after;
  if (!ReadGroups(reader, reader.S16(), after) || after.size() != before.size()) return false;
  return std::equal(before.begin(), before.end(), after.begin(),
                    [=](const Group& group, const Group& changed) {
                      return group == changed || group.owner == user;
                    });
}

bool Users::KeepsDesigner(Side side, std::string_view block) const {
  const UserRecord* designer = User(kDesignerUser);
  if (side != kDesigners || !designer) return true;
  ByteReader reader(block);
  if (reader.U16() == kBlockMarker) reader.Skip(sizeof(int16_t));
  reader.Skip(sizeof(int16_t));
  const auto after = reader.Get<UserRecord>();
  return after.state == designer->state && after.name == designer->name &&
         after.password == designer->password && after.startupMethod == designer->startupMethod;
}

bool Users::SetUser(int16_t id, const UserRecord& user) {
  size_t index = 0;
  const Tables* before = id == -1   ? &fSides[kDesigners]
                         : id == -2 ? &fSides[kAdministrators]
                                    : TablesOf(id, index);
  if (!before) return false;
  if (id == -1 || id == -2) index = before->users.size();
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
  if (user.loginCount < INT16_MAX) user.loginCount = int16_t(user.loginCount + 1);
  uint32_t now;
  GetDateTime(&now);
  DateTimeRec today;
  SecondsToDate(now, &today);
  std::ranges::copy(std::array{today.day, today.month, today.year}, user.lastLogin);
  SaveUser(Side(tables - fSides.data()), *tables, index);
}

bool Users::SetGroups(Side side, ByteReader& reader) {
  Tables tables = fSides[side];
  tables.groups.clear();
  if (!ReadGroups(reader, reader.S16(), tables.groups)) return false;
  Save(side, std::move(tables));
  return true;
}

std::string Users::Block(Side side, std::endian order) const {
  const Tables& tables = fSides[side];
  ByteWriter block(order);
  block.U16(kBlockMarker);
  block.U16(uint16_t(tables.users.size()));
  block.U16(uint16_t(tables.groups.size()));
  for (const UserRecord& user : tables.users) block.Put(InOrder(user, order));
  for (const Group& group : tables.groups) WriteGroup(block, group);
  return std::string(block.View());
}

bool Users::SetBlock(Side side, std::string_view block) {
  ByteReader reader(block);
  int users = reader.U16();
  if (users == kBlockMarker) users = reader.U16();
  const int groups = reader.U16();
  Tables tables;
  if (!reader.Expect(users, sizeof(UserRecord))) return false;
  for (int i = 0; i < users; ++i) tables.users.push_back(reader.Get<UserRecord>());
  if (!ReadGroups(reader, groups, tables.groups)) return false;
  for (size_t i = 0; i < tables.users.size(); ++i) SetPassword(tables, i, fSides[side]);
  Save(side, std::move(tables));
  return true;
}

std::string Users::Scramble(std::string bytes) const {
  for (size_t i = 0; i < bytes.size() && !fKey.empty(); ++i) bytes[i] ^= fKey[i % fKey.size()];
  return bytes;
}

}  // namespace zv::server
