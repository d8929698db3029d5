// Requests to other web servers: one for each object. What it uses belongs to the object, not to
// frames, since its process can end while it waits; so it lives in a value of the process.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "xml/http/http_text.h"
#include "xml/http/message_reader.h"
#include "xml/http/proxy_settings.h"

namespace zv {

struct HttpAddress {
  bool isSecure = false;
  std::string host;  // in lower case
  int32_t port = 80;
  std::string path;            // with its query, without the first "/"
  std::string user, password;  // empty: none were given
};
// "http://user:password@host:port/path"; without a scheme, http. None: it can't be an address.
std::optional<HttpAddress> ParseHttpAddress(std::string_view text);
std::string FormatHttpAddress(const HttpAddress& address);  // without user and password

class HTTP {
 public:
  HTTP(const HttpAddress& address, const HttpProxySettings& proxy = GetProxySettings());
  ~HTTP();
  HTTP(const HTTP&) = delete;
  HTTP& operator=(const HTTP&) = delete;

  // A field stays one line: control characters in it become blanks.
  void AddHeader(std::string_view name, std::string_view value);
  // In the place of those in the address.
  void SetBasicAuthorization(std::string_view user, std::string_view password);
  // Told now and then while the reply arrives.
  void SetProgress(void (*hasReceived)()) { fHasReceived = hasReceived; }
  void SetTimeout(int32_t seconds) { fTimeout = seconds; }  // without any progress

  // 0 or a ZvNetError. A reply that breaks off is one, whatever has come of it.
  int32_t Get() { return SendAndReceive("GET", {}); }
  int32_t Post(std::string body) { return SendAndReceive("POST", std::move(body)); }

  int32_t GetStatusCode() const { return fReply.status; }  // 0: there is no reply
  const std::string& GetStatusLine() const { return fStatusLine; }
  const std::string* GetHeaderValue(std::string_view name) const {
    return FindHttpField(fReply.fields, name);
  }
  const std::string& GetBody() const { return fBody; }

 private:
  int32_t SendAndReceive(std::string_view method, std::string body);
  int32_t Connect();
  int32_t OpenTunnel();
  int32_t Send(std::string text);
  int32_t ReceiveHead();
  int32_t ReceiveBody();
  void Close();
  std::string RequestHead(std::string_view method, size_t bodyLength) const;
  std::string HostAndPort() const;

  const HttpAddress fAddress;
  const HttpProxySettings fProxy;        // without a host: none is used
  std::string fAuthorization, fHeaders;  // whole lines
  int32_t fTimeout = 120;
  void (*fHasReceived)() = [] {};

  int16_t fComponent = 0;
  intptr_t fPlace = 0, fSession = 0;  // 0: none
  std::string fRequest;
  std::unique_ptr<StreamSource> fSource;
  std::unique_ptr<MessageReader> fReader;

  HttpReplyHead fReply;
  std::string fStatusLine, fBody;
};

}  // namespace zv
