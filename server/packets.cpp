/*
 * Carries packets over one connection, driven by the events of the loop. What is sent waits in
 * fOut, goes out through Write, and is then kept in fUnconfirmed as long as the client may ask for
 * it again. What arrives is put together to a header and a message and handed to the receiver. If
 * the client sends counts of what it has got, the stream outlives a broken line, and GoOnWith
 * continues it on the line of a newer stream. Start must come before anything that calls the
 * receiver.
 */
#include "server/packets.h"

#include <errno.h>
#include <sys/epoll.h>

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

namespace zv::server {
namespace {

// The smaller limit holds until fIsTrusted is set, so that a stranger can't make the server
// collect 256 MB.
constexpr size_t kLongestMessage = 256 << 20, kLongestOfStrangers = 64 << 10;
// A reader who takes nothing for so long loses the connection when so much waits for him.
constexpr size_t kMostUnreadBytes = 64 << 20;
constexpr auto kPatience = std::chrono::seconds(30);
// Beyond this he isn't read either, until he has taken some of it.
constexpr size_t kMostUnreadWhileReading = 4 << 20;
constexpr size_t kCopiedMessage = 16 << 10;  // shorter ones are copied behind their header
constexpr size_t kPiecesAtOnce = 64;
constexpr size_t kWorthSending = 64 << 10;  // whatever else is to come
constexpr uint32_t kMostUntold = 64 << 10;  // bytes that the client keeps for us
// More than can be on its way: a client who lets it come to this doesn't tell what he has got.
constexpr size_t kMostUnconfirmed = 16 << 20;

}  // namespace

// fPlace is where the oldest kept piece begins, in the client's count. That count starts behind
// the greeting, hence the negative start.
PacketStream::PacketStream(Loop& loop, std::unique_ptr<Line> line)
    : fLoop(loop), fLine(std::move(line)), fPlace(-int64_t(sizeof(Greeting))), fEvents(EPOLLIN) {}

// The timer and the handler both hold `this`, so neither may outlast the stream. A receiver is
// there only after Start, and only then is the socket watched.
PacketStream::~PacketStream() {
  if (fWatch) fLoop.Cancel(*fWatch);
  if (fReceiver && fLine) fLoop.Forget(fLine->Socket());
}

void PacketStream::Start(PacketReceiver* receiver) {
  fReceiver = receiver;
  fEvents = EPOLLIN;
  fLoop.Watch(fLine->Socket(), fEvents, [this](uint32_t events) { HandleEvents(events); });
}

// False: they are still at it, or it has failed.
bool PacketStream::Agree() {
  if (fLine->HasAgreed()) return true;
  fHasSpoken = true;
  if (!fLine->Agree()) return LoseLine(), false;
  // Whatever was queued before both sides agreed can go now; Write may lose the line in doing so,
  // which is why it is asked for again.
  Write();
  return fLine && fLine->HasAgreed();
}

void PacketStream::Queue(Piece piece) {
  fUnsent += piece.bytes.size();
  fOut.push_back(std::move(piece));
  // Without a line nobody takes anything, so the queue itself is limited. With one, WatchReader
  // does that.
  if (!fLine && fUnsent > kMostUnreadBytes) Lose();
}

// `length` goes into the header as it is and needn't be the size of `message`: SendMessage sends a
// header alone and queues the long message behind it, and a count packet carries its count there.
void PacketStream::SendPacket(PacketKind kind, uint16_t channel, uint32_t length,
                              std::string_view message) {
  const PacketHeader header(kind, channel, length);
  const auto* bytes = reinterpret_cast<const char*>(&header);
  std::vector<char> packet;
  packet.reserve(sizeof header + message.size());
  packet.assign(bytes, bytes + sizeof header);
  packet.insert(packet.end(), message.begin(), message.end());
  Queue({channel, false, std::move(packet)});
}

void PacketStream::SendMessage(uint16_t channel, std::vector<char> message) {
  const auto length = uint32_t(message.size());
  if (message.size() <= kCopiedMessage)
    return SendPacket(kMessagePacket, channel, length, {message.data(), message.size()});
  SendPacket(kMessagePacket, channel, length);
  // Moved and not copied. The mark says that it belongs to the header before it, so DropUnsent
  // doesn't part them.
  Queue({channel, true, std::move(message)});
}

void PacketStream::DropUnsent(uint16_t channel) {
  auto next = fOut.begin();
  // A piece that was sent in part must be finished, or the client would take the next packet for
  // its rest. Even an untouched first piece stays if it continues a packet, since its header has
  // already gone.
  const bool hasBegun = fWritten > 0 || (fLine && fLine->HoldsPiece());
  if (next != fOut.end() && hasBegun) ++next;
  while (next != fOut.end() && next->continuesPacket) ++next;
  while (next != fOut.end()) {
    if (next->channel == channel) {
      fUnsent -= next->bytes.size();
      next = fOut.erase(next);
    } else {
      ++next;
    }
  }
}

bool PacketStream::ExpectsToSendMore() const {
  return fHasMore && fUnsent > 0 && fUnsent < kWorthSending;
}

bool PacketStream::IsReaderBehind() const { return fUnsent > kMostUnreadWhileReading; }

// False: nothing more can be sent now.
bool PacketStream::SendSome() {
  iovec parts[kPiecesAtOnce];
  // fWritten counts what has gone of the first piece, so only that one starts in its middle.
  size_t count = 0, skipped = fWritten;
  for (auto piece = fOut.begin(); piece != fOut.end() && count < kPiecesAtOnce; ++piece) {
    parts[count++] = {piece->bytes.data() + skipped, piece->bytes.size() - skipped};
    skipped = 0;
  }
  const ssize_t sent = fLine->Send({parts, count});
  if (sent < 0) {
    // Kept at once, since LoseLine may change errno. Only an interrupted call is worth trying
    // again now.
    const int error = errno;
    if (error != EAGAIN && error != EINTR) LoseLine();
    return error == EINTR;
  }
  fProgress = std::chrono::steady_clock::now();
  fUnsent -= size_t(sent);
  fWritten += size_t(sent);
  // With pieces of 100 and 50 bytes and 120 sent, the first is done and fWritten is 20 in the
  // second.
  while (!fOut.empty() && fWritten >= fOut.front().bytes.size()) {
    fWritten -= fOut.front().bytes.size();
    fUnconfirmedBytes += fOut.front().bytes.size();
    fUnconfirmed.push_back(std::move(fOut.front()));
    fOut.pop_front();
    ForgetWhatIsTooMuch();
  }
  return true;
}

void PacketStream::Write() {
  if (!fLine || !fLine->HasAgreed()) return;
  if (!fOut.empty()) fReceiver->AboutToSend();
  while (fLine && !fOut.empty() && SendSome()) {
  }
  if (!fLine) return;
  fWaitsToWrite = !fOut.empty();
  WatchEvents();
  if (fWaitsToWrite && !fWatch) {
    // Patience starts now, and not with the last sending, which may be long ago.
    fProgress = std::chrono::steady_clock::now();
    WatchReader();
  }
}

void PacketStream::WatchEvents() {
  // A client that doesn't take its replies isn't read, so it can't ask for still more. epoll
  // reports errors and hang-ups in any case.
  const uint32_t events =
      (IsReaderBehind() ? 0 : uint32_t(EPOLLIN)) | (fWaitsToWrite ? uint32_t(EPOLLOUT) : 0);
  if (!fLine || fEvents == events) return;
  fEvents = events;
  fLoop.Change(fLine->Socket(), fEvents);
}

void PacketStream::WatchReader() {
  fWatch = fLoop.After(kPatience, [this] {
    // The timer has run and may not be cancelled any more.
    fWatch.reset();
    if (fIsLost || fOut.empty()) return;
    const bool isStuck = std::chrono::steady_clock::now() - fProgress >= kPatience;
    // A slow reader with less waiting for him is only watched further.
    if (isStuck && fUnsent > kMostUnreadBytes) return Lose();
    WatchReader();
  });
}

void PacketStream::Lose() {
  if (fIsLost) return;
  // Set first, so that a second call on the way does nothing and the receiver hears of it once.
  fIsLost = true;
  DropLine();
  fReceiver->ConnectionLost();
}

// --- Lines that break ---

void PacketStream::LoseLine() {
  // Without counts nobody can go on later, so the stream ends with its line.
  if (!fLasts) return Lose();
  if (!fLine) return;
  DropLine();
  fReceiver->LineLost();
}

void PacketStream::DropLine() {
  if (fLine) fLoop.Forget(fLine->Socket());
  fLine.reset();
}

void PacketStream::SendCount() {
  fToldCount = fReceived;
  SendPacket(kCountPacket, 0, fReceived);
  Flush();
}

// Only a client that can resume sends counts. The difference is taken in 32 bits with a sign: at
// place 4294967000 a count of 100 means 396 bytes further, and an older count forgets nothing. A
// piece that has arrived only in part stays whole.
void PacketStream::Confirm(uint32_t count) {
  fLasts = true;
  // Counts begin anew after 4 GB.
  const int64_t end = fPlace + int32_t(count - uint32_t(fPlace));
  while (!fUnconfirmed.empty() && fPlace + int64_t(fUnconfirmed.front().bytes.size()) <= end)
    ForgetOldest();
}

void PacketStream::ForgetOldest() {
  const size_t size = fUnconfirmed.front().bytes.size();
  fPlace += int64_t(size);
  fUnconfirmedBytes -= size;
  fUnconfirmed.pop_front();
}

// The oldest piece may be long, and on its way.
void PacketStream::ForgetWhatIsTooMuch() {
  // The oldest piece isn't counted: one of 40 MB stays until more than 16 MB have been sent behind
  // it. For a client without counts nothing is kept.
  const size_t most = fIsTrusted ? kMostUnconfirmed : kLongestOfStrangers;
  while (!fUnconfirmed.empty() &&
         (!fLasts || fUnconfirmedBytes - fUnconfirmed.front().bytes.size() > most))
    ForgetOldest();
}

bool PacketStream::GoOnWith(PacketStream& newer, uint32_t count) {
  Confirm(count);
  const int64_t known = int32_t(count - uint32_t(fPlace));  // of the first piece
  // A kept piece was sent whole; if there is none, the first of fOut was sent up to fWritten. A
  // count outside of this asks for bytes that are gone or were never sent.
  const size_t sent = fUnconfirmed.empty() ? fWritten : fUnconfirmed.front().bytes.size();
  if (known < 0 || size_t(known) > sent) return Lose(), false;
  PacketHeader answer(kResumptionPacket, 0, fReceived);
  const iovec part = {&answer, sizeof answer};
  // Must go out in one call. If it doesn't, this stream still has its own line.
  if (newer.fLine->Send({&part, 1}) != ssize_t(sizeof answer)) return false;

  DropLine();  // nobody may have found it broken yet
  fLoop.Forget(newer.fLine->Socket());
  fLine = std::move(newer.fLine);

  // From the last to the first, so that they stand before the unsent ones in their old order. With
  // a piece at place 1000 and a count of 1120, sending goes on at its byte 120.
  for (; !fUnconfirmed.empty(); fUnconfirmed.pop_back())
    fOut.push_front(std::move(fUnconfirmed.back()));
  fUnconfirmedBytes = 0;
  fWritten = size_t(known);
  fUnsent = 0;
  for (const Piece& piece : fOut) fUnsent += piece.bytes.size();
  fUnsent -= fWritten;
  fToldCount = fReceived;
  // Start watches for reading alone; Write finds out anew whether it has to wait.
  fWaitsToWrite = false;
  Start(fReceiver);
  Write();
  return true;
}

void PacketStream::HandleEvents(uint32_t events) {
  if (!fLine || !Agree()) return;
  if (events & EPOLLOUT) Write();
  try {
    // False means that the client broke the rules of the protocol, so the stream ends even if it
    // could have gone on with another line.
    if (events & (EPOLLIN | EPOLLHUP | EPOLLERR) && !ReadAvailable()) Lose();
  } catch (const std::bad_alloc&) {
    Lose();
  }
}

// A few buffers: others have their turn before the rest.
bool PacketStream::ReadAvailable() {
  constexpr int kBuffersAtOnce = 4;
  char buffer[64 * 1024];
  for (int i = 0; i < kBuffersAtOnce && fLine; ++i) {
    const ssize_t got = fLine->Receive(buffer, sizeof buffer);
    if (got < 0 && (errno == EAGAIN || errno == EINTR)) break;
    // The end of the line has been dealt with here. False would make the caller end a stream that
    // may go on.
    if (got <= 0) return LoseLine(), true;
    fReceived += uint32_t(got);
    if (!TakeBytes({buffer, size_t(got)})) return false;
    // A buffer that isn't full has most likely emptied the socket, which saves a call.
    if (size_t(got) < sizeof buffer || IsReaderBehind()) break;
  }
  if (fLasts && fLine && fReceived - fToldCount >= kMostUntold) SendCount();
  WatchEvents();
  return true;
}

// A buffer may hold several packets or a part of one; fHeaderBytes and fMessage keep the state
// between calls. False means that the connection can't go on.
bool PacketStream::TakeBytes(std::string_view bytes) {
  while (!bytes.empty() && !fIsLost) {
    const bool inHeader = fHeaderBytes < sizeof fHeader;
    const size_t left = inHeader ? sizeof fHeader - fHeaderBytes : fHeader.length - fMessage.size();
    const std::string_view part = bytes.substr(0, left);
    bytes.remove_prefix(part.size());
    // Set before a packet is handed over, as ExpectsToSendMore uses it to let small replies go out
    // together.
    fHasMore = !bytes.empty();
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
  if (fHeader.kind == kResumptionPacket) return fHeader.length == sizeof(LineResumption);
  // Other kinds end with their header; their length is a value and no bytes follow.
  if (fHeader.kind != kMessagePacket) return FinishMessage();
  if (fHeader.length > (fIsTrusted ? kLongestMessage : kLongestOfStrangers)) return false;
  // An empty message is finished at once, or it would wait until the next packet brings a byte.
  return fHeader.length > 0 || FinishMessage();
}

bool PacketStream::FinishMessage() {
  // Made ready for the next header before the receiver gets its turn; the exchange likewise leaves
  // an empty message behind.
  fHeaderBytes = 0;
  return fReceiver->ReceivePacket(fHeader, std::exchange(fMessage, {}));
}

}  // namespace zv::server
