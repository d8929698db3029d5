/*
 * Runs one link and shares it out among numbered channels. Step does one turn without waiting,
 * except when it has to reconnect: Advance connects, takes the greeting, sends what fOutput holds
 * and reads packets, whose receiver HandleHeader finds by channel id. Callers own the channels
 * they get from NewChannel and TakeOpened, while fChannels keeps plain pointers, so a channel must
 * leave the list through Remove or Lose before it dies. A failure noticed between turns is parked
 * in fHasFailed for the next Step, which reconnects or gives up through Lose.
 */
#include "net/tcp/tcp_connection.h"

#include <poll.h>

#include <algorithm>
#include <cerrno>
#include <utility>

#include "platform/base/clock.h"

namespace zv {
namespace {

// From the moment of the connection until the whole greeting is there.
constexpr uint32_t kGreetingPatience = 20 * kTicksPerSecond;

// Repeats a step until it is done or has failed, for at most as long as connecting may take.
template <class Step>
bool Insist(const TcpSocket& socket, Step step) {
  constexpr uint32_t kPatience = 20 * kTicksPerSecond;
  constexpr int kPollMilliseconds = 10;
  const uint32_t start = TickCount();
  SocketStep result;
  // The step runs before the clock is looked at, so it gets at least one try. The unsigned
  // difference stays right when the tick counter wraps: from 0xFFFFFFF0 to 0x10 it is 32.
  while ((result = step()) == kStepPending && TickCount() - start < kPatience) {
    pollfd wait{socket.Handle().Descriptor(), POLLIN, 0};
    poll(&wait, 1, kPollMilliseconds);
  }
  return result == kStepDone;
}

}  // namespace

TcpConnection::TcpConnection(const ServerAddress& address, Security* security, uint32_t keepAlive)
    : fAddress(address),
      fSecurity(security),
      fIsToServer(true),
      fSocket(SocketOpen(security, Encryption::kFramedLink)),
      fPhase(Phase::kConnecting),
      fKeepAlive(keepAlive),
      fLastActivity(TickCount()) {}

TcpConnection::TcpConnection(std::unique_ptr<TcpSocket> socket, const ServerAddress& peer,
                             PView databaseName, uint32_t keepAlive)
    : fAddress(peer),
      fSecurity(nullptr),
      fIsToServer(false),
      fSocket(std::move(socket)),
      fPhase(Phase::kReady),
      fKeepAlive(keepAlive),
      fLastActivity(TickCount()) {
  PBuffer(fGreeting.databaseName).Assign(databaseName);
  fOutput.AddGreeting(fGreeting);
  fSocket->Watch(SocketWatch::kBytes);
}

TcpConnection::~TcpConnection() { Lose(); }

// Late messages may still come for a channel that was closed. So its number serves again only after
// all others.
std::unique_ptr<TcpChannel> TcpConnection::NewChannel() {
  // Ids run from 1 to 0xFFFE: after 0 comes 1, and 65534 % 65534 + 1 is 1 again. The size check
  // guarantees a free id, without which the loop would not end.
  constexpr uint16_t kIds = 0xFFFE;
  if (fChannels.size() >= kIds) return nullptr;
  do fLastId = static_cast<uint16_t>(fLastId % kIds + 1);
  while (FindChannel(fLastId));
  auto channel = std::make_unique<TcpChannel>(*this, fLastId);
  fChannels.push_back(channel.get());
  fHasHadChannels = true;
  return channel;
}

std::unique_ptr<TcpChannel> TcpConnection::TakeOpened() {
  if (fOpened.empty()) return nullptr;
  std::unique_ptr<TcpChannel> channel = std::move(fOpened.front());
  fOpened.erase(fOpened.begin());
  return channel;
}

TcpChannel* TcpConnection::FindChannel(uint16_t id) const {
  const auto found = std::find_if(fChannels.begin(), fChannels.end(),
                                  [=](const TcpChannel* channel) { return channel->Id() == id; });
  return found == fChannels.end() ? nullptr : *found;
}

void TcpConnection::Remove(const TcpChannel& channel) {
  std::erase(fChannels, &channel);
  if (fReceiver != &channel) return;
  // A message may be half read. With no receiver and no destination its remaining bytes are still
  // read, but dropped, which keeps the next header in its place.
  fReceiver = nullptr;
  fDestination = nullptr;
}

TcpConnection::Turn TcpConnection::Step(bool mayReconnect) {
  fHasMoved = fHasServed = false;
  if (mayReconnect && fLasting && !fLasting->Lasts()) {
    fLasting->Last();
    AddCount();  // from here on the server keeps what it sends
  }
  const bool isSound = Advance();
  if (fLasting && fLasting->TakeHasRenewed()) {
    fHasReconnected = true;
    fSocket->Watch(SocketWatch::kBoth);
  }
  if (!isSound) {
    // A connection from a client has nowhere to connect to, so this side just loses it.
    // fMayReconnect asks for a packet since the last attempt, so a server that accepts and then
    // hangs up isn't tried forever.
    const bool triesAgain =
        mayReconnect && fMayReconnect && fIsToServer && !(fLasting && fLasting->Lasts());
    if (!triesAgain || !Reconnect()) {
      Lose();
      return Turn::kOver;
    }
  }
  if (fHasMoved) NoteActivity();
  if (!CheckKeepAlive() || IsUnused()) {
    Lose();
    return Turn::kOver;
  }
  return fHasMoved ? Turn::kActive : Turn::kQuiet;
}

bool TcpConnection::Advance() {
  if (!fSocket || std::exchange(fHasFailed, false)) return false;
  if (fPhase == Phase::kConnecting) {
    const SocketStep step = SocketConnectStep(*fSocket, fAddress);
    if (step == kStepPending) fSocket->WatchForStep();
    if (step != kStepDone) return step == kStepPending;
    fSocket->Watch(SocketWatch::kBytes);
    fPhase = Phase::kGreeting;
    fHasMoved = true;
  }
  if (fPhase == Phase::kGreeting) {
    const SocketStep step = ReadGreeting();
    const bool mayStillCome = TickCount() - fLastActivity <= kGreetingPatience;
    if (step != kStepDone) return step == kStepPending && mayStillCome;
  }
  if (SendOutput() == kStepFailed || Read() == kStepFailed) return false;
  if (fLasting && fLasting->OwesCount()) {
    AddCount();
    Write();
  }
  return true;
}

void TcpConnection::AddCount() { fOutput.Add(kCountPacket, 0, fLasting->TakeCount()); }

SocketStep TcpConnection::SendOutput() {
  const SocketStep step = fOutput.Write(*fSocket, fHasMoved);
  fSocket->Watch(step == kStepPending ? SocketWatch::kBoth : SocketWatch::kBytes);
  return step;
}

SocketStep TcpConnection::ReadGreeting() {
  const SocketStep step = SocketReadExact(*fSocket, &fGreeting, sizeof fGreeting);
  if (step != kStepDone) return step;
  const Greeting expected;
  if (fGreeting.size != expected.size || fGreeting.version != expected.version) return kStepFailed;
  uint8_t& nameLength = fGreeting.databaseName[0];
  // The length byte comes from the other side. Capping it at one less than the field keeps readers
  // of the name within the field.
  nameLength = std::min<uint8_t>(nameLength, sizeof fGreeting.databaseName - 1);
  fPhase = Phase::kReady;
  fHasMoved = true;
  PrepareToLast();
  return kStepDone;
}

// Without a secret in the greeting the line stays as it is. Otherwise a LastingSocket is put
// around the handle inside the socket. The socket owns it and fLasting only points to it, so
// fLasting must not be used after that socket is gone.
void TcpConnection::PrepareToLast() {
  const std::optional<LineSecret> secret = fGreeting.Secret();
  if (!secret) return;
  fSocket->Decorate([&](std::unique_ptr<SocketHandle> line) {
    auto lasting = std::make_unique<LastingSocket>(std::move(line), fAddress, fSecurity, *secret);
    fLasting = lasting.get();
    return lasting;
  });
}

void TcpConnection::Write() {
  // Before the greeting is through, output just stays queued. A failure is only noted, since
  // channels call this, and Lose would cut them off in the middle of their call.
  if (fPhase == Phase::kReady && SendOutput() == kStepFailed) fHasFailed = true;
}

void TcpConnection::ReadBuffered() {
  if (fPhase != Phase::kReady || fSocket->Buffered() == 0) return;
  fHasServed = false;
  if (Read() == kStepFailed) fHasFailed = true;
}

// Who just got a message may want the next one at a place of its own: what isn't here yet is left
// for later then.
SocketStep TcpConnection::Read() {
  SocketStep step = kStepDone;
  while (step == kStepDone) {
    // After a served message, a further piece is read only if all of it is buffered. With 60 bytes
    // there of a message of 100, this stops at kMessageAhead, before BeginMessage has been asked
    // for a destination.
    const size_t needed = fIncoming == Incoming::kHeader ? sizeof fHeader : fHeader.length;
    if (fHasServed && fSocket->Buffered() < needed) return kStepPending;
    step = fIncoming == Incoming::kHeader ? ReadHeader() : ReadMessage();
  }
  return step;
}

SocketStep TcpConnection::ReadHeader() {
  const SocketStep step = SocketReadExact(*fSocket, &fHeader, sizeof fHeader);
  if (step != kStepDone) return step;
  fHasMoved = fMayReconnect = true;
  return HandleHeader() ? kStepDone : kStepFailed;
}

bool TcpConnection::HandleHeader() {
  if (!fHeader.IsValid()) return false;
  fReceiver = FindChannel(fHeader.channel);
  switch (fHeader.kind) {
    case kOldKeepAlivePacket:
    case kKeepAlivePacket: HandleKeepAlive(); return true;
    case kCountPacket:
      if (fLasting) fLasting->Confirm(fHeader.length);
      return true;
    case kOpenPacket:
    case kReconnectionPacket: HandleOpening(); return true;
    case kClosePacket:
      if (!fReceiver) return true;
      fReceiver->ClosedByPeer();
      Remove(*fReceiver);
      return true;
    default:
      if (fHeader.length > 0) fIncoming = Incoming::kMessageAhead;
      return HasRoomFor(fHeader.length);
  }
}

// The other side sends no more than our server takes, unless it means harm.
bool TcpConnection::HasRoomFor(uint64_t message) const {
  // The sum is 64 bits wide and covers the new message plus what the channels still hold. With 200
  // MiB waiting, a message of 60 MiB makes 260 and fails, while one of 56 still passes.
  constexpr uint64_t kMostWaiting = 256 << 20;
  for (const TcpChannel* channel : fChannels) message += channel->WaitingBytes();
  return message <= kMostWaiting;
}

// Only clients open channels.
void TcpConnection::HandleOpening() {
  if (fIsToServer || fReceiver) return;
  fOpened.push_back(std::make_unique<TcpChannel>(*this, fHeader.channel));
  fChannels.push_back(fOpened.back().get());
  fHasHadChannels = true;
  if (fHeader.kind == kReconnectionPacket) fWantsToGoOn = true;
}

SocketStep TcpConnection::ReadMessage() {
  if (fIncoming == Incoming::kMessageAhead) {
    fDestination = fReceiver ? fReceiver->BeginMessage(fHeader.length) : nullptr;
    fIncoming = Incoming::kMessage;
  }
  const size_t before = fSocket->Delivered();
  const SocketStep step = SocketReadExact(*fSocket, fDestination, fHeader.length);
  // Part of a message counts as movement too, or a long one on a slow line would look like silence
  // to CheckKeepAlive.
  if (step == kStepDone || fSocket->Delivered() > before) fHasMoved = true;
  if (step != kStepDone) return step;
  fIncoming = Incoming::kHeader;
  fHasServed = true;
  if (fReceiver) fReceiver->FinishMessage();
  return kStepDone;
}

void TcpConnection::NoteActivity() {
  fLastActivity = TickCount();
  fProbe = Probe::kNone;
}

void TcpConnection::SetKeepAlive(uint32_t ticks) {
  fKeepAlive = ticks;
  NoteActivity();
}

void TcpConnection::SendKeepAlive() {
  fOutput.Add(kKeepAlivePacket, 0, fKeepAlive);
  Write();
  fLastActivity = TickCount();
  fProbe = Probe::kSent;
}

// The other side wants to hear from us more often.
void TcpConnection::HandleKeepAlive() {
  // Only a shorter interval is taken over. With 600 ticks here and 300 arriving, 300 is adopted
  // and sent back; if 300 then returns, it is ignored, which keeps the two ends from answering
  // each other endlessly.
  if (fHeader.length == 0 || (fKeepAlive != 0 && fKeepAlive <= fHeader.length)) return;
  fKeepAlive = fHeader.length;
  SendKeepAlive();
}

// False: nothing has come for about three intervals, or nothing could leave for two.
bool TcpConnection::CheckKeepAlive() {
  // With an interval of 100, more than 100 quiet ticks lead to a probe and start the count again.
  // The next such stretch leads to kUnanswered, and a third one ends it. While earlier output is
  // stuck no probe is added, and the wait is limited to one more interval from fProbeStart.
  // Movement goes back to kNone through NoteActivity.
  const uint32_t now = TickCount();
  if (fKeepAlive == 0 || fPhase != Phase::kReady || now - fLastActivity <= fKeepAlive) return true;
  switch (fProbe) {
    case Probe::kNone:
      fProbe = Probe::kBlocked;
      fProbeStart = now;
      [[fallthrough]];
    case Probe::kBlocked:
      if (!fOutput.IsEmpty()) return now - fProbeStart <= fKeepAlive;
      SendKeepAlive();
      return true;
    case Probe::kSent:
      fLastActivity = now;
      fProbe = Probe::kUnanswered;
      return true;
    case Probe::kUnanswered:
      if (!fLasting || !fLasting->Lasts()) return false;
      fLasting->GiveUpLine();
      NoteActivity();
      return true;
  }
  return true;
}

bool TcpConnection::IsUnused() const {
  return fHasHadChannels && fChannels.empty() && fOutput.IsEmpty();
}

void TcpConnection::Lose() {
  // The order matters. The list is emptied before the channels are told, so a Remove from within
  // changes nothing under the loop. fOpened may own some of these channels and is cleared
  // afterwards. Failure still looks at the socket, which goes last.
  for (TcpChannel* channel : std::exchange(fChannels, {})) channel->ConnectionLost();
  fOpened.clear();
  fOutput.Fail(Failure());
  fLasting = nullptr;
  fSocket.reset();
}

// Why it is of no use.
int32_t TcpConnection::Failure() const {
  // A refusal is told from a greeting by its size field, with the reason in the place of the
  // version. ReadGreeting fails on it but leaves it in fGreeting for this.
  if (fGreeting.size == Refusal().size)
    return fGreeting.version == kMustEncrypt ? kZvNetMustEncrypt : kZvNetRefused;
  const bool isUntrusted =
      fPhase == Phase::kConnecting && fSocket && fSocket->Handle().LastError() == EKEYREJECTED;
  return isUntrusted ? kZvNetUntrusted : kZvNetConnectionLost;
}

bool TcpConnection::Reconnect() {
  fMayReconnect = false;
  fLasting = nullptr;
  fSocket = SocketOpen(fSecurity, Encryption::kFramedLink);
  const PacketHeader packet(kReconnectionPacket, kReconnectionChannel, kReconnectionLength);
  const bool isBack =
      fSocket && Insist(*fSocket, [&] { return SocketConnectStep(*fSocket, fAddress); }) &&
      Insist(*fSocket, [&] { return ReadGreeting(); }) &&
      Insist(*fSocket, [&] { return SocketWriteAll(*fSocket, &packet, sizeof packet); });
  if (!isBack) return false;
  StartAnew();
  fHasReconnected = true;
  return true;
}

void TcpConnection::GoOnWith(TcpConnection& newer) {
  fSocket = std::move(newer.fSocket);
  StartAnew();
}

void TcpConnection::StartAnew() {
  fSocket->Watch(SocketWatch::kBytes);
  // A message cut off with the old line is abandoned, since the new one begins with a header.
  fIncoming = Incoming::kHeader;
  fReceiver = nullptr;
  fOutput.Restart();
  for (TcpChannel* channel : fChannels) channel->ConnectionRenewed();
  NoteActivity();
}

}  // namespace zv
