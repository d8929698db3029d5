/*
 * Serves the requests of one client process in a task of its own, which can be suspended in the
 * middle of a handler. From outside, Deliver queues messages and Continue lets the task run until
 * it waits again or ends; inside, Receive takes them out in order. ServeRequest reads a header and
 * a body, Handle checks the request and calls its handler, and Answer or the progress steps send
 * the result. Receive, Pause and Breathe may let other sessions run, so what a handler knows about
 * shared state can be out of date when they return.
 */
#include "server/session.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <random>

#include "server/design_cut.h"
#include "server/logins.h"
#include "server/server.h"
#include "server/store.h"

namespace zv::server {
namespace {

constexpr size_t kMostQueuedMessages = 1000, kMostOfStrangers = 16;
constexpr size_t kMostQueuedBytes = 512 << 20;
constexpr size_t kHeaderSize = 6;
constexpr size_t kWordSize = 2;
constexpr auto kTimeSlice = std::chrono::milliseconds(5);
constexpr std::string_view kSharedNamesBegin = "<>";

// Requests after which the server may keep more for the client than before.
bool MayGrow(RequestCode code) {
  constexpr RequestCode kCodes[] = {
      req_saverec,        req_arrayTOsel,        req_fixfic,        req_addtotabfic,
      req_selectall,      req_sheettosel,        req_search,        req_searchinsel,
      req_QueryWithArray, req_copyselet,         req_ens_createset, req_ens_createemptyset,
      req_ens_addtoset,   req_ens_sendset,       req_ens_copy,      req_ens_melange,
      req_ens_useset,     req_RecNumsToSelOrSet, req_useselect,     req_selret,
      req_join,           req_setsemaphore};
  return std::ranges::find(kCodes, code) != std::end(kCodes);
}

// In another way each time, and the same in each run.
ByteWriter Damaged(const ByteWriter& reply, std::endian order) {
  static std::minstd_rand random;
  std::string bytes(reply.View());
  // One time in three the reply is cut to a length between nothing and all of it. Then up to two
  // bytes are overwritten, if there are any left.
  if (random() % 3 == 0) bytes.resize(random() % (bytes.size() + 1));
  for (int i = 0; i < 2 && !bytes.empty(); ++i) bytes[random() % bytes.size()] = char(random());
  ByteWriter damaged(order);
  damaged.Bytes(bytes);
  return damaged;
}

}  // namespace

// fWaitsForMessage is true from the start, so the first message delivered sets the task going.
Session::Session(Server& server, Client& client, uint16_t channel, int16_t process)
    : fServer(server), fClient(client), fChannel(channel), fProcess(process), fTask([this] {
        Run();
      }) {}

// The task is cut off while the members it uses are still alive, and only then is the server told.
Session::~Session() {
  if (fServer.options.traces) std::fprintf(stderr, "%d closed\n", fProcess);
  fTask.Cancel();
  fServer.SessionEnded(*this);
}

std::endian Session::Order() const {
  return fServer.options.isLittleEndian ? std::endian::little : std::endian::big;
}

// A waiting task gets the message at once and may end the session over it, so no member may be
// touched after Continue. The limits concern only what piles up while the task is busy or paused:
// 1000 messages for a trusted client, 16 for another, and 512 MB for either.
bool Session::Deliver(std::string message) {
  fInbox.push_back(std::move(message));
  if (fWaitsForMessage) {
    Continue();
    return true;
  }
  size_t bytes = 0;
  for (const std::string& waiting : fInbox) bytes += waiting.size();
  return bytes <= kMostQueuedBytes &&
         fInbox.size() <= (fClient.IsTrusted() ? kMostQueuedMessages : kMostOfStrangers);
}

// The flag is cleared before the task runs, because Receive sets it again when the inbox is empty.
// fResumed begins the time slice that Breathe measures. Callers must take the session for gone
// afterwards.
void Session::Continue() {
  fWaitsForMessage = false;
  fResumed = std::chrono::steady_clock::now();
  fTask.Resume();
  if (fTask.HasEnded())
    fClient.CloseChannel(fChannel);  // destroys this session
  else
    fClient.Flush();
}

void Session::ContinueSoon() {
  // The session may have ended before the loop gets to this, so it is looked up by its number
  // instead of being held by pointer.
  fServer.loop.Soon([&server = fServer, process = fProcess] {
    if (Session* session = server.FindSession(process)) session->Continue();
  });
}

// Clearing the flag makes a second Wake harmless and tells an alarm that rings in the meantime
// that it is too late. The task goes on from the loop, not from here, as the caller may be another
// session in the middle of its work.
void Session::Wake() {
  if (!fIsPaused) return;
  fIsPaused = false;
  ContinueSoon();
}

void Session::Send(std::string_view message) { fClient.Send(fChannel, message); }

// A message that comes during Pause or Breathe finds fWaitsForMessage false and stays queued, so
// it doesn't cut those short. One of the wrong size ends the session, since client and server no
// longer agree on what comes next.
std::string Session::Receive(size_t size) {
  while (fInbox.empty()) {
    fWaitsForMessage = true;
    fTask.Wait();
  }
  std::string message = std::move(fInbox.front());
  fInbox.pop_front();
  if (message.size() != size) throw Closed();
  return message;
}

bool Session::Pause(std::chrono::milliseconds time) {
  // The callback below refers to locals of this function, so the timer must not outlive them, even
  // when an exception ends the wait.
  struct Alarm {
    Loop& loop;
    Loop::Timer timer;
    bool hasRung = false;
    ~Alarm() {
      if (!hasRung) loop.Cancel(timer);
    }
  } alarm{fServer.loop, {}};
  bool isTimeOver = false;
  alarm.timer = fServer.loop.After(time, [&] {
    // Must be set before Continue, which runs the task on past the end of Pause: Alarm would
    // cancel a timer that has already gone off. For the same reason nothing here may use the
    // locals after Continue.
    alarm.hasRung = true;
    if (!fIsPaused) return;  // woken, and about to go on
    isTimeOver = true;
    fIsPaused = false;
    Continue();
  });
  fIsPaused = true;
  fTask.Wait();
  return !isTimeOver;
}

// Returns at once until the task has run for 5 ms without a break. The continuation is queued
// before the wait, because nothing else would resume the task.
void Session::Breathe() {
  if (std::chrono::steady_clock::now() - fResumed < kTimeSlice) return;
  ContinueSoon();
  fTask.Wait();
}

void Session::Run() {
  try {
    for (;;) ServeRequest();
  } catch (const Closed&) {
  } catch (const std::exception& error) {
    std::fprintf(stderr, "process %d ends: %s\n", fProcess, error.what());
  }
}

NamedWork& Session::NamedWorkFor(std::string_view name) {
  return name.starts_with(kSharedNamesBegin) ? fClient.sharedWork : work.named;
}

// With `every` at 3, requests 3, 6 and 9 are due; 0 or less turns the fault off.
bool Session::IsFaultDue(int every) { return every > 0 && fRequests % every == 0; }

void Session::ServeRequest() {
  constexpr auto kLookEvery = std::chrono::milliseconds(10);
  const std::string headerBytes = Receive(kHeaderSize);
  // Requests may come faster than their answers are taken.
  while (fClient.IsReaderBehind()) Pause(kLookEvery);
  const auto start = std::chrono::steady_clock::now();
  ByteReader header(headerBytes, Order());
  const int16_t code = header.S16();
  const int32_t length = header.S32();
  // A length of 0 or less means that no body message follows, so none is waited for.
  std::string body = length > 0 ? Receive(size_t(length)) : std::string();
  Mask(body.data(), body.size());

  ++fRequests;
  const Options& options = fServer.options;
  if (options.delayMilliseconds > 0) Pause(std::chrono::milliseconds(options.delayMilliseconds));
  if (IsFaultDue(options.busyEvery)) return Answer(kBusy, ByteWriter());
  // With cutAfter at 5, five requests are served and the sixth breaks the connection.
  if (options.cutAfter > 0 && fRequests > options.cutAfter) return fClient.Break();
  const bool isDesign = RowOfRequest(code).effect == RequestEffect::kDesign;
  if (isDesign && gDesignCut.IsDue()) return fClient.Break();
  if (options.pushesNotices) fClient.PushForTest();

  Call call{fServer, *this, code, ByteReader(body, Order()), ByteWriter(Order())};
  fHasAnswered = false;
  const Result result = Handle(code, call);
  const bool mayBeDamaged = options.damagedCode == 0 || options.damagedCode == code;
  if (mayBeDamaged && IsFaultDue(options.damageEvery)) call.reply = Damaged(call.reply, Order());
  const size_t replySize = call.reply.Size();
  // A handler that has already answered can't send its result as a reply. If it began progress
  // that is still open, the result becomes the last step; otherwise only kDone is acceptable.
  if (!fHasAnswered)
    Answer(result, std::move(call.reply));
  else if (fIsFollowed)
    EndProgress(result);
  else if (result != kDone)
    throw Closed();  // the client would wait for the rest
  fServer.CountRequest();
  if (options.traces) Trace(code, body.size(), result, replySize, start);
  if (code == req_closeconnect) throw Closed();
  // Set after the answer is out, because MaskWord depends on it: the reply to the first
  // identification still travels unmasked, and the next request is the first with a masked body.
  if (code == req_sendid2 && result == kDone) fIsIdentified = true;
}

Result Session::Handle(int16_t code, Call& call) {
  if (const auto refusal = fServer.refusals.ErrorFor(code)) return *refusal;
  const Request* request = FindRequest(code);
  if (!request) return kNotServed;
  // Until the client has said who it is, a request it has no right to looks like one that doesn't
  // exist.
  if (!HasRight(*this, request->right)) return fIsIdentified ? kNotAllowed : kNotServed;
  // Relies on the order of RequestEffect: kRecords and everything after it are refused.
  if (fServer.IsReadOnly() && RowOfRequest(code).effect >= RequestEffect::kRecords)
    return kReadOnlyDatabase;
  if (call.body.Left() < size_t(request->shortestBody)) return kMalformed;
  if (MayGrow(request->code) && fClient.KeptBytes() > fServer.options.mostKeptBytes)
    return kKeepsTooMuch;
  // Closed is not a std::exception, so when a handler's Receive throws it, it passes these catches
  // and ends the session in Run. Other failures may leave a change half done, hence Recover before
  // the error is reported.
  try {
    return request->handle(call);
  } catch (const std::bad_alloc&) {
    std::fprintf(stderr, "%s: too little memory\n", RequestName(code));
    fServer.Recover();
    return kTooLarge;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", RequestName(code), error.what());
  }
  fServer.Recover();
  return kStorageFailed;
}

void Session::Answer(Result result, ByteWriter reply) {
  fHasAnswered = true;
  if (hasLoggedIn) fClient.SendPushed(*this);
  // With any other result, whatever the handler has written is dropped and the header gives a
  // length of 0.
  const bool hasBody = result == kDone || result == kHeldElsewhere;
  std::vector<char> body = hasBody ? reply.Take() : std::vector<char>();
  ByteWriter header(Order());
  header.U16(uint16_t(result));
  header.U32(uint32_t(body.size()));
  Send(header.View());
  Mask(body.data(), body.size());
  if (!body.empty()) fClient.Send(fChannel, std::move(body));
}

void Session::BeginProgress(ByteWriter reply) {
  fIsFollowed = true;
  Answer(kDone, std::move(reply));
}

bool Session::EndProgress(Result result) {
  // Cleared first, so that ServeRequest doesn't send a second end when the handler has called this
  // itself.
  fIsFollowed = false;
  return ReportStep(result, -1);
}

// A step looks like the header of a reply, with the value in place of the length. The client
// answers each one, the last included, with a word of two bytes, where 0 means go on.
bool Session::ReportStep(Result result, int32_t value) {
  ByteWriter header(Order());
  header.U16(uint16_t(result));
  header.U32(uint32_t(value));
  Send(header.View());
  const std::string word = Receive(kWordSize);
  return ByteReader(word, Order()).S16() == 0;
}

uint32_t Session::MaskWord() const { return fIsIdentified ? fServer.options.mask : 0; }

// Whole 32-bit words only, in the order in which they travel.
void Session::Mask(char* bytes, size_t size) const {
  // An exclusive or, so the same call masks replies and unmasks requests. The odd bytes at the end
  // stay as they are: of 10 bytes, 8 change.
  if (MaskWord() == 0) return;
  ByteWriter mask(Order());
  mask.U32(MaskWord());
  for (size_t i = 0; i < size / 4 * 4; ++i) bytes[i] = char(bytes[i] ^ mask.Data()[i % 4]);
}

void Session::Trace(int16_t code, size_t sent, Result result, size_t received,
                    Loop::Time start) const {
  std::string_view name = RequestName(code);
  if (constexpr std::string_view kPrefix = "req_"; name.starts_with(kPrefix))
    name.remove_prefix(kPrefix.size());
  const auto time = std::chrono::duration_cast<std::chrono::microseconds>(
      std::chrono::steady_clock::now() - start);
  std::fprintf(stderr, "%d %.*s(%d) %zu -> %d %zu, %d locks, %d us\n", fProcess, int(name.size()),
               name.data(), code, sent, result, received, fServer.locks.CountHeldBy(fProcess),
               int(time.count()));
}

}  // namespace zv::server
