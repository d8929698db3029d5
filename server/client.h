#pragma once

// One client application: its connection, its sessions and what they share.

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "net/protocol/notices.h"
#include "server/packets.h"
#include "server/session.h"

namespace zv::server {

class Client : public PacketReceiver {
 public:
  Client(Server& server, int id, std::unique_ptr<Line> line, uint32_t address);
  ~Client() override;

  int ID() const { return fID; }
  uint32_t Address() const { return fAddress; }
  const std::map<uint16_t, std::unique_ptr<Session>>& Sessions() const { return fSessions; }

  // Messages leave at the next Flush.
  void Send(uint16_t channel, std::string_view message);
  void Send(uint16_t channel, std::vector<char> message);
  void Flush();
  bool IsReaderBehind() const { return fStream.IsReaderBehind(); }
  // The session ended by itself; destroys it.
  void CloseChannel(uint16_t channel);

  // Whose password it has given.
  std::set<int16_t> provenUsers;
  int identifyingRounds = 0;  // that its password module has had
  void Trust() { fStream.Trust(); }
  bool IsTrusted() const { return fStream.IsTrusted(); }
  bool IsIdentified() const;  // in one of its sessions

  // Sets and selections with names for all its sessions.
  NamedWork sharedWork;
  size_t KeptBytes();  // with what its sessions work on

  // Kept until the next reply to one of the client's identified sessions, and sent ahead of it.
  void Notify(const ResourceNotice& notice);
  void NotifyStructureChange(const StructureChangeRecord& record);
  void Announce(Loop::Time end) { fEnd = end; }  // of the server; one that is past takes it back
  void SendPushed(Session& session);
  void PushForTest();
  // The connection ends as if the network had failed.
  void Break() { fStream.Break(); }
  // Notices are of use only to a client that has read the resource map.
  void StartNotices() { fWantsNotices = true; }

  bool ReceivePacket(const PacketHeader& header, std::string message) override;
  void ConnectionLost() override;
  void LineLost() override;
  void AboutToSend() override;

 private:
  [[nodiscard]] bool Resume(std::string_view request);
  [[nodiscard]] bool OpenChannel(uint16_t channel);
  void ExpectHello();
  void ExpectIdentity();

  Server& fServer;
  const int fID;
  const uint32_t fAddress;
  PacketStream fStream;
  LineSecret fSecret{};
  std::optional<Loop::Timer> fPatience, fFlush;
  std::map<uint16_t, std::unique_ptr<Session>> fSessions;
  bool fWantsNotices = false;
  std::vector<ResourceNotice> fNotices;
  std::vector<StructureChangeRecord> fStructureChanges;
  std::optional<Loop::Time> fEnd;
};

}  // namespace zv::server
