/*
 * Puts the TCP component behind one function that takes a call block. Registering makes a
 * TcpComponentContext and leaves its pointer in componentData; later calls bring it back, and
 * Serve passes them on by selector to the sessions, the publication, the web streams or the
 * searches. The block carries both arguments and answers, and what Serve returns becomes its
 * result. Sessions, streams and unfinished searches move on in idle calls, and kZvNetClose deletes
 * the context.
 */
#include "net/tcp/tcp_entry.h"

#include <cstdlib>
#include <memory>
#include <vector>

#include "net/components/network_host.h"
#include "net/tcp/discovery.h"
#include "net/tcp/publication.h"
#include "net/tcp/server_sessions.h"
#include "net/tcp/tcp_dialog.h"
#include "net/tcp/tcp_settings.h"
#include "net/tcp/web_streams.h"

namespace zv {
namespace {

constexpr ConstStr255Param kDisplayName = "Open Tpt TCP/IP v2004"_p;
constexpr OSType kNewComponent = "NEWC"_4;

// The order of the members counts: sessions, publication and streams are constructed from
// settings, and publication from sessions too, so those must be declared first.
struct TcpComponentContext {
  TcpSettings settings;
  ServerSessions sessions{settings};
  Publication publication{settings, sessions};
  WebStreams streams{settings};
  std::vector<std::unique_ptr<ServerSearch>> searches;
};

int32_t Register(NetworkCallBlock& call) {
  auto context = std::make_unique<TcpComponentContext>();
  context->settings.security = reinterpret_cast<Security*>(call.security);
  // The context now belongs to whoever holds the block, until a kZvNetClose call deletes it.
  call.componentData = reinterpret_cast<intptr_t>(context.release());
  // The cast only fits the type of the field; the name is a constant and must not be written to.
  call.label = const_cast<uint8_t*>(kDisplayName);
  call.optionValue = kZvNetTcpKind;
  call.optionCode = kNewComponent;
  return 0;
}

// The callers of these hand over what encrypts.
void TakeSecurity(TcpComponentContext& context, const NetworkCallBlock& call) {
  context.settings.security = reinterpret_cast<Security*>(call.security);
}

void SetActivity(NetworkCallBlock& call, bool hasMoved) {
  // The security field doubles as a question here. A value other than kZvNetAsked stays untouched,
  // so callers who didn't ask find theirs again.
  if (call.security == kZvNetAsked) call.security = hasMoved ? kZvNetActive : kZvNetNoActivity;
}

int32_t Idle(TcpComponentContext& context, NetworkCallBlock& call) {
  bool hasMoved = context.sessions.Step();
  // This runs the streams' turn even if the sessions have moved; a short-circuiting || would skip
  // it.
  hasMoved |= context.streams.Step();
  // A search whose Step returns true is finished and gets deleted here.
  std::erase_if(context.searches, [](const auto& search) { return search->Step(); });
  SetActivity(call, hasMoved);
  if (context.sessions.TakeHasReconnected()) call.length = kZvNetDidReconnect;
  return 0;
}

int32_t IdleStreams(TcpComponentContext& context, NetworkCallBlock& call) {
  const bool hasMoved = context.streams.Step();
  SetActivity(call, hasMoved);
  return context.streams.TakeNew(call) ? 0 : 1;
}

int32_t Search(TcpComponentContext& context, PView name, ServerSearch::Names names,
               NetworkCallBlock& call) {
  auto search = std::make_unique<ServerSearch>(context.settings, name, names, call);
  // A search that finishes at once is dropped on return, while others wait for Idle. The entry
  // function overwrites call.result with the value returned, so what is in there already is handed
  // back.
  if (!search->Step()) context.searches.push_back(std::move(search));
  return call.result;
}

int32_t Resolve(TcpComponentContext& context, NetworkCallBlock& call) {
  if (call.optionCode == kZvNetFreeAddress) {
    // The same selector also takes an address back, which must be a ServerAddress made with new. A
    // null one is simply ignored.
    delete reinterpret_cast<ServerAddress*>(call.address);
    return 0;
  }
  using enum ServerSearch::Names;
  return Search(context, call.name, context.settings.broadcasts ? kHostsAndDatabases : kHosts,
                call);
}

// The texts are the caller's, who frees them.
uint8_t* NewText(PView text) {
  // Room for the length byte and 255 characters, the most that such a length can tell.
  constexpr int32_t kBytes = 256;
  auto* copy = static_cast<uint8_t*>(std::malloc(kBytes));
  PBuffer(copy, kBytes).Assign(text);
  return copy;
}

int32_t AskForServer(TcpComponentContext& context, NetworkCallBlock& call) {
  ConnectionChoice choice;
  const int32_t result =
      TcpConnectionDialog(context.settings, kDisplayName, call.optionValue != 0, choice);
  // Nothing has been allocated yet, so a cancelled dialog leaves the caller no texts to free.
  if (result != 0) return result;
  call.name = NewText(choice.address);
  call.label = NewText(choice.name);
  return Search(context, choice.address, ServerSearch::Names::kHosts, call);
}

int32_t OpenBrowser(const TcpSettings& settings, NetworkCallBlock& call) {
  auto browser = std::make_unique<ServerBrowser>(settings.searchedService, settings.port);
  if (!browser->IsOpen()) return kZvNetFailed;
  // The caller holds the browser through this address until kZvNetCloseBrowser, which ends up in
  // the default case of ServeBrowser.
  call.address = reinterpret_cast<intptr_t>(browser.release());
  return 0;
}

int32_t ServeBrowser(NetworkCallBlock& call) {
  auto* browser = reinterpret_cast<ServerBrowser*>(call.address);
  if (!browser) return kZvNetFailed;
  switch (call.selector) {
    case kZvNetQueryServers: return browser->Ask() ? 0 : kZvNetFailed;
    case kZvNetCollectServers: {
      const uint8_t* list;
      call.length = browser->Collect(list);
      call.data = const_cast<uint8_t*>(list);
      return 0;
    }
    default: delete browser; return 0;
  }
}

int32_t ServeSession(const ServerSessions& sessions, NetworkCallBlock& call) {
  TcpChannel* channel = sessions.Find(call.session);
  if (!channel) return kZvNetNoSession;
  switch (call.selector) {
    case kZvNetReceive: return channel->Receive(call);
    case kZvNetSend: return channel->Send(call);
    case kZvNetBufferSmall: return channel->Stage(call);
    default: return channel->NextLength();
  }
}

int32_t ServeStream(const WebStreams& streams, NetworkCallBlock& call) {
  StreamConnection* stream = streams.Find(call.session);
  // Comes before the check below because a missing stream is answered with 1 here, not with
  // kZvNetConnectionLost.
  if (call.selector == kZvNetIsEncrypted) {
    call.optionValue = stream && stream->IsSecure();
    return stream ? 0 : 1;
  }
  if (!stream) return kZvNetConnectionLost;
  return call.selector == kZvNetReceiveStream ? stream->Receive(call) : stream->Send(call);
}

int32_t EncryptStream(TcpComponentContext& context, const NetworkCallBlock& call) {
  // Checked before TakeSecurity, which would replace the stored pointer with null.
  if (call.security == 0) return kZvNetFailed;
  TakeSecurity(context, call);
  StreamConnection* stream = context.streams.Find(call.session);
  const int32_t result =
      stream ? stream->Encrypt(*context.settings.security, call.name ? PView(call.name) : PView())
             : int32_t{kZvNetConnectionLost};
  // This also holds when no stream was found, so Close runs in both cases.
  if (result == kZvNetConnectionLost) context.streams.Close(call);
  return result;
}

// Options of one session; the others are settings.
int32_t ServeOption(TcpComponentContext& context, NetworkCallBlock& call) {
  const bool sets = call.selector == kZvNetSetOption;
  if (call.optionCode == "altT"_4) {
    StreamConnection* stream = context.streams.Find(call.session);
    if (!stream || !sets) return kZvNetNoSession;
    stream->SetPatience(static_cast<int32_t>(call.optionValue));
    return 0;
  }
  // With a session, "ndel" concerns the connection of that session; with session 0 it goes on to
  // the settings below.
  const bool isOfConnection =
      call.optionCode == "ipcl"_4 || (call.optionCode == "ndel"_4 && call.session != 0);
  if (isOfConnection) {
    const TcpChannel* channel = context.sessions.Find(call.session);
    // A channel may be there without a connection, so both are checked.
    TcpConnection* connection = channel ? channel->Connection() : nullptr;
    if (!connection) return kZvNetNoSession;
    if (call.optionCode == "ipcl"_4)
      call.optionValue = connection->Address().ip;
    else if (sets)
      connection->Socket().SendAtOnce(call.optionValue != 0);
    else
      call.optionValue = connection->Socket().SendsAtOnce();
    return 0;
  }
  const bool isKnown = sets ? context.settings.Set(call) : context.settings.Get(call);
  return isKnown ? 0 : kZvNetUnknownOption;
}

int32_t Serve(TcpComponentContext& context, NetworkCallBlock& call) {
  switch (call.selector) {
    case kZvNetIdle: return Idle(context, call);
    // The context is gone after this, while componentData still holds its address. No further call
    // may bring it along.
    case kZvNetClose: delete &context; return 0;

    case kZvNetResolve: return Resolve(context, call);
    case kZvNetDialog: return AskForServer(context, call);
    case kZvNetConnect: TakeSecurity(context, call); return context.sessions.Connect(call);
    case kZvNetCloseSession: return context.sessions.Close(call);
    case kZvNetReceive:
    case kZvNetSend:
    case kZvNetBufferSmall:
    case kZvNetNextLength: return ServeSession(context.sessions, call);
    case kZvNetOpenBrowser: return OpenBrowser(context.settings, call);
    case kZvNetCloseBrowser:
    case kZvNetQueryServers:
    case kZvNetCollectServers: return ServeBrowser(call);
    case kZvNetCollectNamed: return kZvNetFailed;

    case kZvNetPublish: TakeSecurity(context, call); return context.publication.Publish(call.label);
    case kZvNetStopPublishing: context.publication.Stop(); return 0;
    case kZvNetAccept: return context.publication.Accept(call);
    case kZvNetPause: context.publication.Pause(call.optionValue != 0); return 0;

    case kZvNetListen: TakeSecurity(context, call); return context.streams.Listen(call);
    case kZvNetStopListening: context.streams.StopListening(); return 0;
    case kZvNetPollStream: return context.streams.Poll(call);
    case kZvNetIdleStreams: return IdleStreams(context, call);
    case kZvNetOpenStream:
      // Without security in the call the stored one stays in use, whereas connecting, publishing
      // and listening replace it even with null.
      if (call.security != 0) TakeSecurity(context, call);
      return context.streams.Open(call);
    case kZvNetCloseStream: return context.streams.Close(call);
    case kZvNetEncryptStream: return EncryptStream(context, call);
    case kZvNetReceiveStream:
    case kZvNetSendStream:
    case kZvNetIsEncrypted: return ServeStream(context.streams, call);

    case kZvNetSetOption:
    case kZvNetGetOption: return ServeOption(context, call);
    case kZvNetInterfaces:
      // call.length counts addresses, not bytes: 4 means room for four values of 32 bits.
      call.marker = static_cast<int32_t>(ListInterfaceAddresses(
          {static_cast<uint32_t*>(call.data), static_cast<size_t>(call.length)}));
      return 0;
    default: return 0;
  }
}

}  // namespace

void TcpComponentEntry(NetworkCallBlock* call) {
  // Registration is handled first, as it is the call that makes the context. Other calls that come
  // without one fail.
  if (call->selector == kZvNetRegister) {
    call->result = Register(*call);
    return;
  }
  auto* context = reinterpret_cast<TcpComponentContext*>(call->componentData);
  call->result = context ? Serve(*context, *call) : kZvNetFailed;
}

void InstallTcpComponent() { gNetworkHost.builtInComponent = TcpComponentEntry; }

}  // namespace zv
