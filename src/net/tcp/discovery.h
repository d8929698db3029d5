// Servers and clients of the local network find each other by datagrams, which anybody can forge:
// who answers is known for sure only on an encrypted connection with an authority.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "net/tcp/datagram_socket.h"
#include "net/tcp/server_address.h"
#include "net/tcp/tcp_settings.h"
#include "toolbox/core/pstring.h"
#include "zvnet.h"

namespace zv {

// Question and answer alike. Texts end with a zero; what follows it means nothing.
struct DiscoveryRecord {
  char machine[32]{};  // empty in questions to all; a tab when a database is looked for
  char service[32]{};
  char database[32]{};  // empty: any

  DiscoveryRecord() = default;
  DiscoveryRecord(std::string_view machineName, std::string_view serviceName,
                  std::string_view databaseName);
};
static_assert(sizeof(DiscoveryRecord) == 96);

struct FoundServer {
  std::string database, machine;
  uint32_t ip = 0;
  bool operator==(const FoundServer&) const = default;
};

// As its owner named it; empty when it has none.
PStr<255> GetMachineName();

// Asks all servers of a service, again and again.
class ServerBrowser {
 public:
  ServerBrowser(std::string service, uint16_t port) : fService(std::move(service)), fPort(port) {}

  bool IsOpen() const { return fSocket.IsOpen(); }
  bool Ask(std::string_view machine = {});
  // The next answer that has come; false: none waits.
  bool NextAnswer(FoundServer& server);
  // All that wait, in the form of CollectServerAnswers; valid until the next call.
  int32_t Collect(const uint8_t*& list);

 private:
  const std::string fService;
  const uint16_t fPort;
  DatagramSocket fSocket;
  std::vector<uint8_t> fList;
};

// Looks for the server of a database, and for that on one machine rather than others.
class ServerLookup {
 public:
  // "database" or "database<tab>machine". The call is pending until the lookup is over.
  ServerLookup(PView name, std::string service, uint16_t port, NetworkCallBlock& call);
  ~ServerLookup();

  // True when it is over: the first answer has had two seconds to be replaced by the wanted one.
  bool Step();

 private:
  void Take(const DiscoveryRecord& answer, uint32_t ip);

  const std::string fService;
  const uint16_t fPort;
  std::string fMachine;
  NetworkCallBlock* fCall;
  DatagramSocket fSocket;
  uint32_t fStart;
  bool fHasAsked;
  bool fHasWanted = false;
  std::unique_ptr<ServerAddress> fFound;
};

// Finds where a server is: the address of its host or, when no host has the name and databases may
// be meant as well, the server of that database.
class ServerSearch {
 public:
  enum class Names : bool { kHosts, kHostsAndDatabases };
  // The call is pending until the search is over.
  ServerSearch(const TcpSettings& settings, PView name, Names names, NetworkCallBlock& call);

  ~ServerSearch();

  bool Step();  // true when it is over

 private:
  const TcpSettings& fSettings;
  const PStr<255> fName;
  const Names fNames;
  NetworkCallBlock* fCall;  // null: it is over, or the database's to end
  AddressLookup fHost;
  std::optional<ServerLookup> fDatabase;
};

// Answers for a server that we publish.
class ServerAnnouncement {
 public:
  ServerAnnouncement(std::string_view service, std::string_view database, uint16_t port);
  bool IsOpen() const { return fSocket.IsOpen(); }
  void AnswerAll(bool isPaused);

 private:
  DiscoveryRecord fRecord;
  DatagramSocket fSocket;
};

}  // namespace zv
