/*
 * Answers the addresses for statistics with one plain text: the server's counts, the use of the
 * page cache, and a line with the hits of each listed page. The right to see them is checked
 * before anything else, so a visitor without it can't empty the cache either. The text is made
 * anew for each request from the running counts.
 */
#include "web/handlers/statistics.h"

#include "resources/web/server.h"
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

std::string Line(TextId text, int64_t number) {
  return TextOf(text) + std::to_string(number) + "\r\n";
}

// Who knows what the cache holds knows what others read.
bool MaySeeStatistics() {
  // Without user tables, or while they need no passwords, everybody may look. Otherwise the
  // request's name and password must give a token of a designer or administrator; if they give
  // none, the answer is no.
  const auto tables = CurrentUserTables();
  if (!tables || !tables->NeedsPasswords()) return true;
  const WebCredentials& credentials = CurrentWebContext()->Credentials();
  const Counted<VSecurityToken> token = TryPassword(credentials);
  return token && token->IsDesignerOrAdministrator();
}

std::string StatisticsText(bool pagesOnly) {
  std::string pages;
  int32_t count = 0;
  // The lines are collected before the text is put together, because their count stands above
  // them. With pagesOnly, files without tags are missing from both.
  for (const CachedPage& page : gWebPageCache.Entries()) {
    if (pagesOnly && !(WebLookupContentType(page->name).flags & kPageWithTags)) continue;
    pages += page->name + '\t' + std::to_string(page->hits) + "\r\n";
    ++count;
  }
  const std::string_view gap = "\r\n";
  return TextOf(kStatisticsTitleText) + "\r\n\r\n" +
         Line(kStatisticsRequestsText, gWebServer.requests) + std::string(gap) +
         Line(kStatisticsSessionsText, gWebServer.sessions) +
         Line(kStatisticsTimedOutText, gWebServer.timedOutSessions) + std::string(gap) +
         Line(kStatisticsRefusedText, CountRefusedLogins()) + std::string(gap) +
         Line(kStatisticsCacheUsedText, gWebPageCache.PercentUsed()) +
         Line(kStatisticsPagesText, count) + std::string(gap) + TextOf(kStatisticsPageColumnText) +
         '\t' + TextOf(kStatisticsHitsColumnText) + "\r\n" + pages;
}

}  // namespace

int32_t WebSendStatistics(std::string_view path) {
  if (!MaySeeStatistics()) {
    gWebProcess->needsAuthentication = true;
    return 0;
  }
  // Done before the text is made, so the reply shows the cache as it is after clearing.
  if (EqualIgnoringCase(path, "/ZvCACHECLEAR")) WebCacheReset();
  const bool pagesOnly = EqualIgnoringCase(path, "/ZvHTMLSTATS");
  return SendPage({.contentType = "text/plain",
                   .caching = WebCaching::kNever,
                   .body = WebConvertBuffer(StatisticsText(pagesOnly), WebEscaping::kNone)});
}

}  // namespace zv
