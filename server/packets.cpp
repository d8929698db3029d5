#include "server/packets.h"

#include <errno.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <utility>

namespace zv::server {
namespace {

constexpr size_t kMostUnsentBytes = 64 << 20;

}  // namespace

PacketStream::PacketStream(Loop& loop, int socket) : fLoop(loop), fSocket(socket) {}

PacketStream::~PacketStream() {
  if (fReceiver && !fIsLost) fLoop.Forget(fSocket);
  close(fSocket);
}

void PacketStream::Start(PacketReceiver* receiver) {
  fReceiver = receiver;
  fLoop.Watch(fSocket, EPOLLIN, [this](uint32_t events) { HandleEvents(events); });
}

void PacketStream::Queue(uint16_t channel, std::string_view bytes) {
  fOut += bytes;
  fUnsent.push_back({channel, fOut.size()});
}

void PacketStream::SendPacket(PacketKind kind, uint16_t channel, uint32_t length,
                              std::string_view message) {
  const PacketHeader header(kind, channel, length);
  fOut.append(reinterpret_cast<const char*>(&header), sizeof header);
  Queue(channel, message);
}

void PacketStream::DropUnsent(uint16_t channel) {
  std::string kept;
  std::vector<Unsent> packets;
  size_t start = 0;
  for (const Unsent& packet : fUnsent) {
    if (packet.channel != channel || start < fWritten) {
      kept += std::string_view(fOut).substr(start, packet.end - start);
      packets.push_back({packet.channel, kept.size()});
    }
    start = packet.end;
  }
  fOut = std::move(kept);
  fUnsent = std::move(packets);
}

void PacketStream::Flush() {
  while (!fIsLost && fWritten < fOut.size()) {
    const ssize_t sent =
        send(fSocket, fOut.data() + fWritten, fOut.size() - fWritten, MSG_NOSIGNAL);
    if (sent > 0) {
      fWritten += size_t(sent);
    } else if (errno != EINTR) {
      if (errno != EAGAIN || fOut.size() - fWritten > kMostUnsentBytes) Lose();
      break;
    }
  }
  const bool isDone = fWritten == fOut.size();
  if (isDone) {
    fOut.clear();
    fUnsent.clear();
    fWritten = 0;
  }
  if (!fIsLost && fWaitsToWrite == isDone) {
    fWaitsToWrite = !isDone;
    fLoop.Change(fSocket, fWaitsToWrite ? EPOLLIN | EPOLLOUT : uint32_t(EPOLLIN));
  }
}

void PacketStream::Lose() {
  if (fIsLost) return;
  fIsLost = true;
  fLoop.Forget(fSocket);
  fReceiver->ConnectionLost();
}

void PacketStream::HandleEvents(uint32_t events) {
  if (fIsLost) return;
  if (events & EPOLLOUT) Flush();
  if (events & (EPOLLIN | EPOLLHUP | EPOLLERR) && !ReadAvailable()) Lose();
}

bool PacketStream::ReadAvailable() {
  char buffer[64 * 1024];
  while (!fIsLost) {
    const ssize_t got = recv(fSocket, buffer, sizeof buffer, 0);
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) return got < 0 && errno == EAGAIN;
    if (!TakeBytes({buffer, size_t(got)})) return false;
    if (size_t(got) < sizeof buffer) break;
  }
  return true;
}

bool PacketStream::TakeBytes(std::string_view bytes) {
  while (!bytes.empty() && !fIsLost) {
    const bool inHeader = fHeaderBytes < sizeof fHeader;
    const size_t left = inHeader ? sizeof fHeader - fHeaderBytes : fHeader.length - fMessage.size();
    const std::string_view part = bytes.substr(0, left);
    bytes.remove_prefix(part.size());
    if (inHeader) {
      std::memcpy(reinterpret_cast<char*>(&fHeader) + fHeaderBytes, part.data(), part.size());
      fHeaderBytes += part.size();
    } else {
      fMessage += part;
    }
    if (part.size() == left && !(inHeader ? FinishHeader() : FinishMessage())) return false;
  }
  return true;
}

bool PacketStream::FinishHeader() {
  if (!fHeader.IsValid()) return false;
  if (fHeader.kind != kMessagePacket) return FinishMessage();
  return fHeader.length <= kLongestMessage && (fHeader.length > 0 || FinishMessage());
}

bool PacketStream::FinishMessage() {
  fHeaderBytes = 0;
  return fReceiver->ReceivePacket(fHeader, std::exchange(fMessage, {}));
}

}  // namespace zv::server
