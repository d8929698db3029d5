/*
 * Opens, checks, repairs and closes the connections of processes to the server. Opening connects
 * first, then reads the server's first word, which settles the byte order, then exchanges
 * identities and last compares versions; a failure after connecting drops the new connection
 * again. The shared connection also sends its owner's user before it counts as open. When the user
 * changes later, the connections of other processes are only marked, and SendNewUser tells the
 * server. What is known of the server lies in gCurrentServer, while each LinkState holds the
 * connection of its process.
 */
#include "net/link/server_session.h"

#include <algorithm>

#include "net/components/component_table.h"
#include "net/components/server_calls.h"
#include "net/link/built_client.h"
#include "net/link/client_upgrade.h"
#include "net/link/connection_hold.h"
#include "net/link/link_host.h"
#include "net/link/request_link.h"
#include "net/link/request_log.h"
#include "net/link/request_sender.h"
#include "net/link/user_host.h"
#include "shell/base/locations.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/system/host/machine_info.h"

namespace zv {
namespace {

constexpr uint32_t kOwnVersion = 0xF0010807, kOldestServer = 0xF0010805;
constexpr char kClientKind[] = "ZvC";
constexpr int32_t kNameLimit = 30;

// Sent as it lies in memory, so the layout is fixed: four strings of 32 bytes and a filler of 2
// make 130, without padding.
struct IdentityRecord {
  PStr<31> loginName, user, password, process;
  be16 filler{};
};
static_assert(sizeof(IdentityRecord) == 130 && alignof(IdentityRecord) == 1);

struct IdentityReply {
  uint32_t serverVersion, oldestClient, bodyMask;
  int32_t build, lowestBuild, highestBuild;
  bool servesBuiltClients, canEncrypt;
};

IdentityRecord Identity(const LinkState& process, PView user, PView password) {
  IdentityRecord record;
  if (!GetSystemInfoString(kLoginName, record.loginName)) record.loginName = "????";
  TruncatePString(record.loginName, kNameLimit);
  record.user = user;
  record.password = password;
  record.process = process.processName;
  return record;
}

ServerReply SendIdentity(ConnectionHold& connection, const IdentityRecord& record) {
  return SendRequest(connection, {req_sendid2, BytesOf(record)});
}

int16_t SendUser(ConnectionHold& connection, const LinkState& process, const UserIdentity& user) {
  constexpr char kNoUser[] = "  ";
  // A user without a name goes out as two blanks, not as an empty string.
  const PView name = user.name.IsEmpty() ? PView(kNoUser) : PView(user.name);
  return SendIdentity(connection, Identity(process, name, user.password)).Error();
}

// Reads the fields in the order of the reply, passing over two bytes before the versions and two
// before the builds, 30 bytes in all. A shorter reply gives a record of zeros, which CheckServer
// refuses.
IdentityReply ReadIdentityReply(ByteReader bytes) {
  IdentityReply reply{};
  bytes.Skip(2);
  reply.serverVersion = bytes.U32();
  reply.oldestClient = bytes.U32();
  reply.bodyMask = bytes.U32();
  bytes.Skip(2);
  reply.build = bytes.S32();
  reply.lowestBuild = bytes.S32();
  reply.highestBuild = bytes.S32();
  reply.servesBuiltClients = bytes.U8() != 0;
  reply.canEncrypt = bytes.U8() != 0;
  return bytes.Ok() ? reply : IdentityReply{};
}

// The low half of a version counts more.
bool IsAtLeast(uint32_t version, uint32_t oldest) {
  // Swaps the halves before comparing: 0xF0010807 weighs 0x0807F001 and so beats 0xF0010805, which
  // weighs 0x0805F001. The upper half only decides between equal lower ones.
  const auto weigh = [](uint32_t number) { return number << 16 | number >> 16; };
  return weigh(version) >= weigh(oldest);
}

bool FitsServer(const IdentityReply& server) {
  const int32_t build = BuildNumber();
  // The server's own build fits even if it lies outside the range; both ends of the range belong
  // to it.
  return build == server.build || (build >= server.lowestBuild && build <= server.highestBuild);
}

bool AcceptsUpgrade() {
  PStr<31> hit;
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("UpgradeClient", nullptr);
  while (dialog && dialog->Step(hit)) continue;
  // No dialog, a cancelled one and a process that has to stop all count as a refusal.
  return dialog && !dialog->WasCancelled() && !gProcesses.MustStop();
}

int16_t CheckServer(const IdentityReply& server) {
  // The kinds of client have to agree before versions mean anything.
  if (server.servesBuiltClients != IsBuiltClient())
    return server.servesBuiltClients ? kBuiltClientsOnlyError : kWrongVersionError;
  if (IsBuiltClient() && !FitsServer(server)) {
    // Even an accepted upgrade ends in an error, so OpenConnection drops this connection either
    // way.
    if (AcceptsUpgrade()) RunClientUpgrade();
    return kWrongVersionError;
  }
  const bool fits =
      IsAtLeast(kOwnVersion, server.oldestClient) && IsAtLeast(server.serverVersion, kOldestServer);
  return fits ? 0 : kWrongVersionError;
}

// The server begins with a word in its own byte order: 0 when that is ours, -1 when it isn't, else
// the reason why it refuses the client.
int16_t ReadFirstWord(ServerConnection& connection) {
  int16_t word;
  if (const int16_t error = connection.ReceiveFirstWord(word); error != 0) return error;
  if (word == 0 || word == -1) {
    gCurrentServer.byteOrder = word == 0 ? std::endian::big : std::endian::little;
    return 0;
  }
  // A refusal comes in a byte order that isn't known yet, so it is recognized by its value: -13
  // from a server of the other order reads as -3073 here, and reversing it gives -13 again. A word
  // that matches no reason when reversed is returned as it came.
  constexpr int16_t kReasons[] = {-108, -13, -12};
  const int16_t reversed = ReverseBytes(word);
  const bool isReversed =
      std::find(std::begin(kReasons), std::end(kReasons), reversed) != std::end(kReasons);
  return isReversed ? reversed : word;
}

// So long a server may take to say what it is.
class ShortPatience {
 public:
  // The former timeout comes back when the scope ends, also on the early returns of Introduce.
  ShortPatience() : fBefore(gLinkHost.Current().receiveTimeout) {
    constexpr int32_t kSeconds = 20;
    gLinkHost.Current().receiveTimeout = kSeconds;
  }
  ~ShortPatience() { gLinkHost.Current().receiveTimeout = fBefore; }

 private:
  const int32_t fBefore;
};

int16_t Introduce(LinkState& process, IdentityReply& server) {
  const ShortPatience patience;
  ConnectionHold connection;
  connection.TakeNew(process);
  if (const int16_t error = ReadFirstWord(*connection); error != 0) return error;
  // The kind of client stands in the user's place here; the real user follows in a later identity.
  const ServerReply reply = SendIdentity(connection, Identity(process, kClientKind, {}));
  // Neither a body nor an error is taken for a server of the wrong version.
  if (!reply.HasBody()) return reply.Error() != 0 ? reply.Error() : kWrongVersionError;
  server = ReadIdentityReply(reply.Reader());
  connection->SetBodyMask(server.bodyMask);
  connection->isIdentified = true;
  return 0;
}

// The process may end meanwhile, so it is asked for again after each wait.
using ProcessFinder = LinkState& (*)();

int16_t OpenConnection(ProcessFinder find, intptr_t address) {
  intptr_t session, line;
  const int16_t component = DefaultNetworkComponent();
  int16_t error = ConnectToServerAddress(address, session, line, component);
  if (error != 0) return error;
  OpenRequestLog();
  // Introduce takes its hold from the process, so the connection has to be in place before.
  find().connection = std::make_shared<ServerConnection>(session, line, component);
  IdentityReply server{};
  error = Introduce(find(), server);
  // After a failed introduction the record is still zero, so this doesn't keep the answer of an
  // earlier server.
  gCurrentServer.canEncrypt = server.canEncrypt;
  // A new client may be fetched over the connection.
  if (error == 0) error = CheckServer(server);
  if (error != 0) find().connection.reset();
  return error;
}

// Notes the result in both places, success included, so that an old error doesn't outlast a call
// that worked.
int16_t Remember(int16_t error) { return LastError = gProcessStatus->requestError = error; }

}  // namespace

int16_t OpenServerConnection(intptr_t address) {
  gLinkHost.Current().connection.reset();
  return Remember(OpenConnection(gLinkHost.Current, address));
}

int16_t OpenSharedConnection() {
  const ProcessFinder find = gLinkHost.Application;
  // Once this is taken, each way out has to pass Give below; that is why the errors are collected
  // and not returned at once.
  if (!find().opening.Take()) return Remember(kZvNetConnectionLost);
  find().connection.reset();
  int16_t error = OpenConnection(find, gCurrentServer.address);
  if (error == 0) {
    // The hold ends with this block, before a refused user makes the connection go.
    ConnectionHold connection;
    connection.TakeNew(find());
    error = SendUser(connection, find(), gUserHost.Identity(find().process));
  }
  if (error != 0) find().connection.reset();
  find().opening.Give();
  return Remember(error);
}

int16_t SendUserIdentity(const UserIdentity& user) {
  ConnectionHold connection;
  return SendUser(connection, gLinkHost.Current(), user);
}

void NoteNewUser(bool (*hasNewUser)(ProcessNumber)) {
  // The owner of the connection in use is left out, since the server has heard of its user
  // already.
  const LinkState& told = ConnectionOwner();
  gLinkHost.ForEach([&](LinkState& process) {
    if (process.connection && &process != &told && hasNewUser(process.process))
      process.connection->hasOldUser = true;
  });
}

int16_t SendNewUser(ConnectionHold& connection, const LinkState& owner) {
  connection->hasOldUser = false;  // he may change again meanwhile
  const int16_t error = SendUser(connection, owner, gUserHost.Identity(owner.process));
  // Marked again, so that the new user is still due before the next request.
  if (error != 0) connection->hasOldUser = true;
  return error;
}

bool SendClientIdentity() {
  const ProcessNumber process = gLinkHost.Current().process;
  if (SendUserIdentity(gUserHost.Identity(process)) == 0) return true;
  gUserHost.DropUser(process);
  return false;
}

bool UserHost::LogInWithoutPassword(bool) { return SendClientIdentity(); }

void NameCurrentServer(PView name) {
  gCurrentServer.name = name;
  SetLocationServer(name, gCurrentServer.addressText);
}

bool ReconnectToServer(intptr_t address) {
  // Nothing is tried here; the answer is whether the last request went well.
  if (!gCurrentServer.reconnects) return GetLastRequestError() == 0;
  const std::shared_ptr<ServerConnection>& own = ConnectionOwner().connection;
  if (!own || own->IsGivenUp()) return false;
  const intptr_t line = own->Line();
  const auto sharesLine = [line](const LinkState& process) {
    return process.connection && process.connection->Line() == line;
  };
  const ProcessNumber current = gLinkHost.Current().process;
  gLinkHost.ForEach([&](LinkState& process) {
    // The others on the same line must not use it while it is being rebuilt. The running process
    // does that work, so it can't be paused; the flag notes who was, and just those are resumed.
    process.pausedByReconnection = process.process != current && sharesLine(process);
    if (process.pausedByReconnection) gProcesses.Pause(process.process);
  });
  intptr_t session, connection;
  const int16_t error =
      ConnectToServerAddress(address, session, connection, DefaultNetworkComponent(), true);
  gLinkHost.ForEach([&](LinkState& process) {
    // Done for the running process, too, but only if the line is back. Resuming happens after a
    // failure as well, or the paused processes would wait forever.
    if (error == 0 && sharesLine(process)) process.connection->ForgetFailure();
    if (process.pausedByReconnection) gProcesses.Resume(process.process);
    process.pausedByReconnection = false;
  });
  return Remember(error) == 0;
}

void CloseServerSession() {
  gLinkHost.Current().connection.reset();
  // The log serves the connections of all processes, so it closes with the last of them.
  bool hasSessions = false;
  gLinkHost.ForEach(
      [&](const LinkState& process) { hasSessions |= process.connection != nullptr; });
  if (!hasSessions) CloseRequestLog();
}

}  // namespace zv
