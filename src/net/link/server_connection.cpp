#include "net/link/server_connection.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <new>

#include "net/components/network_call.h"
#include "net/components/network_turns.h"
#include "net/components/server_calls.h"
#include "net/link/request_link.h"
#include "net/link/server_messages.h"
#include "net/protocol/result_codes.h"
#include "platform/base/clock.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

constexpr size_t kLongestRequest = 256 << 20;  // the server ends a connection that brings more
bool IsTooLong(const ServerRequest& request) { return request.body.size() > kLongestRequest; }

// What the server sends when the work of a request is over.
struct ResultBlock {
  int32_t size;
  bool afterStop;  // also when it was told to stop
};

ResultBlock ResultsOf(const RequestRow& request) {
  switch (request.shape) {
    case RequestShape::kSearch: return {16, true};
    case RequestShape::kJoin: return {12, false};
    case RequestShape::kDistinct: return {4, true};
    default: return {};
  }
}

bool HasPieces(const RequestRow& request) { return request.shape == RequestShape::kPieces; }
bool HasProgress(const RequestRow& request) {
  return request.shape != RequestShape::kReply && !HasPieces(request);
}

}  // namespace

bool ServerConnection::Incoming::Prepare(int32_t size) {
  fSize = size;
  fSpare.reset();
  fHandle = NewHandleErr(size);
  if (!fHandle) fSpare.reset(new (std::nothrow) char[static_cast<size_t>(size)]);
  return fHandle || fSpare;
}

void* ServerConnection::Incoming::Room() const { return fHandle ? *fHandle : fSpare.get(); }

ServerConnection::ServerConnection(intptr_t session, intptr_t line, int16_t component)
    : fSession(session), fLine(line), fComponent(component) {}

ServerConnection::~ServerConnection() {
  if (!fIsGivenUp) CloseNetworkSession(fSession, fComponent);
}

uint32_t ServerConnection::WaitingTicks() const {
  return fWaitsSince ? std::min(TickCount() - *fWaitsSince, TicksOfNetworkTurns()) : 0;
}

bool ServerConnection::MissesPieces() const {
  constexpr uint32_t kPatience = 30 * kTicksPerSecond;  // a line that breaks may need 20
  return fStep == Step::kPieces && WaitingTicks() >= kPatience;
}

void ServerConnection::GiveUp() {
  if (!std::exchange(fIsGivenUp, true)) GiveUpNetworkSession(fSession, fComponent);
}

int16_t ServerConnection::ReceiveFirstWord(int16_t& word) {
  fWaitsSince = TickCount();
  const int16_t error = Receive(fAnswer.data(), sizeof fAnswer);
  fWaitsSince.reset();
  word = ByteReader(fAnswer.data(), sizeof fAnswer).S16();
  return error;
}

void ServerConnection::SetBodyMask(uint32_t mask) {
  fIsMasked = mask != 0;
  ByteWriter bytes(ServerByteOrder());
  bytes.U32(mask);
  std::memcpy(fMask.data(), bytes.Data(), fMask.size());
}

// Whole words only.
void ServerConnection::ApplyMask(char* bytes, size_t count) const {
  if (!fIsMasked) return;
  uint32_t mask;
  std::memcpy(&mask, fMask.data(), sizeof mask);
  for (size_t at = 0; at + sizeof mask <= count; at += sizeof mask) {
    uint32_t word;
    std::memcpy(&word, bytes + at, sizeof word);
    word ^= mask;
    std::memcpy(bytes + at, &word, sizeof word);
  }
}

ServerReply ServerConnection::Ask(const ServerRequest& request) {
  if (fFailure != 0) return ServerReply(kZvNetConnectionLost);
  if (IsTooLong(request)) return ServerReply(ServerResult::kTooLarge);
  const auto known = std::ranges::find_if(fAhead, [&request](const Ahead& ahead) {
    return ahead.code == request.code && ahead.body == request.body;
  });
  if (known != fAhead.end()) {
    ServerReply reply = std::move(*known->reply);
    fAhead.erase(known);
    return reply;
  }
  Prepare(request);
  const auto isAnswered = [this] {
    return fStep == Step::kNone || fStep == Step::kProgress || fStep == Step::kPieces;
  };
  while (!isAnswered()) {
    if (const int16_t error = Advance(); error != 0) return ServerReply(error);
  }
  return ServerReply(fReplyError, fReply.TakeHandle());
}

void ServerConnection::Tell(const ServerRequest& request) {
  if (fFailure != 0) return;
  fTold.push_back({request.code, std::string(request.body)});
  Prepare(request);
  fTold.back().error = Advance();
}

void ServerConnection::AskAhead(std::span<const ServerRequest> requests) {
  if (std::ranges::any_of(requests, IsTooLong)) return;  // it is refused when its turn comes
  for (const ServerRequest& request : requests) {
    if (fFailure != 0) return;
    Prepare(request);
    fAhead.push_back({request.code, std::string(request.body), {}});
    fMoreFollow = &request != &requests.back();
    Advance();
  }
  if (const auto next = NextAhead(); next != fAhead.end()) BeginReply(next->code);
}

void ServerConnection::ForgetAhead(RequestCode code) {
  std::erase_if(fAhead, [code](const Ahead& ahead) { return ahead.reply && ahead.code == code; });
}

// Records that are loaded and released leave the others as they are, and those that are saved
// together don't undo each other.
bool ServerConnection::Ahead::MayDifferAfter(const ServerRequest& other) const {
  const bool onlyLoads = other.code == req_accesfiche || other.code == req_liberefiche;
  const bool areSaved = code == req_saverec && other.code == req_saverec;
  const bool isAskedAgain = other.code == code && other.body == body;
  return isAskedAgain || (RowOfRequest(other.code).effect != RequestEffect::kNothing &&
                          !((onlyLoads || areSaved) && other.body != body));
}

void ServerConnection::Prepare(const ServerRequest& request) {
  std::erase_if(fAhead, [&request](const Ahead& ahead) {
    return ahead.reply && ahead.MayDifferAfter(request);
  });
  const std::endian order = ServerByteOrder();
  BeginReply(request.code);
  fMoreFollow = false;
  fBody = request.body;
  if (order != std::endian::big) SwapDataByTemplateOut(fRequest.bodyTemplate, fBody);
  ApplyMask(fBody.data(), fBody.size());
  ByteWriter header(order);
  header.U16(static_cast<uint16_t>(request.code));
  header.U32(static_cast<uint32_t>(fBody.size()));
  std::memcpy(fHeaderBytes.data(), header.Data(), header.Size());
  fStep = Step::kRequest;
}

void ServerConnection::BeginReply(RequestCode request) {
  fRequest = RowOfRequest(request);
  fReplyError = fExchangeError = 0;
  fReply = {};
  fValues = {};
  fResults.clear();
  fHeader = {};
}

int16_t ServerConnection::Advance() {
  fIsMoving = true;
  if (!fWaitsSince) fWaitsSince = TickCount();
  int16_t error = Transfer();
  fIsMoving = false;
  if (error == 0) error = Arrived();
  const bool wasSignOfLife = fHeader.code > 0;  // or another message that nobody has asked for
  if (error != 0 || !wasSignOfLife) fWaitsSince.reset();
  if (error == 0) return 0;
  // The server has forgotten the request after a reconnection.
  if (error != kZvNetReconnected) fFailure = error;
  fExchangeError = error;
  fStep = Step::kNone;
  LoseAhead(error);
  return error;
}

int16_t ServerConnection::Transfer() {
  const auto send = [this](const void* bytes, size_t size) {
    return SendToServer(fSession, bytes, static_cast<int32_t>(size), fComponent, fMoreFollow);
  };
  switch (fStep) {
    case Step::kRequest:
      if (fBody.empty()) return send(fHeaderBytes.data(), fHeaderBytes.size());
      if (const int16_t error =
              SendToServerCounted(fSession, fHeaderBytes.data(), kMessageHeaderSize, fComponent);
          error != 0)
        return error;
      return send(fBody.data(), fBody.size());
    case Step::kHeader:
    case Step::kProgress: return Receive(fHeaderBytes.data(), kMessageHeaderSize);
    case Step::kPushed: return ReceiveInto(fPushed);
    case Step::kBody: return ReceiveInto(fReply);
    case Step::kAnswer: return send(fAnswer.data(), fAnswer.size());
    case Step::kResults: return Receive(fResultBytes.data(), ResultsOf(fRequest).size);
    case Step::kValues: return ReceiveInto(fValues);
    case Step::kPieces: return Receive(fPiece.data(), static_cast<int32_t>(fPiece.size()));
    case Step::kNone: break;
  }
  return 0;
}

int16_t ServerConnection::Receive(void* room, int32_t size) {
  std::memset(room, 0, static_cast<size_t>(size));
  return ReceiveFromServer(fSession, room, size, fComponent);
}

int16_t ServerConnection::ReceiveInto(const Incoming& incoming) {
  return ReceiveFromServer(fSession, incoming.Room(), incoming.Size(), fComponent);
}

// The bytes of the step have been sent or received.
int16_t ServerConnection::Arrived() {
  switch (fStep) {
    case Step::kRequest: fStep = Step::kHeader; break;
    case Step::kHeader:
    case Step::kProgress: return HeaderArrived();
    case Step::kPushed: PushedArrived(); break;
    case Step::kBody: BodyArrived(); break;
    case Step::kAnswer: AnswerSent(); break;
    case Step::kResults: return ResultsArrived();
    case Step::kValues: fStep = Step::kNone; break;
    case Step::kPieces:
    case Step::kNone: break;
  }
  return 0;
}

int16_t ServerConnection::HeaderArrived() {
  ByteReader bytes(fHeaderBytes.data(), fHeaderBytes.size(), ServerByteOrder());
  fHeader.code = bytes.S16();
  fHeader.length = bytes.S32();
  if (fHeader.code > 0) {
    if (fHeader.code == kAnnouncement) TakeAnnouncement(fHeader.length);
    if (!HasPushedBlock(fHeader)) return 0;
    fAfterPushed = fStep;
    fStep = Step::kPushed;
    return fPushed.Prepare(fHeader.length) ? 0 : kMemoryFull;
  }
  if (fStep == Step::kHeader) return ExpectBody();
  fStep = Step::kAnswer;
  return 0;
}

int16_t ServerConnection::ExpectBody() {
  fReplyError = fHeader.code;
  if (fHeader.length > 0) {
    fStep = Step::kBody;
    return fReply.Prepare(fHeader.length) ? 0 : kMemoryFull;
  }
  const bool isRefused = fHeader.code < 0;
  if (fHeader.length < 0 && !isRefused) fReplyError = kNoReplyError;
  fStep = HasProgress(fRequest) && fReplyError == 0 ? Step::kProgress : Step::kNone;
  return 0;
}

void ServerConnection::PushedArrived() {
  fStep = fAfterPushed;
  const Incoming pushed = std::exchange(fPushed, {});
  if (!pushed.IsKept()) return;
  if (fHeader.code != kResourceNotices) return ReceivePushedMessage(pushed.Bytes());
  ForgetAhead(req_getres);
  ReceivePushedData(pushed.Bytes());
}

void ServerConnection::BodyArrived() {
  fStep = Step::kNone;
  if (fHeader.code == 0 && HasProgress(fRequest)) fStep = Step::kProgress;
  if (fHeader.code == 0 && HasPieces(fRequest)) fStep = Step::kPieces;
  if (!fReply.IsKept()) {
    if (fReplyError == 0) fReplyError = kMemoryFull;
    return;
  }
  std::span<char> body(static_cast<char*>(fReply.Room()), static_cast<size_t>(fReply.Size()));
  ApplyMask(body.data(), body.size());
  if (ServerByteOrder() != std::endian::big) SwapDataByTemplate(fRequest.replyTemplate, body);
}

bool ServerConnection::NextProgress(Progress& progress) {
  while (fStep != Step::kAnswer) {
    if (fStep == Step::kNone || Advance() != 0) return false;
  }
  progress = {fHeader.length, static_cast<int16_t>(-fHeader.code)};
  return true;
}

void ServerConnection::AnswerProgress(bool goOn) {
  fGoesOn = goOn;
  SendServerWord(goOn ? 0 : -1);
}

void ServerConnection::SendServerWord(int16_t word) {
  ByteWriter bytes(ServerByteOrder());
  bytes.U16(static_cast<uint16_t>(word));
  std::memcpy(fAnswer.data(), bytes.Data(), fAnswer.size());
  Advance();
}

void ServerConnection::AnswerSent() {
  const bool hasFailed = fHeader.code < 0;
  if (!hasFailed && fHeader.length != -1) {
    fStep = Step::kProgress;
    return;
  }
  const ResultBlock results = ResultsOf(fRequest);
  const bool haveResults = results.size > 0 && !hasFailed && (fGoesOn || results.afterStop);
  fStep = haveResults ? Step::kResults : Step::kNone;
}

int16_t ServerConnection::ResultsArrived() {
  const int32_t size = ResultsOf(fRequest).size;
  ByteReader bytes(fResultBytes.data(), static_cast<size_t>(size), ServerByteOrder());
  while (bytes.Left() > 0) fResults.push_back(bytes.S32());
  fStep = Step::kNone;
  if (fRequest.shape != RequestShape::kDistinct || fResults[0] <= 0) return 0;
  fStep = Step::kValues;
  return fValues.Prepare(fResults[0]) ? 0 : kMemoryFull;
}

const char* ServerConnection::ReceivePiece(int32_t size, int16_t& error) {
  error = kZvNetConnectionLost;
  if (fStep != Step::kPieces || size < 0) return nullptr;
  fPiece.resize(static_cast<size_t>(size));
  error = Advance();
  return error == 0 ? fPiece.data() : nullptr;
}

void ServerConnection::EndPieces() {
  if (fStep == Step::kPieces) fStep = Step::kNone;
}

std::vector<ServerConnection::Ahead>::iterator ServerConnection::NextAhead() {
  return std::ranges::find_if(fAhead, [](const Ahead& ahead) { return !ahead.reply; });
}

void ServerConnection::LoseAhead(int16_t error) {
  for (auto lost = NextAhead(); lost != fAhead.end(); ++lost)
    if (lost->code == req_liberefiche) fTold.push_back({lost->code, std::move(lost->body), error});
  fAhead.clear();
}

// Keeps the reply that has come, unless it tells nothing or can be asked for again. True: the next
// one follows.
bool ServerConnection::FinishAhead() {
  const auto arrived = NextAhead();
  if (arrived == fAhead.end()) return false;
  if (arrived->code == req_liberefiche && fReplyError != 0)
    fTold.push_back({arrived->code, arrived->body, fReplyError});
  arrived->reply.emplace(fReplyError, fReply.TakeHandle());
  // A record that was refused might be taken by now, since those behind it have changed.
  const bool isKept =
      fReplyError == 0 ? arrived->code != req_liberefiche : arrived->code == req_saverec;
  const auto next = isKept ? std::next(arrived) : fAhead.erase(arrived);
  if (next == fAhead.end()) return false;
  BeginReply(next->code);
  fStep = Step::kHeader;
  return true;
}

bool ServerConnection::Recover() {
  int16_t error = 0;
  if (fIsMoving) {
    error = FinishAbandonedCall(fSession);
    fIsMoving = false;
    if (error == 0) error = Arrived();
    if (error != 0) LoseAhead(error);
    if (error != 0 && error != kZvNetReconnected) fFailure = error;
  }
  while (error == 0 && fFailure == 0 && (fStep != Step::kNone || FinishAhead())) {
    // Nobody knows how many more would come.
    if (fStep == Step::kPieces) fFailure = kZvNetConnectionLost;
    if (fStep == Step::kAnswer)
      AnswerProgress(false);
    else if (fFailure == 0)
      error = Advance();
  }
  fStep = Step::kNone;
  for (Told& told : fTold)
    if (told.error == 0) told.error = error != 0 ? error : fReplyError;
  return fFailure == 0;
}

}  // namespace zv
