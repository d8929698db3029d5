#pragma once

// The password system: two tables of users and groups, one kept by the designer, one by the
// administrator. Passwords travel scrambled; only salted hashes of them are kept.

#include <array>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "net/protocol/user_records.h"
#include "platform/base/bytes.h"
#include "server/store.h"

namespace zv::server {

// Between the stored order of its numbers and the one in which a connection's numbers travel.
UserRecord InOrder(UserRecord user, std::endian order);

struct Group {
  std::string name;
  int16_t owner = 0;
  std::vector<int16_t> members;
  bool operator==(const Group&) const = default;
};

void WriteGroup(ByteWriter& out, const Group& group);  // as it travels, with its count in front

class Users {
 public:
  enum Side { kDesigners, kAdministrators };

  Users(Store& store, std::string scramblingKey);

  // Grows with every change.
  int32_t Stamp() const { return fStamp; }

  // Users are numbered 1, 2 ... on the first side and -11, -12 ... on the second.
  const UserRecord* User(int16_t id) const;
  std::optional<int16_t> FindUser(std::string_view name) const;
  bool NeedsPassword() const;
  bool IsPassword(int16_t user, std::string_view scrambled) const;

  // Groups are numbered 1, 2 ... on the first side and -1, -2 ... on the second. Everybody belongs
  // to group 0, and the designer to all.
  bool BelongsTo(int16_t user, int16_t group) const;
  bool BelongsToAllGroupsOf(int16_t user, int16_t other) const;

  // Whoever has another one's name keeps him out. A user may keep the name that he has.
  bool IsNameFree(int16_t id, const UserRecord& user) const;
  // Whether new groups differ from those that are there only where the user owns one.
  bool ChangesOnlyGroupsOf(int16_t user, Side side, ByteReader groups) const;
  // Whether a new block of this side leaves the designer who he is, with his password.
  bool KeepsDesigner(Side side, std::string_view block) const;

  // -1 and -2, or the number after the last, append to the first or second side.
  [[nodiscard]] bool SetUser(int16_t id, const UserRecord& user);
  // Clients needn't read the tables anew for it.
  void CountLogin(int16_t id);
  // From a counted list in which each group is preceded by its member count.
  [[nodiscard]] bool SetGroups(Side side, ByteReader& groups);
  void ForEachUser(const std::function<void(int16_t id, const UserRecord&)>& visit) const;
  void ForEachGroup(const std::function<void(int16_t id, const Group&)>& visit) const;

  // Stands for a password that a user has. Who sends it back leaves it as it is.
  PStr<15> PasswordMark() const;

  // A side in the form in which it travels; as a resource every byte of it is scrambled.
  std::string Block(Side side, std::endian order = std::endian::big) const;
  // For the login: who is there, with the names of those for whom `isNamed` says so, and whether
  // the designer has a password.
  std::string BlockForStrangers(Side side, std::endian order,
                                const std::function<bool(int16_t)>& isNamed) const;
  // For any database: members of groups who are users of the other side stand among the users, too,
  // as deleted ones, so that their names go along.
  std::string Document(Side side, std::endian order) const;
  // Replaces a side by either of them. Whoever is there under the same name keeps his number and
  // password, and groups their numbers, because rights go by them. Who comes without his password
  // can't log in until he gets one.
  [[nodiscard]] bool SetBlock(Side side, std::string_view block);
  std::string Scramble(std::string bytes) const;

 private:
  struct Tables {
    std::vector<UserRecord> users;  // with the mark in place of passwords
    std::vector<std::string> hashes;
    std::vector<Group> groups;
  };
  std::string BlockOf(const Tables& tables, std::endian order) const;
  [[nodiscard]] static bool ReadBlock(ByteReader block, Tables& tables);
  void SetPassword(Tables& tables, size_t index, const Tables& before);
  void SaveUser(Side side, const Tables& tables, size_t index);
  void Save(Side side, Tables tables);
  const Group* GroupOf(int16_t id) const;
  bool IsMember(int16_t user, int16_t group, std::set<int16_t>& visited) const;
  Tables* TablesOf(int16_t id, size_t& index);

  Store& fStore;
  const std::string fKey;
  int32_t fStamp = 0;
  std::array<Tables, 2> fSides;
};

}  // namespace zv::server
