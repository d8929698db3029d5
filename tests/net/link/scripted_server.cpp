/*
 * Plays the server's side of the connection inside a network component. Calls enter through Entry
 * and Serve; what is sent goes to Take, which puts header and body together, and Reply then queues
 * the scripted messages that Deliver hands out one for each receive. A test sets up its answers
 * before it sends, and only one ScriptedServer can be active at a time.
 */
#include "tests/net/link/scripted_server.h"

#include <cstring>

#include "net/components/component_table.h"
#include "net/link/language_host.h"
#include "net/link/link_host.h"
#include "net/link/user_host.h"
#include "platform/base/clock.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

// Entry is static and gets no context, so it finds the server here. Calls that come without one
// are ignored.
ScriptedServer* gServer = nullptr;

}  // namespace

// The first word, 0 or -1, has two equal bytes and so reads the same before the order is known.
// The identity takes 2 + 12 + 18 = 32 bytes, and its third number is the mask for bodies.
ScriptedServer::ScriptedServer(std::endian order)
    : firstWord(order == std::endian::big ? 0 : -1), fOrder(order) {
  gServer = this;
  ByteWriter reply(order);
  reply.U16(0);
  for (const uint32_t number : {0xF0010807u, 0xF0010805u, 0u}) reply.U32(number);
  reply.Zeros(18);
  identity = reply.View();
  RegisterNetworkComponent(Entry);
  UseNetworkComponent(kZvNetTcpKind);
}

// The components are unloaded while gServer is still set, so their last calls are answered.
ScriptedServer::~ScriptedServer() {
  UnloadNetworkComponents();
  gServer = nullptr;
  gLinkHost = {};
  gUserHost = {};
  gLanguageHost = {};
  gDialogHost = {};
  gProcesses = {};
  TestClock(nullptr);
}

void ScriptedServer::Answer(RequestCode code, std::string_view body, int16_t status) {
  std::vector<std::string> messages{Header(status, static_cast<int32_t>(body.size()))};
  // An empty body must not become a message, as it would be handed to the next receive.
  if (!body.empty()) messages.emplace_back(body);
  AnswerWith(code, std::move(messages));
}

void ScriptedServer::AnswerWith(RequestCode code, std::vector<std::string> messages) {
  // Answers for one code queue up, and each request of that code uses one.
  fScript[code].push_back(std::move(messages));
}

std::string ScriptedServer::Header(int16_t status, int32_t length) const {
  ByteWriter header(fOrder);
  header.U16(static_cast<uint16_t>(status));
  header.U32(static_cast<uint32_t>(length));
  return std::string(header.View());
}

std::string ScriptedServer::Longs(std::initializer_list<int32_t> numbers) const {
  ByteWriter bytes(fOrder);
  for (const int32_t number : numbers) bytes.U32(static_cast<uint32_t>(number));
  return std::string(bytes.View());
}

std::vector<int16_t> ScriptedServer::Codes() const {
  std::vector<int16_t> codes;
  for (const Call& call : fCalls) codes.push_back(call.code);
  return codes;
}

void ScriptedServer::Entry(NetworkCallBlock* call) {
  if (call->selector == kZvNetRegister) {
    static unsigned char label[] = "\6Script";
    call->label = label;
    call->optionValue = kZvNetTcpKind;
    call->result = 0;
    return;
  }
  if (gServer) gServer->Serve(*call);
}

void ScriptedServer::Serve(NetworkCallBlock& call) {
  call.result = 0;
  switch (call.selector) {
    case kZvNetIdle:
      // The pointer is cleared before the delivery, so a block is filled only once.
      if (fWaiting && !hangs) Deliver(*std::exchange(fWaiting, nullptr));
      break;
    case kZvNetConnect: {
      call.session = ++fLastSession;
      call.connection = 1;
      ++fOpenSessions;
      ByteWriter word(fOrder);
      word.U16(static_cast<uint16_t>(firstWord));
      // What an earlier session left unread is replaced, and half a request is forgotten with it.
      fToClient.assign(1, std::string(word.View()));
      fHeader.clear();
      fIsIdentified = false;
      break;
    }
    case kZvNetCloseSession:
      --fOpenSessions;
      fToClient.clear();
      break;
    case kZvNetSend:
    case kZvNetBufferSmall:
      call.result = NextError();
      // A send that fails leaves no trace in Calls.
      if (call.result == 0) Take({static_cast<char*>(call.data), static_cast<size_t>(call.length)});
      break;
    case kZvNetReceive:
      if (hangs) {
        call.result = kZvNetPending;
        fWaiting = &call;
      } else {
        Deliver(call);
      }
      break;
    case kZvNetResolve:
      call.address = 1;
      if (call.name && PView(call.name) == "nowhere") call.result = kZvNetFailed;
      break;
    case kZvNetGetOption:
      if (call.optionCode == "ipcl"_4) call.optionValue = address;
      break;
    case kZvNetOpenBrowser: call.address = ++openBrowsers; break;
    case kZvNetCloseBrowser: --openBrowsers; break;
    case kZvNetQueryServers: searched.emplace_back(PView(call.name)); break;
    case kZvNetCollectServers: ListPublished(call); break;
    default: break;
  }
}

// Three Pascal strings for each entry; the length returned counts entries, not bytes. The list is
// a member because the caller reads it after this returns.
void ScriptedServer::ListPublished(NetworkCallBlock& call) {
  ByteWriter list;
  for (const Published& server : published)
    for (const std::string& text : {server.database, server.machine, server.address})
      list.PString(text);
  fList = list.View();
  call.data = fList.data();
  call.length = static_cast<int32_t>(published.size());
}

void ScriptedServer::Take(std::string_view message) {
  // Checked first, so that a body of two bytes isn't taken for a progress answer.
  if (!fHeader.empty()) {
    std::string body(message);
    Mask(body);
    Reply({ByteReader(std::exchange(fHeader, {}), fOrder).S16(), body});
    return;
  }
  ByteReader bytes(message, fOrder);
  const int16_t code = bytes.S16();
  if (message.size() == 2) {
    fAnswers.push_back(code);
  } else if (bytes.S32() > 0) {
    // A length above 0 announces a body. The code stays in the header until that arrives as the
    // next message.
    fHeader = message;
  } else {
    Reply({code, {}});
  }
}

void ScriptedServer::Reply(const Call& call) {
  fCalls.push_back(call);
  std::deque<std::vector<std::string>>& script = fScript[call.code];
  // The flag is only touched by req_sendid2. The second one in a session falls through to the
  // script.
  if (call.code == req_sendid2 && !std::exchange(fIsIdentified, true)) {
    fToClient.push_back(Header(0, static_cast<int32_t>(identity.size())));
    fToClient.push_back(identity);
    return;
  }
  if (script.empty()) {
    fToClient.push_back(Header(0, 0));
    return;
  }
  for (const std::string& message : script.front()) fToClient.push_back(message);
  script.pop_front();
}

void ScriptedServer::Deliver(NetworkCallBlock& call) {
  call.result = NextError();
  // The message stays in the queue after an error, while one of the wrong length is used up.
  if (call.result != 0) return;
  if (fToClient.empty()) {
    call.result = kZvNetConnectionLost;
    return;
  }
  const std::string message = std::move(fToClient.front());
  fToClient.pop_front();
  // Each receive must ask for exactly one message, such as 6 bytes for a header and then its body.
  if (message.size() != static_cast<size_t>(call.length))
    call.result = kZvNetWrongLength;
  else
    std::memcpy(call.data, message.data(), message.size());
}

int32_t ScriptedServer::NextError() {
  // A 0 in the queue lets one transfer pass: {0, x} fails the second.
  if (errors.empty()) return 0;
  const int32_t error = errors.front();
  errors.pop_front();
  return error;
}

void ScriptedServer::Mask(std::string& body) const {
  ByteWriter mask(fOrder);
  mask.U32(fMask);
  // With 6 bytes only the first 4 are changed.
  for (size_t i = 0; i < body.size() / 4 * 4; ++i) body[i] ^= mask.Data()[i % 4];
}

}  // namespace zv
