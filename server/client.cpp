/*
 * Serves one connected client over one packet stream. ReceivePacket opens, feeds and drops
 * sessions by channel number; replies are queued with Send and leave with Flush. Notices,
 * structure changes and the announced end gather in the client until SendPushed hands them to one
 * session and empties them. fPatience serves in turn the wait for a first word, for identification
 * and for a lost line to come back, so whoever sets it must have cancelled or reset the one
 * before.
 */
#include "server/client.h"

#include <sys/random.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "server/server.h"

namespace zv::server {
namespace {

// The smaller limit holds while IsTrusted() is false.
constexpr size_t kMostChannels = 1000, kMostOfStrangers = 4;
constexpr auto kTimeToIdentify = std::chrono::seconds(30);

// The first word of a session: whether it is served, and in which byte order.
enum FirstWord : int16_t {
  kSameOrder = 0,
  kOtherOrder = -1,
  kTooManySessions = -12,
  kClosing = -13
};

}  // namespace

Client::Client(Server& server, int id, std::unique_ptr<Line> line, uint32_t address)
    : fServer(server), fID(id), fAddress(address), fStream(server.loop, std::move(line)) {
  fStream.Start(this);
  Greeting greeting;
  PBuffer(greeting.databaseName).Assign(server.DatabaseName());
  if (getrandom(fSecret.data(), fSecret.size(), 0) == ssize_t(fSecret.size()))
    greeting.SetSecret(fSecret);
  fStream.SendGreeting(greeting);
  fStream.Flush();
  fStream.IsSilent() ? ExpectHello() : ExpectIdentity();
}

// The callbacks of both timers hold `this`, so one that still runs must not outlive the client.
// They reset their member first when they fire, so only pending timers are cancelled here.
Client::~Client() {
  for (const auto& timer : {fPatience, fFlush})
    if (timer) fServer.loop.Cancel(*timer);
}

bool Client::IsIdentified() const {
  return std::ranges::any_of(fSessions,
                             [](const auto& entry) { return entry.second->IsIdentified(); });
}

// Who waits for the greeting doesn't know that it will be encrypted. He comes back when he does.
void Client::ExpectHello() {
  constexpr auto kTimeToSpeak = std::chrono::seconds(2);
  fPatience = fServer.loop.After(kTimeToSpeak, [this] {
    // Reset first, as ExpectIdentity puts a new timer in the same place. Its thirty seconds start
    // only now, after the two that have passed.
    fPatience.reset();
    if (!fStream.IsSilent()) return ExpectIdentity();
    fStream.Refuse(kMustEncrypt);
    Break();
  });
}

// Connections that say nothing would keep others out.
void Client::ExpectIdentity() {
  fPatience = fServer.loop.After(kTimeToIdentify, [this] {
    fPatience.reset();
    if (!IsIdentified()) Break();
  });
}

void Client::Send(uint16_t channel, std::string_view message) {
  fStream.SendPacket(kMessagePacket, channel, uint32_t(message.size()), message);
}

void Client::Send(uint16_t channel, std::vector<char> message) {
  fStream.SendMessage(channel, std::move(message));
}

// All that change something in one turn of the loop share the wait for the disk. Requests that have
// come together are answered together.
void Client::Flush() {
  if (fServer.store.IsOnDisk() && !fStream.ExpectsToSendMore()) return fStream.Flush();
  // The flush that is already waiting takes this message along too.
  if (fFlush) return;
  fFlush = fServer.loop.After({}, [this] {
    fFlush.reset();
    fStream.Flush();
  });
}

void Client::AboutToSend() { fServer.store.PutOnDisk(); }

// Destroys the session, so a session that calls this must not touch its own members afterwards.
void Client::CloseChannel(uint16_t channel) {
  fSessions.erase(channel);
  fStream.SendPacket(kClosePacket, channel, 0);
  fStream.Flush();
}

size_t Client::KeptBytes() {
  constexpr size_t kSemaphore = 256;
  size_t bytes = sharedWork.Bytes();
  for (const auto& [channel, session] : fSessions)
    bytes +=
        session->work.Bytes() + fServer.semaphores.CountHeldBy(session->Process()) * kSemaphore;
  return bytes;
}

void Client::Notify(const ResourceNotice& notice) {
  if (fWantsNotices && std::find(fNotices.begin(), fNotices.end(), notice) == fNotices.end())
    fNotices.push_back(notice);
}

void Client::NotifyStructureChange(const StructureChangeRecord& record) {
  constexpr size_t kMostChanges = 100;
  const bool isKnown =
      std::any_of(fStructureChanges.begin(), fStructureChanges.end(), [&](const auto& waiting) {
        // Once kEverything waits, it covers any further change. Other records are the same only
        // when all their bytes are.
        return waiting.kind == StructureChangeRecord::kEverything ||
               std::memcmp(&waiting, &record, sizeof record) == 0;
      });
  if (isKnown) return;
  fStructureChanges.push_back(record);
  if (fStructureChanges.size() <= kMostChanges) return;
  // The 101st different change replaces the whole list by one record that stands for all, so a
  // client that never asks can't make it grow without end.
  fStructureChanges.assign(1, {});
  fStructureChanges.front().kind = StructureChangeRecord::kEverything;
}

void Client::PushForTest() {
  if (!fWantsNotices) return;
  fNotices.push_back({"XCXC"_4, 0, 1, ResourceNotice::kChanged});
  Announce({});
}

void Client::SendPushed(Session& session) {
  const auto send = [&](PushedStatus status, const ByteWriter& block, size_t length) {
    ByteWriter header(session.Order());
    header.U16(uint16_t(status));
    header.U32(uint32_t(length));
    session.Send(header.View());
    if (block.Size() > 0) session.Send(block.View());
  };
  if (!fNotices.empty()) {
    ByteWriter block(session.Order());
    // The list is emptied as it is taken, so a notice goes out with one session's reply and not
    // again with the next. Each takes 4 + 2 + 4 + 1 + 1 = 12 bytes; three give a length of 36.
    for (const ResourceNotice& notice : std::exchange(fNotices, {})) {
      block.U32(notice.type);
      block.U16(uint16_t(notice.id));
      block.U32(uint32_t(notice.file));
      block.U8(notice.kind);
      block.U8(0);
    }
    send(kResourceNotices, block, block.Size());
  }
  if (!fStructureChanges.empty()) {
    ByteWriter block;
    for (const StructureChangeRecord& record : std::exchange(fStructureChanges, {}))
      block.Put(record);
    send(kStructureChanges, block, block.Size());
  }
  if (const auto end = std::exchange(fEnd, {})) {
    // Rounds down, not towards zero: an end 0.2 seconds ago gives -1, not 0, which would still
    // look like an end to come. Whatever is further past is held at -1 as well. The number travels
    // in the length, with no block behind it.
    const auto left = std::chrono::floor<std::chrono::seconds>(*end - Loop::Time::clock::now());
    send(kAnnouncement, ByteWriter(), uint32_t(std::max<int64_t>(left.count(), -1)));
  }
}

bool Client::ReceivePacket(const PacketHeader& header, std::string message) {
  const auto session = fSessions.find(header.channel);
  switch (header.kind) {
    case kOpenPacket: return session == fSessions.end() && OpenChannel(header.channel);
    case kClosePacket:
      if (session != fSessions.end()) fSessions.erase(session);
      // The client may open the same channel again, and old replies would then reach the new
      // session.
      fStream.DropUnsent(header.channel);
      return true;
    case kMessagePacket:
      // A message may still be on its way when CloseChannel ends its session, so an unknown
      // channel is no fault here, while opening a channel twice is.
      return session == fSessions.end() || session->second->Deliver(std::move(message));
    case kKeepAlivePacket:
    case kOldKeepAlivePacket:
      fStream.SendPacket(kKeepAlivePacket, header.channel, header.length);
      fStream.Flush();
      return true;
    case kCountPacket: fStream.Confirm(header.length); return true;
    case kResumptionPacket: return Resume(message);
    default: return false;
  }
}

// This one ends in either case: its line becomes that of the client that has come back.
bool Client::Resume(std::string_view request) {
  const auto resumption = ByteReader(request).Get<LineResumption>();
  for (const auto& [id, client] : fServer.Clients()) {
    if (client.get() == this || client->fSecret != resumption.secret || !client->fStream.Lasts())
      continue;
    if (!client->fStream.GoOnWith(fStream, resumption.received)) return false;
    // Otherwise the minute that LineLost gave would run out and break the client that has just
    // been resumed.
    if (client->fPatience) fServer.loop.Cancel(*std::exchange(client->fPatience, {}));
    break;
  }
  return false;
}

bool Client::OpenChannel(uint16_t channel) {
  std::unique_ptr<Session> session;
  FirstWord word = fServer.options.isLittleEndian ? kOtherOrder : kSameOrder;
  if (fServer.IsShuttingDown())
    word = kClosing;
  else if (fServer.HasRoomFor(*this) &&
           fSessions.size() < (IsTrusted() ? kMostChannels : kMostOfStrangers))
    session = fServer.NewSession(*this, channel);
  // NewSession may give none as well. A refusal still returns true: the client hears the word, the
  // connection stays, and the channel remains free for another try.
  if (!session && word != kClosing) word = kTooManySessions;
  if (session) fSessions.emplace(channel, std::move(session));
  ByteWriter first(word == kOtherOrder ? std::endian::little : std::endian::big);
  first.U16(uint16_t(word));
  Send(channel, first.View());
  fStream.Flush();
  return true;
}

// What it was working on waits for it, and so do those who want its records.
void Client::LineLost() {
  constexpr auto kTimeToComeBack = std::chrono::minutes(1);
  if (fSessions.empty()) return Break();
  // The wait for identification may still be running; a client whose line is lost gets its full
  // minute instead.
  if (fPatience) fServer.loop.Cancel(*fPatience);
  fPatience = fServer.loop.After(kTimeToComeBack, [this] {
    fPatience.reset();
    Break();
  });
}

void Client::ConnectionLost() {
  // Put off, because the stream that reports the loss is a member of this client. The callback
  // takes the server and the number, not `this`, since the client may be gone when it runs.
  fServer.loop.Soon([&server = fServer, id = fID] { server.EndClient(id); });
}

}  // namespace zv::server
