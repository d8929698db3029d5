#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "net/protocol/wrong_passwords.h"
#include "server/backups.h"
#include "server/client.h"
#include "server/discovery.h"
#include "server/encryption.h"
#include "server/health.h"
#include "server/index_building.h"
#include "server/locks.h"
#include "server/loop.h"
#include "server/options.h"
#include "server/records.h"
#include "server/refusals.h"
#include "server/resources.h"
#include "server/schema.h"
#include "server/semaphores.h"
#include "server/store.h"
#include "server/users.h"

namespace zv::server {

// A process that runs methods for other clients.
struct Helper {
  std::string name;
  int16_t process;
  std::deque<std::string> calls;  // as they will be sent to it
};

class Server {
 public:
  explicit Server(Options options);
  ~Server();

  // Until it is told to stop.
  void Run();

  uint16_t Port() const { return fPort; }
  const std::string& DatabaseName() const { return fDatabaseName; }

  // Null when there are too many.
  std::unique_ptr<Session> NewSession(Client& client, uint16_t channel);
  void SessionEnded(Session& session);
  Session* FindSession(int16_t process) const;
  const std::map<int16_t, Session*>& Sessions() const { return fSessions; }

  const std::map<int, std::unique_ptr<Client>>& Clients() const { return fClients; }
  // Who comes back with another line always has it.
  bool HasRoomFor(const Client& client) const;
  void EndClient(int id);

  void CountRequest() { ++fRequests; }
  struct Load {
    int32_t processorPercent, requestsPerSecond;
  };
  // Since it was asked last.
  Load MeasureLoad();

  bool IsShuttingDown() const { return fIsShuttingDown; }
  // The file is damaged: what is in it can still be read.
  bool IsReadOnly() const { return health.IsDamaged(); }

  // False when the structure's resources contradict each other.
  bool ReadSchema();
  // How clients find this server, and how much memory it takes.
  void UseServerSettings();
  // After a failed change: everything is read again from the file.
  void Recover();

  // Tells clients what changed: all but the one that did it, and all when the server did.
  void NotifyClients(const ResourceNotice& notice, const Client* originator);

  const Options options;
  Loop loop;
  Store store;
  HealthCheck health;
  Backups backups;
  Schema schema;
  DatabaseResources resources;
  EditLocks editLocks;
  Records records;
  Locks locks;
  Semaphores semaphores;
  Users users;
  WrongPasswords wrongPasswords;
  std::vector<Helper> helpers;
  IndexBuilder indexBuilder;
  Encryption encryption;
  Refusals refusals;

 private:
  void ReadByteOrders() const;
  void Listen();
  void Accept();
  bool MayConnect(uint32_t address) const;
  void MakeRoomForStranger();
  void WarnOfOpenUsers() const;
  void WatchSignals();
  void ShutDown();
  void EndWhenAlone(std::chrono::milliseconds wait);

  std::string fDatabaseName;
  int fListener = -1;
  int fSignals = -1;
  std::unique_ptr<Discovery> fDiscovery;
  std::vector<std::string> fAccessList;
  uint16_t fPort = 0;
  bool fIsShuttingDown = false;
  std::optional<Loop::Timer> fLonely;  // ends the server when nobody comes
  int fLastClient = 0;
  int64_t fRequests = 0;
  Loop::Time fMeasured;
  int64_t fMeasuredRequests = 0, fMeasuredMicroseconds = 0;
  int16_t fLastProcess = 0;
  std::map<int, std::unique_ptr<Client>> fClients;
  std::map<int16_t, Session*> fSessions;
};

}  // namespace zv::server
