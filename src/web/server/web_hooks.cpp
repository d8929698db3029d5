/*
 * Lets plug-ins take the place of the web server's network and rewrite requests and replies. Host
 * services store the plug-in's function addresses in gHooks; once accept, receive, send and close
 * are all present, ServeStreams becomes the guest stream routine and turns network calls into
 * calls of these hooks. The filters work on whole texts and the session hook is asked about begins
 * and told of ends. InstallWebHooks registers the services and arranges that the hooks are dropped
 * when plug-ins are unloaded.
 */
#include "web/server/web_hooks.h"

#include <algorithm>
#include <cstdlib>

#include "net/components/component_table.h"
#include "net/link/database_steps.h"
#include "plugins/host_entry.h"
#include "web/pages/web_session.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"
#include "zvweb.h"

namespace zv {
namespace {

struct WebHooks {
  ZvWebAccept accept;
  ZvWebReceive receive;
  ZvWebSend send;
  ZvWebClose close;
  ZvWebSession session;
  ZvWebFilter filterRequest, filterReply;
  ZvWebRelease release;
  bool repliesAreConverted = true;
} gHooks;

// The next visitor, whom the plug-in waits for.
struct Arrival {
  int32_t status = 0;
  intptr_t connection = 0;
} gArrival;

// The plug-in gets the addresses of gArrival's fields and can fill them after this call has
// returned, so the record has to be static.
void AwaitVisitor() {
  gArrival = {.status = kZvNetPending};
  gHooks.accept(&gArrival.status, &gArrival.connection);
}

// The calls of the program's own streams. Both sides mean the same by the result of a call and the
// status of a plug-in's.
void ServeStreams(NetworkCallBlock* call) {
  call->result = 0;
  switch (call->selector) {
    case kZvNetListen: AwaitVisitor(); return;
    case kZvNetPollStream:
      call->session = call->connection = 0;
      // A positive status leaves the accept waiting. 0 hands over the connection, a negative one
      // reports no visitor, and both start the next accept.
      if (gArrival.status > 0) return;
      if (gArrival.status == 0) call->session = call->connection = gArrival.connection;
      AwaitVisitor();
      return;
    case kZvNetReceiveStream:
      call->length = std::abs(call->length);
      call->result = kZvNetPending;
      gHooks.receive(call->session, call->data, &call->length, &call->result);
      return;
    case kZvNetSendStream:
      // Set before the call, since the plug-in may write its final status through the pointer
      // before it returns.
      call->result = kZvNetPending;
      gHooks.send(call->session, call->data, call->length, &call->result);
      return;
    case kZvNetCloseStream:
      call->result = kZvNetPending;
      gHooks.close(call->session, &call->result);
      return;
    case kZvNetIsEncrypted: call->optionValue = 0; return;
    default: return;
  }
}

template <class Routine>
void Take(intptr_t address, Routine& routine) {
  routine = reinterpret_cast<Routine>(address);
}

void TakeStreams(HostCallBlock& call, int16_t) {
  Take(call.long1, gHooks.accept);
  Take(call.long2, gHooks.receive);
  Take(call.long3, gHooks.send);
  Take(call.long4, gHooks.close);
  Take(call.long5, gHooks.session);
  // The session hook may be missing. Without one of these four the guest routine is withdrawn.
  const bool hasAll = gHooks.accept && gHooks.receive && gHooks.send && gHooks.close;
  SetGuestStreams(hasAll ? ServeStreams : nullptr);
}

void TakeFilters(HostCallBlock& call, int16_t) {
  Take(call.long1, gHooks.filterRequest);
  Take(call.long2, gHooks.filterReply);
  Take(call.long3, gHooks.release);
  gHooks.repliesAreConverted = call.long4 == 0;
}

void TellMark(HostCallBlock& call, int16_t) {
  const WebSession* session = CurrentWebSession();
  // Key "AB" with stamp 7 gives "AB.7"; without a session the mark is empty.
  const PStr<79> mark = session ? session->key + '.' + std::to_string(session->stamp) : "";
  std::copy_n(mark.bytes, sizeof mark.bytes, call.text);
}

// Answers whether the plug-in has changed it.
bool Filter(ZvWebFilter filter, std::string& text) {
  int32_t length = 0;
  const char* changed = filter(text.data(), static_cast<int32_t>(text.size()), &length);
  if (!changed) return false;
  // The text is copied before release gives the buffer back to the plug-in. A negative length
  // counts as 0.
  text.assign(changed, static_cast<size_t>(std::max(length, 0)));
  if (gHooks.release) gHooks.release(changed);
  return true;
}

constexpr HostService kServices[] = {
    {kZvServeWeb, TakeStreams}, {kZvFilterWeb, TakeFilters}, {kZvWebSessionMark, TellMark}};

}  // namespace

int16_t GuestWebComponent() { return GetNetworkComponent(kGuestStreams) ? kGuestStreams : 0; }

// A failed accept counts too, so that the listener polls and thereby starts a new one.
bool HasGuestVisitor() { return GuestWebComponent() != 0 && gArrival.status <= 0; }

bool HasWebFilters() { return gHooks.filterRequest || gHooks.filterReply; }

// Only an answer of -1 forbids the session; without a hook it may begin.
bool MaySessionBegin() { return !gHooks.session || gHooks.session(kZvWebSessionBegins) != -1; }

void NoteSessionEnd() {
  if (gHooks.session) gHooks.session(kZvWebSessionEnds);
}

void FilterWebRequest(VWebContext& context) {
  if (!gHooks.filterRequest) return;
  std::string text = context.GetRawRequest();
  if (!Filter(gHooks.filterRequest, text)) return;
  const size_t end = FindHttpHeadEnd(text);
  // Parsing into a fresh context leaves the old one untouched when the changed head is incomplete
  // or unreadable.
  VWebContext changed;
  if (end == text.npos || !changed.ParseRequest(text.substr(0, end))) return;
  changed.body = text.substr(end);
  changed.log = context.log;
  context = std::move(changed);
}

void FilterWebReply(std::string& bytes) {
  if (!gHooks.filterReply) return;
  if (gHooks.repliesAreConverted) {
    Filter(gHooks.filterReply, bytes);
    return;
  }
  // Converted back only after a change, so a reply that the plug-in leaves alone keeps its exact
  // bytes.
  std::string text = WebConvertFromWeb(bytes);
  if (Filter(gHooks.filterReply, text)) bytes = WebConvertBuffer(text, WebEscaping::kNone);
}

void InstallWebHooks() {
  RegisterHostServices(kServices);
  AtDatabaseClose(kUnloadPlugins, [](bool) {
    gHooks = {};
    SetGuestStreams(nullptr);
  });
}

}  // namespace zv
