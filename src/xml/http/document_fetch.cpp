/*
 * Gets a document over HTTP and follows redirections one request at a time. Each reply ends the
 * loop with a body or a problem, or yields the next address. That address is worked out from the
 * current one, since a Location may be relative and since security and credentials depend on where
 * it came from.
 */
#include "xml/http/document_fetch.h"

#include "toolbox/core/processes.h"
#include "xml/http/http_client.h"

namespace zv {
namespace {

constexpr int kMostRedirections = 5;

PerProcess<std::unique_ptr<HTTP>> gFetch;  // the one that goes on

bool IsRedirection(int32_t status) {
  return status == 301 || status == 302 || status == 303 || status == 307 || status == 308;
}

// Some servers send the bytes of their own characters.
std::string InAscii(const std::string& location) {
  std::string coded;
  // ASCII characters pass unchanged, so a "%20" that is already coded isn't coded twice.
  for (const char c : location)
    if (static_cast<uint8_t>(c) < 0x80)
      coded += c;
    else
      AppendURLByte(coded, static_cast<uint8_t>(c));
  return coded;
}

std::string WholeAddress(const HttpAddress& from, const std::string& location) {
  if (location.find("://") != location.npos) return location;
  // "//host/x" takes over just the scheme of the current address.
  if (location.starts_with("//")) return (from.isSecure ? "https:" : "http:") + location;
  HttpAddress to = from;
  // The query is cut off first, as it may contain slashes: with the path "a/b.xml?q=1/2", the
  // location "c.xml" leads to "a/c.xml". Without a slash rfind gives npos, and adding 1 makes it
  // 0, an empty folder.
  const size_t folderEnd = from.path.substr(0, from.path.find('?')).rfind('/') + 1;
  to.path =
      location.starts_with('/') ? location.substr(1) : from.path.substr(0, folderEnd) + location;
  return FormatHttpAddress(to);
}

// None: it leads nowhere that may be followed.
std::optional<HttpAddress> Redirected(const HttpAddress& from, const std::string& location) {
  std::optional<HttpAddress> to = ParseHttpAddress(WholeAddress(from, InAscii(location)));
  if (!to || (from.isSecure && !to->isSecure)) return std::nullopt;
  // The same host on another port counts as another server and isn't given the credentials.
  if (to->host == from.host && to->port == from.port) {
    to->user = from.user;
    to->password = from.password;
  }
  return to;
}

}  // namespace

FetchedDocument FetchDocument(std::string_view text) {
  std::optional<HttpAddress> address = ParseHttpAddress(text);
  // Counts from 0, so there are at most six requests: the first and five redirections. Falling out
  // of the loop means one redirection too many, or an address that couldn't be parsed at the
  // start.
  for (int i = 0; address && i <= kMostRedirections; ++i) {
    *gFetch = std::make_unique<HTTP>(*address);
    const int32_t result = (*gFetch)->Get();
    // Taken out of gFetch before anything returns, so that it holds a request only while one is
    // running.
    const std::unique_ptr<HTTP> reply = std::move(*gFetch);
    if (result != 0) return {.problem = "The server " + address->host + " can't be reached."};
    // Any status from 200 to 299 counts as success, even with an empty body; the problem is then
    // empty too.
    if (reply->GetStatusCode() / 100 == 2) return {.bytes = reply->GetBody()};
    const std::string* location = reply->GetHeaderValue("Location");
    if (!IsRedirection(reply->GetStatusCode()) || !location)
      return {.problem = reply->GetStatusLine()};
    address = Redirected(*address, *location);
    if (!address) return {.problem = reply->GetStatusLine()};
  }
  return {.problem = std::string(text) + " can't be read."};
}

}  // namespace zv
