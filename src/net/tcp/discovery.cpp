/*
 * Finds servers on the local network by datagrams, and answers those who look for them. A question
 * is a DiscoveryRecord sent to all machines; ServerAnnouncement returns its own record to the
 * asker, and ServerBrowser and ServerLookup pick out the answers of their service. ServerSearch
 * tries a name as a host first and may then go on with a ServerLookup. Both are driven by calling
 * Step until it returns true, and leave their result in a NetworkCallBlock that must outlive them.
 */
#include "net/tcp/discovery.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "platform/base/clock.h"
#include "platform/base/core_foundation.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

// Stands in the machine field of a lookup's question, so that Take can tell it from an answer.
constexpr char kLookupMark[] = "\t";

template <size_t N>
std::string_view Text(const char (&field)[N]) {
  // A field that is full to its last byte has no terminator, so the search for one stops at N.
  return {field, strnlen(field, N)};
}

template <size_t N>
void SetText(char (&field)[N], std::string_view text) {
  // Writes no terminator, so the field must hold zeros before.
  text.copy(field, N - 1);
}

// The next record that waits; others are skipped.
bool Receive(DatagramSocket& socket, DiscoveryRecord& record, uint32_t& ip, uint16_t& port) {
  int32_t length;
  // A longer datagram reports its whole length although it was cut, so it can't pass for a record.
  while ((length = SocketRecvFrom(socket, &record, sizeof record, ip, port)) >= 0)
    if (length == sizeof record) return true;
  return false;
}

// The length has one byte, so a text may have 255 at most.
void AppendPString(std::vector<uint8_t>& list, std::string_view text) {
  list.push_back(static_cast<uint8_t>(text.size()));
  list.insert(list.end(), text.begin(), text.end());
}

}  // namespace

DiscoveryRecord::DiscoveryRecord(std::string_view machineName, std::string_view serviceName,
                                 std::string_view databaseName) {
  SetText(machine, machineName);
  SetText(service, serviceName);
  SetText(database, databaseName);
}

PStr<255> GetMachineName() {
  PStr<255> name;
  if (const CFOwned<CFString> own = CSCopyMachineName())
    CFStringGetPascalString(own.get(), name.bytes, sizeof name.bytes, kTextEncodingMacRoman);
  constexpr int16_t kNameResource = -16413;
  // The name in the resource is used only if the system gave none.
  const Handle stored = name.IsEmpty() ? GetString(kNameResource) : nullptr;
  return stored ? PStr<255>(PView(reinterpret_cast<ConstStr255Param>(*stored))) : name;
}

bool ServerBrowser::Ask(std::string_view machine) {
  // The empty database makes the servers of this service answer whatever theirs is called.
  const DiscoveryRecord question(machine, fService, {});
  return SocketSendTo(fSocket, &question, sizeof question, kAllMachines, fPort);
}

bool ServerBrowser::NextAnswer(FoundServer& server) {
  DiscoveryRecord answer;
  uint16_t port;
  while (Receive(fSocket, answer, server.ip, port)) {
    if (Text(answer.service) != fService) continue;
    server.database = Text(answer.database);
    server.machine = Text(answer.machine);
    return true;
  }
  return false;
}

// Takes the answers that have come so far and waits for no more. Each server gives three Pascal
// strings: database, machine and address. The list belongs to the browser, and the next call
// overwrites it.
int32_t ServerBrowser::Collect(const uint8_t*& list) {
  int32_t count = 0;
  fList.clear();
  for (FoundServer server; NextAnswer(server); ++count) {
    AppendPString(fList, server.database);
    AppendPString(fList, server.machine);
    AppendPString(fList, FormatIPv4(server.ip));
  }
  list = fList.data();
  return count;
}

ServerLookup::ServerLookup(PView name, std::string service, uint16_t port, NetworkCallBlock& call)
    : fService(std::move(service)), fPort(port), fCall(&call), fStart(TickCount()) {
  // "Sales", a tab and "Mac1" ask for the database Sales on the machine Mac1. Without a tab the
  // whole name is the database, and fMachine stays empty.
  const size_t tab = std::min(name.find('\t'), name.size());
  fMachine =
      name.substr(std::min(tab + 1, name.size())).substr(0, sizeof(DiscoveryRecord::machine) - 1);
  // The machine was cut to what its field can hold, as the names in answers are; else a long one
  // would never compare equal.
  const DiscoveryRecord question(kLookupMark, fService, name.substr(0, tab));
  fHasAsked = SocketSendTo(fSocket, &question, sizeof question, kAllMachines, fPort);
  call.result = kZvNetPending;
}

ServerLookup::~ServerLookup() {
  // Whoever polls the call block would otherwise see it pending forever. After Step has returned
  // true, fCall is null and the result stays.
  if (fCall) fCall->result = kZvNetNoSuchAddress;
}

void ServerLookup::Take(const DiscoveryRecord& answer, uint32_t ip) {
  const bool isQuestion = Text(answer.machine) == kLookupMark;
  if (isQuestion || Text(answer.service) != fService) return;
  const bool isWanted = !fMachine.empty() && Text(answer.machine) == fMachine;
  // The first answer is kept in reserve; only the wanted machine replaces it.
  if (fFound && !isWanted) return;
  fFound = std::make_unique<ServerAddress>(ip, fPort, FormatIPv4(ip));
  fHasWanted = isWanted;
}

bool ServerLookup::Step() {
  DiscoveryRecord answer;
  uint32_t ip;
  uint16_t port;
  while (!fHasWanted && Receive(fSocket, answer, ip, port)) Take(answer, ip);

  constexpr uint32_t kPatience = 2 * kTicksPerSecond;
  // Only the wanted machine ends the wait early. Any other answer is used after two seconds, as
  // the wanted one may still come; if the question couldn't be sent, there is nothing to wait for.
  const bool isOver = fHasWanted || !fHasAsked || TickCount() - fStart >= kPatience;
  if (!isOver) return false;
  // The block is given up here, so Step must not be called again once it has returned true.
  NetworkCallBlock* call = std::exchange(fCall, nullptr);
  // Must be read before release() empties fFound. The address then belongs to whoever holds the
  // call block.
  const bool isFound = fFound != nullptr;
  call->address = reinterpret_cast<intptr_t>(fFound.release());
  call->result = isFound ? 0 : kZvNetNoSuchAddress;
  return true;
}

ServerSearch::ServerSearch(const TcpSettings& settings, PView name, Names names,
                           NetworkCallBlock& call)
    : fSettings(settings), fName(name), fNames(names), fCall(&call), fHost(name, settings.port) {
  call.result = kZvNetPending;
}

ServerSearch::~ServerSearch() {
  if (fCall) fCall->result = kZvNetNoSuchAddress;
}

bool ServerSearch::Step() {
  if (fDatabase) return fDatabase->Step();
  if (!fHost.IsOver()) return false;
  std::unique_ptr<ServerAddress> address = fHost.Take();
  // From here on the destructor leaves the block alone: it is either settled below or handed to
  // the lookup, which then settles it.
  NetworkCallBlock& call = *std::exchange(fCall, nullptr);
  if (!address && fNames == Names::kHostsAndDatabases) {
    fDatabase.emplace(fName, fSettings.soughtService, fSettings.port, call);
    return false;
  }
  // Set before release(), which leaves the pointer null.
  call.result = address ? 0 : kZvNetNoSuchAddress;
  call.address = reinterpret_cast<intptr_t>(address.release());
  return true;
}

ServerAnnouncement::ServerAnnouncement(std::string_view service, std::string_view database,
                                       uint16_t port)
    : fRecord(GetMachineName().View(), service, database), fSocket(port) {
  // With a tab as its machine name, this record would be taken for a question by lookups.
  for (auto* field : {&fRecord.machine, &fRecord.service, &fRecord.database})
    std::replace(std::begin(*field), std::end(*field), '\t', '_');
}

// While paused, questions are still read but dropped, so that none is answered late.
void ServerAnnouncement::AnswerAll(bool isPaused) {
  DiscoveryRecord question;
  uint32_t ip;
  uint16_t port;
  while (Receive(fSocket, question, ip, port)) {
    const std::string_view wanted = Text(question.database);
    const bool isForUs = Text(question.service) == Text(fRecord.service) &&
                         (wanted.empty() || wanted == Text(fRecord.database));
    if (isForUs && !isPaused) SocketSendTo(fSocket, &fRecord, sizeof fRecord, ip, port);
  }
}

}  // namespace zv
