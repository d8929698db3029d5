#include "web/handlers/statistics.h"

#include "toolbox/core/indexed_strings.h"
#include "users/access/security_token.h"
#include "web/pages/content_types.h"
#include "web/pages/page_cache.h"
#include "web/pages/web_login.h"
#include "web/server/web_process.h"
#include "web/server/web_server.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

constexpr int16_t kServerTexts = 401;

std::string Label(int16_t item) { return std::string(GetIndexedString(kServerTexts, item).View()); }

std::string Line(int16_t item, int64_t number) {
  return Label(item) + std::to_string(number) + "\r\n";
}

// Who knows what the cache holds knows what others read.
bool MaySeeStatistics() {
  const auto tables = CurrentUserTables();
  if (!tables || !tables->NeedsPasswords()) return true;
  const WebCredentials& credentials = CurrentWebContext()->Credentials();
  const Counted<VSecurityToken> token = TryPassword(credentials);
  return token && token->IsDesignerOrAdministrator();
}

std::string StatisticsText(bool pagesOnly) {
  std::string pages;
  int32_t count = 0;
  for (const CachedPage& page : gWebPageCache.Entries()) {
    if (pagesOnly && !(WebLookupContentType(page->name).flags & kPageWithTags)) continue;
    pages += page->name + '\t' + std::to_string(page->hits) + "\r\n";
    ++count;
  }
  const std::string_view gap = "\r\n";
  return Label(12) + "\r\n\r\n" + Line(13, gWebServer.requests) + std::string(gap) +
         Line(14, gWebServer.sessions) + Line(15, gWebServer.timedOutSessions) + std::string(gap) +
         Line(18, CountRefusedLogins()) + std::string(gap) + Line(19, gWebPageCache.PercentUsed()) +
         Line(20, count) + std::string(gap) + Label(22) + '\t' + Label(23) + "\r\n" + pages;
}

}  // namespace

int32_t WebSendStatistics(std::string_view path) {
  if (!MaySeeStatistics()) {
    gWebProcess->needsAuthentication = true;
    return 0;
  }
  if (EqualIgnoringCase(path, "/ZvCACHECLEAR")) WebCacheReset();
  const bool pagesOnly = EqualIgnoringCase(path, "/ZvHTMLSTATS");
  return SendPage({.contentType = "text/plain",
                   .caching = WebCaching::kNever,
                   .body = WebConvertBuffer(StatisticsText(pagesOnly), WebEscaping::kNone)});
}

}  // namespace zv
