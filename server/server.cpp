/*
 * Brings up a database and serves it until the loop stops. The constructor reads the structure and
 * settings; Run opens the port, watches for signals and enters the loop, from which the rest is
 * called. Accept turns connections into clients, which own their lines and are known by id;
 * sessions are known by process number, in fSessions. When a session or client ends, its locks and
 * claims must be released here, and the last client to go may end the server.
 */
#include "server/server.h"

#include <arpa/inet.h>
#include <malloc.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <signal.h>
#include <sys/epoll.h>
#include <sys/resource.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "net/protocol/access_list.h"
#include "platform/files/resources.h"
#include "server/database_text.h"
#include "server/text_settings.h"
#include "toolbox/core/password_scrambling.h"
#include "toolbox/core/swap_templates.h"

namespace zv::server {
namespace {

constexpr int kMostClients = 200;    // that have logged in
constexpr int kMostStrangers = 200;  // the others
constexpr size_t kMostSessions = 2000;
constexpr auto kShutDownTime = std::chrono::seconds(10);
constexpr auto kTimeToHear = std::chrono::seconds(10);  // so often idle clients ask
constexpr auto kFirstClientWait = std::chrono::minutes(2);
constexpr auto kNextClientWait = std::chrono::seconds(3);

void SetOption(int socket, int level, int option, int value = 1) {
  setsockopt(socket, level, option, &value, sizeof value);
}

// A client that has vanished is known after a minute, and lets go of its records.
void LookForVanished(int connection) {
  constexpr int kIdleSeconds = 30, kInterval = 10, kProbes = 3, kMilliseconds = 60'000;
  SetOption(connection, SOL_SOCKET, SO_KEEPALIVE);
  SetOption(connection, IPPROTO_TCP, TCP_KEEPIDLE, kIdleSeconds);
  SetOption(connection, IPPROTO_TCP, TCP_KEEPINTVL, kInterval);
  SetOption(connection, IPPROTO_TCP, TCP_KEEPCNT, kProbes);
  SetOption(connection, IPPROTO_TCP, TCP_USER_TIMEOUT, kMilliseconds);
}

}  // namespace

// Byte orders must be known before the schema is read from a little-endian database. New text
// settings are stored before they are read, so that they count from this start on. A read-only
// database skips the steps that write.
Server::Server(Options given)
    : options(std::move(given)),
      store(options.database, Store::kOpen),
      health(store, loop, options.database, options.keepsCopies),
      backups(store, loop, health, options.database, options.keepsCopies),
      resources(store),
      records(store, schema),
      users(store, options.scramblingKey),
      indexBuilder(*this),
      encryption(options.database),
      refusals(options.refusals),
      fDatabaseName(store.Meta("name", "Database")) {
  if (options.isLittleEndian) ReadByteOrders();
  if (!ReadSchema()) throw StorageError(options.database + ": the structure is damaged");
  if (!IsReadOnly()) {
    Change change(store);
    TakeNewTextSettings(resources);
    change.Commit();
  }
  ReadTextSettings(resources);
  if (!IsReadOnly()) indexBuilder.RunAtStart();
}

// Clients go one at a time while the server's other members still exist, and the descriptors are
// closed after them.
Server::~Server() {
  while (!fClients.empty()) fClients.erase(fClients.begin());
  if (fListener >= 0) close(fListener);
  if (fSignals >= 0) close(fSignals);
}

// Where the numbers of resources lie.
void Server::ReadByteOrders() const {
  gPasswordKey = options.scramblingKey;
  if (OpenProgramResources() == -1 || LoadByteSwapTemplates() != 0)
    throw StorageError("ByteSwap.txt can't be read");
}

// One that can't be read leaves the one that is known.
bool Server::ReadSchema() {
  Schema stored;
  const bool isSound = stored.Read([this](ResType type, int16_t id) {
    const auto resource = resources.Get(kStructureFile, type, id);
    return resource ? resource->data : std::string();
  });
  if (isSound) schema = std::move(stored);
  return isSound;
}

// Drops what is remembered of records and reads the structure again from the store. If that fails,
// the schema in use stays.
void Server::Recover() {
  records.Forget();
  ReadSchema();
}

void Server::Run() {
  Listen();
  WatchSignals();
  if (options.isOneShot) EndWhenAlone(kFirstClientWait);
  const bool isByHand = options.readyDescriptor < 0;  // somebody reads what it says
  // The port is reported after Listen, since it may have been chosen there, and connections can
  // already queue up. Closing the descriptor tells the reader that nothing more follows.
  if (!isByHand) {
    dprintf(options.readyDescriptor, "%d\n", fPort);
    close(options.readyDescriptor);
  } else {
    std::fprintf(stderr, "%s is served on port %d\n", options.database.c_str(), fPort);
    if (!options.isLocal) WarnOfOpenUsers();
  }
  store.ShareWaits();
  loop.Run();
  if (isByHand) std::fprintf(stderr, "%s isn't served any more\n", options.database.c_str());
}

// Each of the two may do everything.
void Server::WarnOfOpenUsers() const {
  for (const int16_t id : {kDesignerUser, kAdministratorUser})
    if (const UserRecord* user = users.User(id); user && user->password.IsEmpty())
      std::fprintf(stderr,
                   "The user \"%s\" has no password: whoever reaches this port may do everything. "
                   "Set one on the page \"Users\" of the toolkit\n",
                   FromDatabaseText(user->name.View()).c_str());
}

void Server::Listen() {
  fListener = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  SetOption(fListener, SOL_SOCKET, SO_REUSEADDR);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  const uint16_t port = options.port.value_or(ReadPort(resources));
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(options.isLocal ? INADDR_LOOPBACK : INADDR_ANY);
  // With port 0 the system chooses one, so getsockname asks for the real number, which goes into
  // fPort.
  socklen_t size = sizeof address;
  auto* generic = reinterpret_cast<sockaddr*>(&address);
  if (bind(fListener, generic, size) != 0 || listen(fListener, 128) != 0 ||
      getsockname(fListener, generic, &size) != 0)
    throw std::runtime_error(
        "port " + std::to_string(port) +
        (errno == EACCES ? " belongs to the system: choose one from 1024 on" : " is taken"));
  fPort = ntohs(address.sin_port);
  // Connections from this machine alone aren't encrypted. If encryption is wanted and can't be
  // had, the server doesn't start, rather than serve in the clear.
  if (!options.isLocal && ReadWhetherToEncrypt(resources) &&
      !(encryption.IsPossible() && encryption.Listen(fListener)))
    throw std::runtime_error(
        "its connections can't be encrypted: \"cert.pem\" and \"key.pem\" must lie beside the "
        "database, and whoever runs the server must be allowed to read them. With --local it "
        "serves this machine alone, without encryption");
  loop.Watch(fListener, EPOLLIN, [this](uint32_t) { Accept(); });
  UseServerSettings();
}

// Can run again when settings change. The old Discovery goes before a new one is made, so two
// don't exist at once, and none is left when publication is off or the server is local.
void Server::UseServerSettings() {
  store.KeepInMemory(ReadDataCacheSize(resources));
  fAccessList = ReadAccessList(resources);
  const Publication publication = ReadPublication(resources, fDatabaseName);
  fDiscovery.reset();
  if (!options.isLocal && publication.isOn)
    fDiscovery = std::make_unique<Discovery>(loop, fPort, publication);
}

void Server::Accept() {
  sockaddr_in peer{};
  socklen_t size = sizeof peer;
  std::unique_ptr<Line> line;
  if (encryption.IsOn()) {
    line = encryption.Accept(peer);
  } else if (const int connection = accept4(fListener, reinterpret_cast<sockaddr*>(&peer), &size,
                                            SOCK_NONBLOCK | SOCK_CLOEXEC);
             connection >= 0) {
    line = PlainLine(connection);
  }
  // There is no line when the connection was gone again or couldn't be accepted; the listener
  // stays watched for the next.
  if (!line) return;
  // Small replies go out at once instead of waiting to be gathered with later ones.
  SetOption(line->Socket(), IPPROTO_TCP, TCP_NODELAY);
  LookForVanished(line->Socket());
  const uint32_t address = ntohl(peer.sin_addr.s_addr);
  // The address is checked before room is made, so one that is refused doesn't push out a client.
  if (!MayConnect(address)) {
    std::fprintf(stderr, "%s isn't among the addresses that may connect\n",
                 inet_ntoa(peer.sin_addr));
    return line->Refuse(kNotWelcome);
  }
  MakeRoomForStranger();
  const int id = ++fLastClient;
  fClients.emplace(id, std::make_unique<Client>(*this, id, std::move(line), address));
}

// The oldest of the address that has most of them goes, so that nobody keeps out others.
void Server::MakeRoomForStranger() {
  std::map<uint32_t, std::vector<int>> strangers;  // by address
  int count = 0;
  for (const auto& [id, client] : fClients) {
    if (client->IsTrusted()) continue;
    strangers[client->Address()].push_back(id);
    ++count;
  }
  if (count < kMostStrangers) return;
  const auto most = std::ranges::max_element(
      strangers, {}, [](const auto& ofAddress) { return ofAddress.second.size(); });
  EndClient(most->second.front());
}

// A client that has already logged in has its place and isn't turned away when the server is full.
bool Server::HasRoomFor(const Client& client) const {
  const auto known =
      std::ranges::count_if(fClients, [](const auto& entry) { return entry.second->IsTrusted(); });
  if (client.IsTrusted() || known < kMostClients) return true;
  std::fprintf(stderr, "there is no room for more than %d clients\n", kMostClients);
  return false;
}

// This machine always may, so that somebody can mend a list that keeps all others out.
bool Server::MayConnect(uint32_t address) const {
  return address >> 24 == IN_LOOPBACKNET || zv::MayConnect(fAccessList, address);
}

void Server::WatchSignals() {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGTERM);
  sigaddset(&signals, SIGINT);
  // The signals must be blocked, or they would end the process in the default way before the
  // descriptor could deliver them to the loop.
  sigprocmask(SIG_BLOCK, &signals, nullptr);
  fSignals = signalfd(-1, &signals, SFD_NONBLOCK | SFD_CLOEXEC);
  loop.Watch(fSignals, EPOLLIN, [this](uint32_t) {
    signalfd_siginfo info;
    if (read(fSignals, &info, sizeof info) > 0) ShutDown();
  });
}

// Clients get time to finish; asked a second time, or with nobody there, the server ends at once.
void Server::ShutDown() {
  if (fIsShuttingDown || fClients.empty()) return loop.Stop();
  fIsShuttingDown = true;
  constexpr auto kAll = kTimeToHear + kShutDownTime;
  for (const auto& [id, client] : fClients) client->Announce(Loop::Time::clock::now() + kAll);
  loop.After(kAll, [this] { loop.Stop(); });
}

// Measures since the previous call, and each call starts a new span, so two callers would shorten
// each other's. Half a second of processor time in two seconds gives 25 percent, and 30 requests
// give 15 a second. The time is that of all threads, so it can pass 100 percent.
Server::Load Server::MeasureLoad() {
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  const auto microseconds = [](const timeval& time) {
    return int64_t(time.tv_sec) * 1'000'000 + time.tv_usec;
  };
  const int64_t busy = microseconds(usage.ru_utime) + microseconds(usage.ru_stime);
  const Loop::Time now = std::chrono::steady_clock::now();
  // At least 1, so that two calls in the same microsecond don't divide by zero.
  const auto passed = std::max<int64_t>(
      std::chrono::duration_cast<std::chrono::microseconds>(now - fMeasured).count(), 1);
  const Load load{int32_t((busy - fMeasuredMicroseconds) * 100 / passed),
                  int32_t((fRequests - fMeasuredRequests) * 1'000'000 / passed)};
  fMeasured = now;
  fMeasuredMicroseconds = busy;
  fMeasuredRequests = fRequests;
  return load;
}

std::unique_ptr<Session> Server::NewSession(Client& client, uint16_t channel) {
  if (fSessions.size() >= kMostSessions) return nullptr;
  // Numbers run from 1 to INT16_MAX and then start over, skipping those in use. 0 is left out
  // because it means nobody as a holder. The limit on sessions above keeps numbers free, so the
  // search ends.
  do fLastProcess = fLastProcess == INT16_MAX ? int16_t(1) : int16_t(fLastProcess + 1);
  while (fSessions.count(fLastProcess));
  auto session = std::make_unique<Session>(*this, client, channel, fLastProcess);
  // The map has a bare pointer, while the caller owns the session. SessionEnded must take it out
  // before the session is gone.
  fSessions[fLastProcess] = session.get();
  return session;
}

// The process leaves the map first, so FindSession doesn't find it while its claims pass to
// others. Its number can be given out again later, so nothing may stay under it.
void Server::SessionEnded(Session& session) {
  const int16_t process = session.Process();
  fSessions.erase(process);
  session.GetClient().sharedWork.ForgetNewRecordsOf(process);
  locks.ReleaseAll(process);
  semaphores.ReleaseAll(process);
  std::erase_if(helpers, [&](const Helper& helper) { return helper.process == process; });
}

Session* Server::FindSession(int16_t process) const {
  const auto found = fSessions.find(process);
  return found == fSessions.end() ? nullptr : found->second;
}

// Erasing destroys the client, so the caller mustn't use it afterwards. Edit locks go by client
// id, unlike the locks of sessions. In one-shot mode the server waits 3 seconds more, in case
// another client comes.
void Server::EndClient(int id) {
  fClients.erase(id);
  editLocks.ReleaseAll(id);
  if (!fClients.empty()) return;
  malloc_trim(0);  // others on this machine may need what large sorts have left
  if (fIsShuttingDown)
    loop.Stop();
  else if (options.isOneShot)
    EndWhenAlone(kNextClientWait);
}

// A new wait replaces the one that is running. The timer forgets itself when it fires, so it isn't
// cancelled later, and it stops the loop just if no client has come meanwhile.
void Server::EndWhenAlone(std::chrono::milliseconds wait) {
  if (fLonely) loop.Cancel(*fLonely);
  fLonely = loop.After(wait, [this] {
    fLonely.reset();
    if (fClients.empty()) loop.Stop();
  });
}

// The originator is left out; with null, every client is told.
void Server::NotifyClients(const ResourceNotice& notice, const Client* originator) {
  for (const auto& [id, client] : fClients)
    if (client.get() != originator) client->Notify(notice);
}

}  // namespace zv::server
