#include "design/web_services/service_fetch.h"

#include <cstring>
#include <memory>

#include "platform/files/whole_file.h"
#include "resources/lang/errors.h"
#include "shell/base/parser_policy.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"
#include "toolbox/system/files/file.h"
#include "xml/http/http_client.h"
#include "zvnet.h"

namespace zv {
namespace {

PerProcess<std::unique_ptr<HTTP>> gDiscovery;  // the request that goes on

}  // namespace

FetchedDescription FetchDescription(const std::string& address, void (*hasReceived)()) {
  if (address.starts_with("file://")) {
    std::string bytes;
    const bool isRead = ReadWholeFile(PathOfFileAddress(address), &bytes) == 0 && !bytes.empty();
    if (!isRead) return {.problem = TextOf(kFileNotReadText), .isLost = true};
    return {.bytes = std::move(bytes)};
  }
  const std::optional<HttpAddress> parsed = ParseHttpAddress(address);
  if (!parsed) return {.problem = TextOf(kNoSuchServerText), .isLost = true};
  *gDiscovery = std::make_unique<HTTP>(*parsed);
  (*gDiscovery)->SetProgress(hasReceived);
  const int32_t error = (*gDiscovery)->Get();
  const std::unique_ptr<HTTP> reply = std::move(*gDiscovery);
  if (error != 0)
    return {.problem =
                TextOf(error == kZvNetNoSuchAddress ? kNoSuchServerText : kServiceNotReachedText),
            .isLost = true};
  if (reply->GetStatusCode() == 200) return {.bytes = reply->GetBody()};
  const std::string* location = reply->GetHeaderValue("Location");
  if (reply->GetStatusCode() / 100 == 3 && location)
    return {.problem = TextOf(kServiceHasMovedText) + *location};
  return {.problem = reply->GetStatusLine()};
}

std::string AddressOfFile(const FSSpec& file) {
  VText path;
  VFile(file).GetPosixPath(path);
  const ByteView bytes(path, kUtf8CharSet);
  std::string address = "file://";
  for (const char c : std::string_view(bytes)) {
    const auto code = static_cast<uint8_t>(c);
    constexpr char kDigits[] = "0123456789ABCDEF";
    if (code < 0x80 && (isalnum(code) || strchr("/-_.~", c)))
      address += c;
    else
      address += {'%', kDigits[code / 16], kDigits[code % 16]};
  }
  return address;
}

}  // namespace zv
