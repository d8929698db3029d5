// Users, groups and passwords. Every change lets clients read the tables anew.

#include <algorithm>
#include <cstring>

#include "net/protocol/resource_order.h"
#include "server/logins.h"
#include "server/named_lists.h"
#include "server/requests.h"
#include "server/server.h"
#include "server/server_settings.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr size_t kNameWidth = 32;

// The reader gets the size of the field, so a wrong length byte can't lead past it. The text lies
// in the record, which must outlive it.
std::string_view NameOf(const UserRecord& user) {
  return ByteReader(user.name.bytes, sizeof user.name).PString();
}

// Before somebody has logged in, no more than his login needs.
std::string BlockFor(Call& call, Users::Side side) {
  const Users& users = call.server.users;
  const std::endian order = call.session.Order();
  // Without a password for the designer there is nothing to hold back. Otherwise one proven user
  // is enough for the whole block.
  if (!users.NeedsPassword() || !call.session.GetClient().provenUsers.empty())
    return users.Block(side, order);
  DatabaseResources& resources = call.server.resources;
  // Both settings are read once, when the callback is made, not again for each user.
  return users.BlockForStrangers(
      side, order,
      [areListed = ListsUsers(resources), usual = ReadUsualUser(resources)](int16_t user) {
        return areListed || user == usual;
      });
}

// The stamp goes first, then the block of the designers' side, then that of the administrators.
Result SendUsers(Call& call) {
  call.reply.U32(uint32_t(call.server.users.Stamp()));
  for (const Users::Side side : {Users::kDesigners, Users::kAdministrators})
    call.reply.Bytes(BlockFor(call, side));
  return kDone;
}

Result SendStamp(Call& call) {
  // The same number that leads the reply of SendUsers. It grows with each saved change of the
  // tables, but not when a login is counted.
  call.reply.U32(uint32_t(call.server.users.Stamp()));
  return kDone;
}

Result SendUser(Call& call) {
  // Finds deleted users, too. What is sent as the password is at most the mark that SetPassword
  // leaves.
  const UserRecord* user = call.server.users.User(call.body.S16());
  if (!user) return kOutOfRange;
  call.reply.Put(InOrder(*user, call.session.Order()));
  return kDone;
}

// Who works as the user of the web's visitors hasn't given his password, and isn't he.
int16_t Himself(const Session& session) {
  return session.GetClient().provenUsers.count(session.user) > 0 ? session.user : kNoUser;
}

// Everybody may change himself, but for being there at all.
bool MayChangeUser(const Session& session, int16_t id, const UserRecord& user) {
  const Users& users = session.GetServer().users;
  if (!users.NeedsPassword()) return true;
  const UserRecord* before = users.User(id);
  // False for a new user, for one being deleted and for one being brought back: these need the
  // right to change users.
  const bool staysThere = before && user.IsDeleted() == before->IsDeleted();
  if (user.IsDeleted() && !staysThere && id == kAdministratorUser) return false;
  // The designer's record is thus changed by himself alone, and he can't delete himself either,
  // since then staysThere is false and the second half excludes his number.
  return (staysThere && id == Himself(session)) || (id != kDesignerUser && MayChangeUsers(session));
}

// Else everybody could run what is for a group by beginning with it.
bool MayStartWith(const Session& session, const PStr<31>& method) {
  constexpr size_t kGroup = 8;  // behind the name
  const std::string_view name = ByteReader(method.bytes, sizeof method).PString();
  // A method that isn't in the list passes. If several entries bear the name, one group that the
  // user isn't in is enough to refuse it.
  return MayChangeUsers(session) ||
         std::ranges::none_of(
             ReadEntries(session.GetServer().resources, kMethodList), [&](const NamedEntry& entry) {
               return AreTextsEqual(entry.name, name) &&
                      !BelongsTo(session,
                                 ByteReader(std::string_view(entry.rest).substr(kGroup)).S16());
             });
}

// The other clients hear of it with their next reply, and read the tables anew.
Result TellOfUsers(Call& call) {
  call.server.NotifyClients({kUsersType, 0, kStructureFile, ResourceNotice::kChanged},
                            &call.session.GetClient());
  return kDone;
}

// Programs store the places of a user's windows whenever he quits.
bool HasOtherWindowsOnly(UserRecord user, const UserRecord& before) {
  // The copy takes over the old places, so whatever still differs lies elsewhere. Both records
  // must have the same byte order for this.
  user.mainWindow = before.mainWindow;
  user.tableWindow = before.tableWindow;
  return std::memcmp(&user, &before, sizeof user) == 0;
}

Result ReceiveUser(Call& call) {
  // InOrder undoes itself, so the call that prepares a record for sending also turns a received
  // one back.
  const auto user = InOrder(call.body.Get<UserRecord>(), call.session.Order());
  const int16_t id = call.body.S16();
  if (!call.body.Ok()) return kMalformed;
  if (!MayChangeUser(call.session, id, user)) return kNotAllowed;
  const UserRecord* before = call.server.users.User(id);
  // Only a changed method is checked. Otherwise a user whose method was set for him by somebody
  // else couldn't even store his windows.
  const bool isAsBefore = before && before->startupMethod == user.startupMethod;
  if (!isAsBefore && !MayStartWith(call.session, user.startupMethod)) return kNotAllowed;
  if (!call.server.users.IsNameFree(id, user)) return kDuplicateValue;
  // Must be found out before SetUser, which replaces the tables that the old record lies in.
  const bool isNews = !before || !HasOtherWindowsOnly(user, *before);
  if (!call.server.users.SetUser(id, user)) return kOutOfRange;
  return isNews ? TellOfUsers(call) : kDone;
}

// A group's owner changes it, too.
Result ReceiveGroupsOf(Call& call, Users::Side side) {
  Users& users = call.server.users;
  // ChangesOnlyGroupsOf reads a copy of the body's reader, so SetGroups still starts at the first
  // group count. Whoever hasn't proven himself counts as kNoUser and owns nothing.
  if (!MayChangeUsers(call.session) &&
      !users.ChangesOnlyGroupsOf(Himself(call.session), side, call.body))
    return kNotAllowed;
  return users.SetGroups(side, call.body) ? TellOfUsers(call) : kMalformed;
}

Result ReceiveGroups(Call& call) { return ReceiveGroupsOf(call, Users::kDesigners); }

Result ReceiveOtherGroups(Call& call) { return ReceiveGroupsOf(call, Users::kAdministrators); }

Result SendBlock(Call& call) {
  const Users& users = call.server.users;
  const Users::Side side = call.body.S16() == 0 ? Users::kDesigners : Users::kAdministrators;
  call.reply.Bytes(users.Scramble(users.Document(side, call.session.Order())));
  return kDone;
}

Result ReceiveBlock(Call& call) {
  Users& users = call.server.users;
  // The side stands in the last two bytes, behind the block, so everything before them is the
  // block.
  std::string block(call.body.Bytes(call.body.Left() - 2));
  if (call.session.Order() == std::endian::little) SwapResourceData(kUsersType, block);
  block = users.Scramble(std::move(block));
  const Users::Side side = call.body.S16() == 0 ? Users::kDesigners : Users::kAdministrators;
  // Has to come before SetBlock, which saves at once. The designer himself may change his own
  // record this way.
  if (!IsDesigner(call.session) && !users.KeepsDesigner(side, block)) return kNotAllowed;
  return users.SetBlock(side, block) ? TellOfUsers(call) : kMalformed;
}

// Whether the session's user belongs to a group, whose number lies 15000 further from 0. Any other
// number asks whether he is the designer.
Result CheckMembership(Call& call) {
  constexpr int kGroups = 15000;
  const int number = call.body.S16(), user = call.session.user;
  const bool isGroup = std::abs(number) > kGroups;
  // 15003 asks for group 3 and -15003 for group -3. 15000 itself is not beyond the limit and asks
  // for the designer.
  const int group = number > 0 ? number - kGroups : number + kGroups;
  const bool passes = isGroup ? call.server.users.BelongsTo(int16_t(user), int16_t(group))
                              : user == kDesignerUser || !call.server.users.NeedsPassword();
  return passes ? kDone : kNotAllowed;
}

Result ListNames(Call& call) {
  const Users& users = call.server.users;
  // The number of entries stands before them in the reply but is known only after both walks, so
  // they are gathered here first.
  ByteWriter entries(call.session.Order());
  uint16_t count = 0;
  const auto add = [&](std::string_view name, int16_t id) {
    entries.PString(name);
    entries.U16(uint16_t(id));
    ++count;
  };
  users.ForEachGroup([&](int16_t id, const Group& group) { add(group.name, id); });
  users.ForEachUser([&](int16_t id, const UserRecord& user) { add(NameOf(user), id); });
  call.reply.U16(count);
  call.reply.Bytes(entries.View());
  return kDone;
}

// The right given here is only the first hurdle: the handlers for users, groups and blocks check
// further who may change what. The list of users and its stamp ask for less than a login, which is
// why BlockFor leaves things out.
constexpr Request kRequests[] = {
    {req_getlistusers, Right::kIdentity, 2, SendUsers},
    {req_ecrispass, Right::kObject, 114, ReceiveUser},
    {req_lispass, Right::kLogin, 2, SendUser},
    {req_ecrisgroups, Right::kObject, 2, ReceiveGroups},
    {req_passcount, Right::kIdentity, 0, SendStamp},
    {req_ecrisgroupsu, Right::kObject, 2, ReceiveOtherGroups},
    {req_getpaZv, Right::kLogin, 2, SendBlock},
    {req_putpaZv, Right::kAdministration, 2, ReceiveBlock},
    {req_OKPass, Right::kLogin, 2, CheckMembership},
    {req_GetListOfGroupsAndUsers, Right::kLogin, 0, ListNames},
};

}  // namespace

std::span<const Request> UserRequests() { return kRequests; }

}  // namespace zv::server
