#include "server/logins.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstdio>

#include "server/requests.h"
#include "server/server.h"
#include "server/server_settings.h"

namespace zv::server {
namespace {

constexpr size_t kNameWidth = 32, kPasswordWidth = 16;
constexpr uint32_t kServerVersion = 0xF0010807;
constexpr uint32_t kOldestClient = 0xF0010805;
constexpr std::string_view kNobody = "  ";

// The connect-time identity; its answer tells whether client and server understand each other.
Result AnswerStranger(Call& call) {
  call.reply.U16(0);
  call.reply.U32(kServerVersion);
  call.reply.U32(kOldestClient);
  call.reply.U32(call.server.options.mask);
  call.reply.Zeros(15);  // no clients that were built for one server
  call.reply.U8(call.server.encryption.IsPossible());
  call.reply.Zeros(2);
  return kDone;
}

std::string NameOfAddress(uint32_t address) {
  const in_addr number{htonl(address)};
  char text[INET_ADDRSTRLEN] = {};
  inet_ntop(AF_INET, &number, text, sizeof text);
  return text;
}

// Who has given a user's password, or may set it, needn't guess it. His client may be a web server,
// which tries what visitors send, and sees to it that they don't guess.
bool NeedsNoGuess(const Client& client, int16_t user) {
  const std::set<int16_t>& proven = client.provenUsers;
  return proven.count(user) > 0 || proven.count(kDesignerUser) > 0 ||
         (proven.count(kAdministratorUser) > 0 && user != kDesignerUser);
}

bool ProvePassword(Call& call, int16_t user, std::string_view password) {
  const Users& users = call.server.users;
  const Client& client = call.session.GetClient();
  if (password.empty() || !users.User(user) || NeedsNoGuess(client, user))
    return users.IsPassword(user, password);
  WrongPasswords& wrongPasswords = call.server.wrongPasswords;
  const WrongPasswords::Guess guess{client.Address(), user};
  while (const int32_t wait = wrongPasswords.WaitOf(guess))
    call.session.Pause(std::chrono::milliseconds(wait));
  if (users.IsPassword(user, password)) {
    wrongPasswords.Forget(guess);
    return true;
  }
  wrongPasswords.Note(guess);
  std::fprintf(stderr, "wrong password for user %d from %s\n", user,
               NameOfAddress(client.Address()).c_str());
  return false;
}

// A full disk keeps nobody out.
void CountLogin(Users& users, int16_t user) {
  try {
    users.CountLogin(user);
  } catch (const StorageError& error) {
    std::fprintf(stderr, "a login of user %d isn't stored: %s\n", user, error.what());
  }
}

// Visitors of a client's web pages work as this user, whose password the client doesn't have.
// Nobody gains a right in this way: who has logged in there could give the web server its user
// himself, or belongs to all his groups.
bool IsUserOfVisitors(const Call& call, int16_t user) {
  const Users& users = call.server.users;
  return user != kDesignerUser && user != kAdministratorUser &&
         user == ReadWebUser(call.server.resources) &&
         std::ranges::any_of(call.session.GetClient().provenUsers, [&](int16_t proven) {
           return users.BelongsTo(proven, kChiefsGroup) || users.BelongsToAllGroupsOf(proven, user);
         });
}

// Processes without a user work in the name of the client that has logged in.
Result LogIn(Call& call, std::string_view userName, std::string_view password) {
  Session& session = call.session;
  Client& client = session.GetClient();
  Users& users = call.server.users;
  int16_t user = kNoUser;
  bool isProven = false;
  if (userName != kNobody) {
    const auto found = users.FindUser(userName);
    if (!found) return kWrongPassword;
    user = *found;
    const bool isKnown = password.empty() && client.provenUsers.count(user) > 0;
    isProven = !isKnown && ProvePassword(call, user, password);
    if (!isKnown && !isProven && !(password.empty() && IsUserOfVisitors(call, user)))
      return kWrongPassword;
  }
  session.user = user;
  session.userName = user == kNoUser ? std::string() : std::string(userName);
  session.hasLoggedIn = true;
  if (isProven && client.provenUsers.insert(user).second) CountLogin(users, user);
  session.isAdmitted = !client.provenUsers.empty();
  if (session.isAdmitted || !users.NeedsPassword()) client.Trust();
  return kDone;
}

Result SendIdentity(Call& call) {
  Session& session = call.session;
  session.loginName = call.body.PStringSlot(kNameWidth);
  const std::string_view userName = call.body.PStringSlot(kNameWidth);
  const std::string_view password = call.body.PStringSlot(kNameWidth);
  session.processName = call.body.PStringSlot(kNameWidth);
  if (!call.body.Ok()) return kMalformed;
  return session.IsIdentified() ? LogIn(call, userName, password) : AnswerStranger(call);
}

Result NeedsLogin(Call& call) {
  if (call.server.users.NeedsPassword()) call.reply.U16(1);
  return kDone;
}

// A body means yes.
Result TestPassword(Call& call) {
  const std::string_view password = call.body.PStringSlot(kPasswordWidth);
  const int16_t user = call.body.S16();
  if (call.body.Ok() && ProvePassword(call, user, password)) call.reply.U16(1);
  return kDone;
}

// What a password module says of its user. Its real partner would look at that; this one only asks
// for more, as often as a test wants it.
Result IdentifyUser(Call& call) {
  const Options& options = call.server.options;
  Client& client = call.session.GetClient();
  if (options.identifiedUser == 0) return kNotServed;
  if (client.identifyingRounds++ < options.identifyingRounds) {
    call.reply.U16(0);
    call.reply.Bytes("more");
    return kDone;
  }
  client.identifyingRounds = 0;
  client.provenUsers.insert(options.identifiedUser);
  call.reply.U16(uint16_t(options.identifiedUser));
  return kDone;
}

constexpr Request kRequests[] = {
    {req_ValidateIdentInfo, Right::kIdentity, 0, IdentifyUser},
    {req_doisdialogpass, Right::kIdentity, 0, NeedsLogin},
    {req_testpass, Right::kIdentity, 18, TestPassword},
    {req_sendid2, Right::kNone, 128, SendIdentity},
};

}  // namespace

std::span<const Request> LoginRequests() { return kRequests; }

bool HasRight(const Session& session, Right right) {
  if (!session.IsIdentified()) return right == Right::kNone;
  if (right <= Right::kIdentity) return true;
  if (!session.isAdmitted && session.GetServer().users.NeedsPassword()) return false;
  switch (right) {
    case Right::kDesign: return MayDesign(session);
    case Right::kAdministration: return MayChangeUsers(session);
    default: return true;
  }
}

// How the login looks, who is taken without a question, and into which environment.
bool MayReadBeforeLogin(ResType type) {
  constexpr ResType kTypes[] = {kStructureType, kTableNamesType, "XXZv"_4, "Look"_4,
                                "RTOL"_4,       "dusr"_4,        "umod"_4};
  return std::ranges::count(kTypes, type) > 0;
}

bool MayAccess(const Session& session, int table, RecordAccess access) {
  const Server& server = session.GetServer();
  if (!server.schema.HasTable(table) || !server.users.NeedsPassword()) return true;
  return server.users.BelongsTo(session.user,
                                server.schema.Table(table).accessGroups[size_t(access)]);
}

bool MayChangeUsers(const Session& session) {
  const Users& users = session.GetServer().users;
  return !users.NeedsPassword() || users.BelongsTo(session.user, kChiefsGroup);
}

bool IsDesigner(const Session& session) {
  return session.user == kDesignerUser || !session.GetServer().users.NeedsPassword();
}

bool BelongsTo(const Session& session, int16_t group) {
  const Users& users = session.GetServer().users;
  const auto belongs = [&](int16_t user) { return users.BelongsTo(user, group); };
  if (!users.NeedsPassword() || belongs(session.user)) return true;
  const std::set<int16_t>& proven = session.GetClient().provenUsers;
  return session.user == kNoUser && std::any_of(proven.begin(), proven.end(), belongs);
}

bool MayDesign(const Session& session) {
  return BelongsTo(session, session.GetServer().schema.DesignGroup());
}

}  // namespace zv::server
