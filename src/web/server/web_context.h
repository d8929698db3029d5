// A request in hand: what the visitor sent, and the reply as it grows. All texts are in the
// program's set of characters unless they are named raw.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "toolbox/core/pstring.h"
#include "web/handlers/web_log.h"
#include "web/server/reply_header.h"
#include "xml/http/http_text.h"

namespace zv {

struct WebCredentials {
  PStr<31> user, password;
  bool operator==(const WebCredentials&) const = default;
};

// A reply that a method writes piece by piece.
struct RawReply {
  bool hasBegun = false;
  bool hasBytes = false;  // the first ones may be a head
  bool isChunked = false;
  bool isBuffered = true;  // until its length is known
  bool isCutOff = false;   // by an error in its method
  std::string body;
};

class VWebContext {
 public:
  // The head with its empty line. False: the request is to be refused with 400.
  [[nodiscard]] bool ParseRequest(std::string head);

  HttpMethod Method() const { return fMethod; }
  const std::string& MethodName() const { return fRequest.method; }
  uint16_t Version() const { return fRequest.version; }

  // The address: its path, and what stands behind a "?".
  const std::string& Path() const { return fPath; }                 // without that of a session
  const std::string& RawTarget() const { return fRequest.target; }  // as received
  std::string_view RawQuery() const { return fRawQuery; }
  std::string GetFullURL() const;

  // Of a visitor's session: "/a/##12.3/b" is "/a/b" of the session 12, from its third page. Empty:
  // there is none.
  const std::string& SessionKey() const { return fSessionKey; }
  int32_t PageStamp() const { return fPageStamp; }

  const HttpFields& Fields() const { return fRequest.fields; }
  bool HasBody() const { return fHasBody; }  // behind the head, read or not
  // In the program's set; empty: there is none.
  std::string GetHeaderValue(std::string_view name) const;
  // "Host", when it can stand in an address.
  std::string_view HostName() const;
  const WebCredentials& Credentials();
  // The head as it was sent, and the body.
  std::string GetRawRequest() const { return fHead + body; }
  std::string_view FirstLine() const;

  // What a form sent: the query of a GET, else the body.
  std::string_view GetFormData() const;
  // Of a body with several parts; empty: it is none.
  std::string MultipartBoundary() const;
  std::string body;

  // A program that a method has named to answer the request, and its document. An empty document
  // is the file that was asked for.
  std::string cgiProgram;
  std::optional<std::string> cgiDocument;

  VHTTPHeader reply;
  RawReply raw;
  WebLogEntry log;

 private:
  void TakeSessionMark();
  void ParseAuthorization();

  std::string fHead;
  HttpRequestHead fRequest;
  HttpMethod fMethod = HttpMethod::kNone;
  std::string fPath, fRawQuery, fSessionKey;
  int32_t fPageStamp = 0;
  bool fHasQuery = false, fHasBody = false;
  std::optional<WebCredentials> fCredentials;
};

}  // namespace zv
