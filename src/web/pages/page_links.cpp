/*
 * Loads pages from the web folder, has their tags expanded and fits the result to the visitor's
 * session. ReadPage and IncludePage both go through LoadPage, which takes the raw text from the
 * cache or from disk; the tags are expanded anew each time, and that result isn't cached here.
 * KeepLinksInSession and OfferOpenedForms take a page's text and find their places by plain
 * searches for tags and attributes, not with a parser.
 */
#include "web/pages/page_links.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "web/forms/form_page.h"
#include "web/pages/content_types.h"
#include "web/pages/page_cache.h"
#include "web/pages/page_tags.h"
#include "web/pages/web_folder.h"
#include "web/pages/web_session.h"
#include "web/server/web_process.h"
#include "web/server/web_text.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr int64_t kLargestPage = 32 * 1024 * 1024;  // bytes

// As it lies on disk. The cache knows pages by their place there.
OSErr LoadPage(const FSRef& folder, std::string_view url, std::string& path, std::string& text) {
  WebFile file;
  if (const OSErr error = WebFindFile(folder, url, file)) return error;
  path = file.Path();
  // Tested on the place on disk, before the cache is asked, so the spelling of the address doesn't
  // matter. The answer is the same as for a file that isn't there.
  if (HasSecretSource(path)) return kErrNotFound;
  // A copy whose time differs from that of the file is passed over, and the file is read again.
  if (const CachedPage cached = gWebPageCache.Lookup(path);
      cached && cached->modified == file.Modified()) {
    text = cached->data;
    return 0;
  }
  // Refused before memory is taken for the text.
  if (file.Size() > kLargestPage) return kErrNoMemory;
  if (!file.Read(text, static_cast<size_t>(file.Size()))) return kErrInputOutput;
  gWebPageCache.Store({.key = path,
                       .name = std::string(file.Name()),
                       .data = text,
                       .modified = file.Modified(),
                       .lastCheck = TickCount()});
  return 0;
}

// From the place on; npos: there is none.
size_t FindTag(std::string_view page, std::string_view tag, size_t from) {
  for (size_t i = page.find('<', from); i != page.npos; i = page.find('<', i + 1)) {
    const std::string_view name = page.substr(i + 1, tag.size());
    // The std::min keeps the start within the page, since substr throws beyond its end. "<BODY>"
    // and "<BODY BGCOLOR" count as BODY, "<BODYX" doesn't.
    const std::string_view next = page.substr(std::min(i + 1 + tag.size(), page.size()), 1);
    const bool ends = next.empty() || next.find_first_of("> \t\r\n") == 0;
    if (ends && EqualIgnoringCase(name, tag)) return i;
  }
  return page.npos;
}

// 0: the whole page is its body.
size_t StartOfBody(std::string_view page) {
  const size_t body = FindTag(page, "BODY", 0);
  // In "<HTML><BODY>Hi" the tag is at 6 and its ">" at 11, so the body starts at 12. When the ">"
  // is missing, it starts at the end of the page and is empty.
  return body == page.npos ? 0 : std::min(page.find('>', body), page.size() - 1) + 1;
}

std::string_view BodyOf(std::string_view page) {
  page.remove_prefix(StartOfBody(page));
  return page.substr(0, FindTag(page, "/BODY", 0));
}

// From "/" on. Programs, files as they are and other servers know nothing of sessions.
bool LeadsToSession(std::string_view link) {
  // A link that starts with "/%23%23" has its session mark already.
  if (!link.starts_with('/') || link.starts_with("//") || link.starts_with("/%23%23")) return false;
  // The query goes first, or "/list.shtml?x=1" wouldn't be known by its extension.
  const std::string_view path = link.substr(0, link.find_first_of("?#"));
  if (path.find("cgi-bin/") != path.npos || EqualIgnoringCase(path.substr(0, 6), "/ZvCGI"))
    return false;
  const bool isOwn = EqualIgnoringCase(path.substr(0, 3), "/Zv");
  return isOwn || path == "/" || (WebLookupContentType(path).flags & kPageWithTags);
}

// The address of a file that a relative link names; empty: it names none.
std::string AddressOfNeighbour(std::string_view url, std::string_view link) {
  const std::string_view path = link.substr(0, link.find_first_of("?#"));
  // A colon is taken for the end of a scheme, as in "mailto:". A link that is only a query or a
  // fragment names no file.
  if (path.empty() || path.starts_with('/') || path.find(':') != path.npos) return {};
  const std::filesystem::path folder(url.substr(0, url.rfind('/') + 1));
  // On "/shop/index.htm", the link "../logo.gif?v=2" gives "/shop/../logo.gif", then "/logo.gif";
  // the query is put back at the end. A ".." above the root falls away.
  const std::string file =
      ("/" / folder.relative_path() / ReadForeignText(URLDecodePath(path))).lexically_normal();
  if (!WebHasFile(gWebProcess->folder, file)) return {};
  return EncodeUrlPath(file) + std::string(link.substr(path.size()));
}

// Where the value of an attribute that holds a link begins; npos: there is no more.
size_t FindLink(std::string_view page, size_t from) {
  constexpr std::string_view kAttributes[] = {"HREF", "SRC", "ACTION", "BACKGROUND"};
  constexpr std::string_view kBlanks = " \t\r\n";
  for (size_t sign = page.find('=', from); sign != page.npos; sign = page.find('=', sign + 1)) {
    const size_t quote = page.find_first_not_of(kBlanks, sign + 1);
    // Values without double quotes are passed over.
    if (quote == page.npos || page[quote] != '"') continue;
    // Blanks may stand around the sign. The name is the whole word before it, so "DATA-SRC" isn't
    // taken for "SRC".
    const std::string_view before = page.substr(0, page.find_last_not_of(kBlanks, sign - 1) + 1);
    const std::string_view name = before.substr(before.find_last_of(kBlanks) + 1);
    const auto isThis = [=](std::string_view known) { return EqualIgnoringCase(name, known); };
    if (std::ranges::any_of(kAttributes, isThis)) return quote + 1;
  }
  return page.npos;
}

}  // namespace

std::string KeepLinksInSession(std::string page, std::string_view url) {
  const WebSession* session = CurrentWebSession();
  if (!session || session->hasEnded) return page;
  const std::string mark = session->AddressOf("");
  std::string marked;
  size_t done = 0;
  // The address of a neighbour replaces the whole value, a link from "/" on only gets the mark in
  // front, and the rest stays. With the mark M, on "/shop/index.htm", an existing "b.htm" becomes
  // "M/shop/b.htm", "b.gif" becomes "/shop/b.gif", and "/a.htm" becomes "M/a.htm".
  for (size_t link = 0; (link = FindLink(page, link)) != page.npos;) {
    const size_t end = std::min(page.find('"', link), page.size());
    const std::string_view target = std::string_view(page).substr(link, end - link);
    const std::string neighbour = AddressOfNeighbour(url, target);
    const bool isInSession = LeadsToSession(neighbour.empty() ? target : neighbour);
    if (!isInSession && neighbour.empty()) continue;
    marked.append(page, done, link - done).append(isInSession ? mark : "").append(neighbour);
    // How far the page has been copied. When only the mark was put in, the value itself is still
    // to come.
    done = neighbour.empty() ? link : end;
  }
  // A link begins behind a quote, so done is 0 only when nothing was changed.
  return done == 0 ? std::move(page) : std::move(marked.append(page, done));
}

std::string OfferOpenedForms(std::string page) {
  WebSession* session = CurrentWebSession();
  if (!session) return page;
  HtmlWriter html;
  for (const std::string& address : session->TakeOpened()) WriteOpened(address, html);
  // Without a BODY tag the forms come at the very beginning.
  return page.insert(StartOfBody(page), html.Take());
}

OSErr ReadPage(std::string_view url, std::string& page) {
  PageIdentity identity;
  if (const OSErr error = LoadPage(gWebProcess->folder, url, identity.path, page)) return error;
  page = ReadForeignPage(page);
  return ExpandPageTags(page, identity) ? OSErr{0} : kPageCutOff;
}

// It has no path, so even the first pass treats its tags as those of a text, not of a designer's
// file.
OSErr ExpandPage(std::string& text) { return ExpandPageTags(text, {}) ? OSErr{0} : kPageCutOff; }

bool IncludePage(std::string_view url, std::string_view includer, std::string& page) {
  // With isIncluded set, include tags within that page are answered with an error text, so that
  // pages can't include each other without end.
  PageIdentity identity{.isIncluded = true};
  std::string text;
  // A neighbour's name is enough; others begin where the addresses do.
  FSRef beside;
  const std::string folder(includer.substr(0, includer.rfind('/') + 1));
  const bool isFound = !url.starts_with('/') && !folder.empty() &&
                       FSPathMakeRef(folder, &beside) == 0 &&
                       LoadPage(beside, url, identity.path, text) == 0;
  if (!isFound && LoadPage(gWebProcess->folder, url, identity.path, text) != 0) return false;
  // Compared by the place on disk, as different addresses may name one file.
  if (identity.path == includer) return false;
  text = ReadForeignPage(text);
  if (!ExpandPageTags(text, identity)) return false;
  page = std::string(BodyOf(text)) + "\r\n";
  return true;
}

}  // namespace zv
