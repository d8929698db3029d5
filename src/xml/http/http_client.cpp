#include "xml/http/http_client.h"

#include <algorithm>

#include "net/components/component_table.h"
#include "net/components/network_options.h"
#include "net/components/server_calls.h"
#include "net/components/stream_calls.h"
#include "xml/dom/xml_text.h"
#include "xml/http/http_date.h"
#include "xml/soap/base64.h"

namespace zv {
namespace {

constexpr int32_t kUsualPort = 80, kUsualSecurePort = 443;

bool HasControl(std::string_view text) {
  return std::ranges::any_of(text, [](char c) { return static_cast<uint8_t>(c) < 32 || c == 127; });
}

// False: it isn't there, in whatever case.
bool TakePrefix(std::string_view& text, std::string_view prefix) {
  if (!EqualIgnoringCase(text.substr(0, prefix.size()), prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

std::string Lower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
  return lower;
}

// Blanks and letters beyond ASCII have to be coded, what is coded already stays.
std::string EscapedPath(std::string_view path) {
  std::string escaped;
  for (const char c : Utf8OfProgramText(path))
    if (c == ' ' || static_cast<uint8_t>(c) >= 0x80)
      AppendURLByte(escaped, static_cast<uint8_t>(c));
    else
      escaped += c;
  return escaped;
}

}  // namespace

std::optional<HttpAddress> ParseHttpAddress(std::string_view text) {
  if (HasControl(text)) return std::nullopt;
  HttpAddress address;
  address.isSecure = TakePrefix(text, "https://");
  if (!address.isSecure) TakePrefix(text, "http://");
  address.port = address.isSecure ? kUsualSecurePort : kUsualPort;

  const size_t end = std::min(text.find_first_of("/?"), text.size());
  std::string_view host = text.substr(0, end);
  std::string_view path = text.substr(end);
  if (path.starts_with('/')) path.remove_prefix(1);
  address.path = EscapedPath(path.substr(0, path.find('#')));

  if (const size_t at = host.rfind('@'); at != host.npos) {
    const std::string_view login = host.substr(0, at);
    const size_t colon = std::min(login.find(':'), login.size());
    address.user = login.substr(0, colon);
    address.password = login.substr(std::min(colon + 1, login.size()));
    host.remove_prefix(at + 1);
  }
  if (size_t colon = host.find(':'); colon != host.npos) {
    const std::string_view digits = host.substr(++colon);
    const std::optional<int32_t> port = ParseDecimalRun(host, colon);
    if (!port || colon != host.size() || *port < 1 || *port > 65535) return std::nullopt;
    address.port = *port;
    host = host.substr(0, host.size() - digits.size() - 1);
  }
  address.host = Lower(host);
  const bool isHost = !host.empty() && host.find(' ') == host.npos;
  return isHost ? std::optional(address) : std::nullopt;
}

std::string FormatHttpAddress(const HttpAddress& address) {
  const int32_t usual = address.isSecure ? kUsualSecurePort : kUsualPort;
  return (address.isSecure ? "https://" : "http://") + address.host +
         (address.port == usual ? "" : ":" + std::to_string(address.port)) + "/" + address.path;
}

HTTP::HTTP(const HttpAddress& address, const HttpProxySettings& proxy)
    : fAddress(address), fProxy(UsesProxy(proxy, address.host) ? proxy : HttpProxySettings()) {
  if (!address.user.empty() || !address.password.empty())
    SetBasicAuthorization(URLDecodePath(address.user), URLDecodePath(address.password));
}

HTTP::~HTTP() { Close(); }

void HTTP::AddHeader(std::string_view name, std::string_view value) {
  fHeaders += HttpFieldValue(name) + ": " + HttpFieldValue(value) + "\r\n";
}

void HTTP::SetBasicAuthorization(std::string_view user, std::string_view password) {
  const std::string login = (user.empty() ? "" : std::string(user) + ":") + std::string(password);
  fAuthorization = login.empty() ? "" : "Authorization: Basic " + EncodeBase64(login) + "\r\n";
}

std::string HTTP::HostAndPort() const {
  return fAddress.host + ":" + std::to_string(fAddress.port);
}

std::string HTTP::RequestHead(std::string_view method, size_t bodyLength) const {
  const bool isAbsolute = !fProxy.host.empty() && !fAddress.isSecure;
  const int32_t usual = fAddress.isSecure ? kUsualSecurePort : kUsualPort;
  std::string head = std::string(method) + " " + (isAbsolute ? "http://" + HostAndPort() : "") +
                     "/" + fAddress.path + " HTTP/1.1\r\n" + fAuthorization + fHeaders;
  head += "User-Agent: Zv built-in SOAP Client\r\nDate: " + FormatHttpDate() +
          "\r\nHost: " + (fAddress.port == usual ? fAddress.host : HostAndPort()) +
          "\r\nConnection: Close\r\n";
  if (bodyLength > 0) head += "Content-Length: " + std::to_string(bodyLength) + "\r\n";
  return head + "\r\n";
}

int32_t HTTP::SendAndReceive(std::string_view method, std::string body) {
  int32_t result = Connect();
  if (result == 0) result = Send(RequestHead(method, body.size()) + body);
  if (result == 0) result = ReceiveHead();
  if (result == 0) result = ReceiveBody();
  Close();
  return result;
}

int32_t HTTP::Connect() {
  fComponent = FindNetworkComponent(kZvNetTcpKind);
  if (fComponent == 0) return 1;
  const bool hasProxy = !fProxy.host.empty();
  const std::string server = hasProxy ? fProxy.host + "," + std::to_string(fProxy.port)
                                      : fAddress.host + "," + std::to_string(fAddress.port);
  int32_t result = ResolveServerAddress(server, fPlace, fComponent);
  if (result != 0) return result;
  intptr_t connection;
  result = OpenStreamConnection(fPlace, fSession, connection, fComponent,
                                fAddress.isSecure && !hasProxy);
  if (result != 0) return result;
  SetKeepAliveTimeout(fSession, fTimeout);
  fSource = std::make_unique<StreamSource>(fSession, fComponent);
  fReader = std::make_unique<MessageReader>(
      *fSource, ReadLimits{.headSeconds = static_cast<uint32_t>(fTimeout),
                           .patience = static_cast<uint32_t>(fTimeout)});
  return fAddress.isSecure && hasProxy ? OpenTunnel() : 0;
}

int32_t HTTP::OpenTunnel() {
  int32_t result =
      Send("CONNECT " + HostAndPort() + " HTTP/1.0\r\nHost: " + HostAndPort() + "\r\n\r\n");
  if (result == 0) result = ReceiveHead();
  if (result != 0) return result;
  if (fReply.status != 200 || !fReader->Surplus().empty()) return kZvNetNoSession;
  fReply = {};
  return StartStreamSSL(fSession, fComponent, fAddress.host);
}

int32_t HTTP::Send(std::string text) {
  fRequest = std::move(text);
  return SendToStream(fSession, fRequest.data(), static_cast<int32_t>(fRequest.size()), fComponent);
}

int32_t HTTP::ReceiveHead() {
  do {
    std::string head;
    if (fReader->ReadHead(head) != ReadOutcome::kDone) return kZvNetConnectionLost;
    fReply = {};
    ParseHttpReplyHead(head, fReply);
    fStatusLine = head.substr(0, head.find_first_of("\r\n"));
  } while (fReply.status >= 100 && fReply.status < 200);
  return fReply.hasStatusLine && fReply.status != 0 ? 0 : int32_t{kZvNetConnectionLost};
}

int32_t HTTP::ReceiveBody() {
  const HttpBody body = BodyOfHttpReply(fReply.status, fReply.fields);
  const ReadOutcome outcome = fReader->ReadBody(body, [this](std::string_view bytes) {
    fBody += bytes;
    fHasReceived();
    return true;
  });
  return outcome == ReadOutcome::kDone ? 0 : int32_t{kZvNetConnectionLost};
}

void HTTP::Close() {
  fReader.reset();
  fSource.reset();
  if (fSession != 0) CloseStreamConnection(std::exchange(fSession, 0), fComponent);
  if (fPlace != 0) FreeServerAddress(std::exchange(fPlace, 0), fComponent);
}

}  // namespace zv
