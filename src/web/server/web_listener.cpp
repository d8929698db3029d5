/*
 * Accepts the web server's connections, reads each request's head and as much of the body as it
 * may, and passes the visitor to a serving process. WebListenerProcess yields, takes new
 * connections into gArriving and then serves those with news, turn by turn. An ArrivingVisitor
 * keeps one receive going until his request is complete; HandleWebConnection then hands him over,
 * lets him wait or refuses him. The hasWork function answers from the same list whether a turn is
 * worthwhile.
 */
#include "web/server/web_listener.h"

#include <algorithm>
#include <memory>
#include <tuple>
#include <utility>
#include <vector>

#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/web_listener.h"
#include "net/components/network_options.h"
#include "net/components/stream_calls.h"
#include "net/link/database_settings.h"
#include "net/protocol/access_list.h"
#include "platform/base/clock.h"
#include "users/access/security_token.h"
#include "web/handlers/web_log.h"
#include "web/pages/page_cache.h"
#include "web/server/process_pool.h"
#include "web/server/request_body.h"
#include "web/server/web_hooks.h"
#include "web/server/web_request.h"
#include "web/server/web_server.h"
#include "web/server/web_settings.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr const char* kServiceName = " Zv Web Server";
constexpr size_t kLongestHead = 64 * 1024, kPieceOfBody = 64 * 1024;  // bytes
constexpr uint32_t kHeadPatience = 30 * kTicksPerSecond;
constexpr uint32_t kBusyPatience = 30 * kTicksPerSecond;  // while all processes serve others
// Once this many wait, a newcomer displaces a silent one, and those who have arrived are no longer
// held back for lack of room.
constexpr size_t kMostWaiting = 200;
constexpr int kMostAtOnce = 16;

// One whose request is still to come.
class ArrivingVisitor {
 public:
  explicit ArrivingVisitor(const WebListener::Connection& connection)
      : fReceive(connection.session, gWebServer.component), fStart(TickCount()) {
    fVisitor.connection = connection.session;
    fVisitor.component = gWebServer.component;
    fVisitor.client = connection.peer;
    fVisitor.server = connection.local;
    IsStreamConnectionSSL(connection.session, gWebServer.component, fVisitor.isSecure);
    // The receive writes into fPiece, which may therefore be resized only while none is pending.
    fReceive.Begin(fPiece.data(), static_cast<int32_t>(fPiece.size()));
  }

  // Only who is welcome has his request read.
  bool IsWelcome() const { return MayConnect(gDatabaseSettings.accessList, fVisitor.client); }
  // The network ends those who are silent for long.
  bool HasNews() const { return !fReceive.IsPending(); }
  bool HasArrived() const { return fHasArrived; }
  // Else nothing can be done for him now.
  bool NeedsListener(bool hasRoom) const {
    // No receive is begun for one who has arrived, so HasNews stays true for him. Without the
    // second test he would wake the listener for nothing while all processes are busy.
    return HasNews() && (!HasArrived() || hasRoom || IsTired());
  }
  // Counts from the last piece that was taken, not from the connection's start.
  bool IsTired() const { return TickCount() - fArrival > kBusyPatience; }

  enum class State : uint8_t { kArriving, kArrived, kGone, kTooMuch, kUnwelcome };
  // Takes pieces until a receive stays pending or the request is complete. A length of 0 or less
  // means that the connection has ended or failed.
  State TakeNews() {
    while (!HasArrived() && !fReceive.IsPending()) {
      const int32_t length = fReceive.Take();
      if (length <= 0) return State::kGone;
      if (!IsWelcome()) return State::kUnwelcome;
      const std::string_view piece(fPiece.data(), static_cast<size_t>(length));
      // Pieces belong to the head until that is complete; what comes later is body and gathers in
      // the surplus.
      if (fVisitor.request)
        fVisitor.surplus += piece;
      else if (!TakeHead(piece))
        return State::kTooMuch;
      fHasArrived = fVisitor.request && !IsBodyToCome();
      fArrival = TickCount();
      if (!fHasArrived) fReceive.Begin(fPiece.data(), static_cast<int32_t>(fPiece.size()));
    }
    return HasArrived() ? State::kArrived : State::kArriving;
  }

  // Of one who has arrived.
  WebVisitor& Visitor() { return fVisitor; }
  bool MayNeedLanguage() const { return fMayNeedLanguage; }

  // Without one of the processes.
  void Refuse(std::string_view status) {
    // The 18 are the characters around the status in the body, 13 before and 5 after it: "403
    // Forbidden" has 13, so the length told is 31.
    const std::string reply = "HTTP/1.0 " + std::string(status) +
                              "\r\nServer: Zv_Karnix_D/2004\r\nContent-Type: text/html\r\n"
                              "Content-Length: " +
                              std::to_string(status.size() + 18) + "\r\n\r\n<H1>HTTP/1.0 " +
                              std::string(status) + "</H1>";
    std::ignore = SendToStream(fVisitor.connection, reply.data(),
                               static_cast<int32_t>(reply.size()), fVisitor.component);
  }
  void Close() {
    // Cancelled first, because a pending receive still refers to the connection and to fPiece.
    fReceive.Cancel();
    CloseStreamConnection(fVisitor.connection, fVisitor.component);
  }

 private:
  // False: it is too long, or comes too slowly.
  bool TakeHead(std::string_view piece) {
    const size_t known = fBytes.size();
    fBytes += piece;
    const size_t length = FindHttpHeadEnd(fBytes, known);
    // While the end of the head is missing, 64 KB in all and 30 seconds since the start are
    // allowed. The time is looked at only when a piece comes.
    if (length == std::string::npos)
      return fBytes.size() <= kLongestHead && TickCount() - fStart <= kHeadPatience;
    // The last piece can complete the head and carry it over the limit at once.
    if (length > kLongestHead) return false;
    ReadHead(length);
    return true;
  }

  // Where memory is short, the process refuses it.
  bool IsBodyToCome() {
    // With 1000 bytes expected and 400 in hand the listener reads on. If the share of memory is
    // not granted, the visitor counts as arrived with what is there.
    return fVisitor.surplus.size() < fBodyLength && fShare.Set(fVisitor.surplus.size());
  }

  void ReadHead(size_t length) {
    fVisitor.request = std::make_shared<VWebContext>();
    // The surplus must be copied before fBytes is cut down to the head and moved into the parser.
    // Later pieces no longer touch fBytes, as the request exists now.
    fVisitor.surplus = fBytes.substr(length);
    fBytes.resize(length);
    fVisitor.isSound = fVisitor.request->ParseRequest(std::move(fBytes));
    // CloseWebConnection goes by this when it tells the network whether more may still come.
    fVisitor.hasSentAll =
        fVisitor.isSound && !fVisitor.request->HasBody() && fVisitor.surplus.empty();
    fMayNeedLanguage = fVisitor.isSound && zv::MayNeedLanguage(*fVisitor.request);
    // An unreadable request keeps the length 0, so it counts as arrived at once and the serving
    // process answers it with 400.
    if (fVisitor.isSound) fBodyLength = ExpectedBodyLength(*fVisitor.request);
    if (fBodyLength == 0) return;
    // The piece is already copied into fBytes and no receive is pending, so the buffer may move
    // here.
    fPiece.resize(kPieceOfBody);
    // Such a client holds its body back until it is told to go on.
    if (HasHttpField(fVisitor.request->Fields(), "Expect", "100-continue")) AskForBody();
  }

  void AskForBody() {
    constexpr std::string_view kGoOn = "HTTP/1.1 100 Continue\r\n\r\n";
    std::ignore =
        SendToStream(fVisitor.connection, kGoOn.data(), std::ssize(kGoOn), fVisitor.component);
  }

  // Stands before fReceive, so that it is built earlier and destroyed later than the receive that
  // writes into it.
  std::vector<char> fPiece = std::vector<char>(4096);
  StreamReceive fReceive;
  const uint32_t fStart;
  WebVisitor fVisitor;
  std::string fBytes;
  size_t fBodyLength = 0;  // 0: none is waited for
  BodyShare fShare;
  bool fHasArrived = false;
  uint32_t fArrival = 0;
  bool fMayNeedLanguage = false;
};

// In the order in which they came.
std::vector<std::unique_ptr<ArrivingVisitor>> gArriving;

void Take(const WebListener::Connection& connection) {
  // The list is in order of arrival, so this finds the oldest whose receive is still pending. If
  // there is none, the newcomer is added all the same and the list grows beyond kMostWaiting.
  const auto silent = std::ranges::find_if(
      gArriving, [](const auto& visitor) { return !visitor->HasArrived() && !visitor->HasNews(); });
  if (gArriving.size() >= kMostWaiting && silent != gArriving.end()) {
    (*silent)->Close();
    gArriving.erase(silent);
  }
  gArriving.push_back(std::make_unique<ArrivingVisitor>(connection));
}

void TakeConnections() {
  // The exchange empties the slot, so that a connection handed over is taken just once.
  if (gWebListener.handed.session) Take(std::exchange(gWebListener.handed, {}));
  // The limit lets those who wait already be served between two bursts of newcomers.
  for (int i = 0; i < kMostAtOnce; ++i) {
    WebListener::Connection next;
    const int16_t result = PollIncomingConnection(next.session, next.connection,
                                                  gWebServer.component, next.peer, next.local);
    if (result != 0 || next.session == 0) return;
    Take(next);
  }
}

// Answers whether the visitor is no matter of the listener any more. When many come at once, most
// of them are served sooner by processes that are idle in the next turn than by new ones.
bool HandleWebConnection(ArrivingVisitor& arriving, bool& mayStartProcess) {
  using State = ArrivingVisitor::State;
  switch (arriving.TakeNews()) {
    case State::kArriving: return false;
    case State::kArrived:
      // He waits for room, unless his patience of 30 seconds is over or the list is full; then he
      // is passed on regardless and may be refused.
      if (!HasRoomForVisitor() && !arriving.IsTired() && gArriving.size() < kMostWaiting)
        return false;
      // Idle processes can be used as often as they are found, but the exchange uses up the turn's
      // single permission to start a new one.
      if (!HasIdleWebProcess(arriving.MayNeedLanguage()) && !std::exchange(mayStartProcess, false))
        return false;
      // On success the connection belongs to the serving process, so Close must not be reached.
      if (GiveVisitorToProcess(std::move(arriving.Visitor()), arriving.MayNeedLanguage()))
        return true;
      arriving.Refuse("503 Service Unavailable");
      break;
    case State::kTooMuch: arriving.Refuse("400 Bad Request"); break;
    case State::kUnwelcome: arriving.Refuse("403 Forbidden"); break;
    case State::kGone: break;
  }
  arriving.Close();
  return true;
}

void ServeArrived() {
  bool mayStartProcess = true;
  // Starting a process lets others run; nobody else touches the list.
  for (size_t i = 0; i < gArriving.size();) {
    // After an erase the next visitor stands at the same index, so i is not advanced.
    if (gArriving[i]->HasNews() && HandleWebConnection(*gArriving[i], mayStartProcess))
      gArriving.erase(gArriving.begin() + static_cast<ptrdiff_t>(i));
    else
      ++i;
  }
}

void CloseArriving() {
  for (const auto& visitor : gArriving) visitor->Close();
  gArriving.clear();
}

void Listen() {
  // Ports and address are set beforehand, since StartListening is not given them.
  SetWebPort(gWebSettings.port);
  SetSSLPort(gWebSettings.sslPort);
  SetListenAddress(gWebSettings.address);
  gWebListenResult.error = StartListening(kServiceName, gWebServer.component);
  gWebListenResult.secureError = static_cast<int16_t>(SSLListenerStatus());
  gWebListenResult.isKnown = true;
}

}  // namespace

void WebListenerProcess() {
  TaskUser& user = *CurrentTaskUser();
  // The processes that it starts begin with its user.
  user.userToken = Counted<IRefCountable>::Share(GetWebDefaultUserToken().get());
  if (gWebSettings.writesLog) OpenWebLog();
  WebCacheReset();

  const ProcessNumber process = gProcesses.Current();
  gWebServer.listener = process;
  gWebListener.hasWork = [] {
    const bool hasRoom = !gArriving.empty() && HasRoomForVisitor();
    return HasGuestVisitor() || std::ranges::any_of(gArriving, [=](const auto& visitor) {
             return visitor->NeedsListener(hasRoom);
           });
  };
  Listen();
  if (gWebListenResult.error == 0) {
    // Set only after a successful start: EndWebListener compares it with gWebServer.listener to
    // learn whether there is anything to stop.
    gWebListener.process = process;
    while (!gWebListener.isWoken && !gProcesses.MustStop()) {
      gProcesses.Yield();
      TakeConnections();
      ServeArrived();
    }
  }
  EndWebListener();
}

void EndWebListener() {
  // Has to come before both process numbers are reset below.
  if (gWebListener.process == gWebServer.listener)
    StopListening(kServiceName, gWebServer.component);
  CloseArriving();
  CloseWebLog();
  gWebPageCache.FreeAll();
  gWebListener = {};
  gWebServer.listener = 0;
  gWebServer.isStopping = false;
}

}  // namespace zv
