/*
 * Sends files of the web folder as they are, and pages and texts after their tags have been
 * expanded. Unexpanded files come from the page cache or the disk; those within a size limit are
 * sent whole and larger ones in pieces. Both ways first compare the file's time with the one the
 * browser names, and answer 304 if its copy is recent enough. Expanded pages pass through the
 * steps for opened forms and session links before SendExpanded settles their character set.
 */
#include "web/handlers/static_files.h"

#include <algorithm>

#include "platform/base/clock.h"
#include "web/pages/content_types.h"
#include "web/pages/page_cache.h"
#include "web/pages/page_links.h"
#include "web/pages/web_folder.h"
#include "web/server/web_process.h"
#include "web/server/web_text.h"
#include "xml/dom/xml_text.h"
#include "xml/http/http_date.h"

namespace zv {
namespace {

constexpr size_t kLargestCached = 32000, kLargestText = 1024 * 1024;  // bytes
constexpr size_t kPieceSize = 64 * 1024;

// Pages that are never sent without their values have sources that nobody shall read, either.
bool MayBeServed(std::string_view path) {
  return !HasSecretSource(path) && !(WebLookupContentType(path).flags & kExpandedByAddress);
}

std::string CacheKey(const FSRef& folder, std::string_view url) {
  constexpr size_t kLongest = 255;
  // An empty key means that the file isn't cached: FindFresh finds nothing for it and
  // WebSendStaticFile stores nothing. The folder's bytes are part of other keys, so the same
  // address in two web folders has two entries.
  if (url.size() > kLongest) return {};
  return std::string(reinterpret_cast<const char*>(folder.hidden), sizeof folder.hidden) +
         std::string(url);
}

bool IsUnchangedSince(int64_t modified) {
  const std::string* since = FindHttpField(CurrentWebContext()->Fields(), "If-Modified-Since");
  const auto time = since ? ParseHttpDate(*since) : std::nullopt;
  // Equal times count as unchanged. Without the field, or with a date that can't be read, the file
  // is sent in full.
  return time && *time >= modified;
}

// Pages tell their set themselves. Scripts and styles are read in that of the page which they
// belong to, unless theirs is told.
bool IsPlainText(std::string_view type) {
  return type != kHtmlType && (type.starts_with("text/") || type.find("javascript") != type.npos);
}

std::string TypeWithSet(std::string_view type, std::string_view bytes) {
  // The set is told only when the bytes really are UTF-8: "text/css" then becomes
  // "text/css;Charset=UTF-8". Other bytes leave the type without a set.
  return std::string(type) + (IsPlainText(type) && IsUtf8Text(bytes) ? ";Charset=UTF-8" : "");
}

// False: the browser has it already.
bool BeginFileReply(std::string_view type, int64_t modified) {
  VHTTPHeader& reply = CurrentWebContext()->reply;
  // Comes before the comparison, so that a 304 carries the date as well.
  if (IsSettledFile(modified))
    reply.SetField("Last-Modified", FormatHttpDateOf(modified), FieldUse::kReplace);
  if (IsUnchangedSince(modified)) return false;
  if (!type.empty()) reply.SetField("Content-Type", type, FieldUse::kKeep);
  return true;
}

int32_t SendBytes(const ContentType& type, int64_t modified, std::string_view bytes) {
  if (!BeginFileReply(TypeWithSet(type.type, bytes), modified)) return SendStatus(304);
  return SendPage({.caching = WebCaching::kUntold, .body = bytes});
}

int32_t SendInPieces(const ContentType& type, WebFile& file) {
  if (!BeginFileReply(type.type, file.Modified())) return SendStatus(304);
  VHTTPHeader& reply = CurrentWebContext()->reply;
  // The length is promised before the file is read. Closing the connection ends the reply even if
  // the file turns out shorter than that.
  reply.SetField("Connection", "close", FieldUse::kReplace);
  reply.SetContentLength(file.Size());
  std::string piece = reply.Compose();
  CurrentWebContext()->log.status = reply.GetStatus();
  CurrentWebContext()->log.bytes = file.Size();
  // Set before the first byte leaves, so that an error halfway doesn't bring a standard reply into
  // the middle of the file.
  gWebProcess->replySent = true;
  int64_t left = file.Size();
  // The first piece carries the header in front of its bytes, and each round clears what it has
  // sent. A file of 150000 bytes goes in rounds of 65536, 65536 and 18928. If the first read
  // fails, the header is still waiting and goes out with the call after the loop.
  for (std::string bytes; left > 0; piece.clear()) {
    if (!file.Read(bytes, static_cast<size_t>(std::min<int64_t>(left, kPieceSize)))) break;
    if (bytes.empty()) break;  // it became shorter
    left -= static_cast<int64_t>(bytes.size());
    piece += bytes;
    if (const int32_t error = WebSendBytes(piece)) return error;
  }
  return WebSendBytes(piece);
}

CachedPage FindFresh(const std::string& key, std::string_view url) {
  constexpr uint32_t kTrusted = 60 * kTicksPerSecond;
  const CachedPage cached = key.empty() ? nullptr : gWebPageCache.Lookup(key);
  // For 60 seconds after a check the entry is used without looking at the disk, so a changed file
  // can be sent in its old state for that long.
  if (!cached || TickCount() - cached->lastCheck <= kTrusted) return cached;
  WebFile file;
  // Any other time drops the entry, an earlier one too, as when an old copy has been put back.
  if (WebFindFile(gWebProcess->folder, url, file) != 0 || file.Modified() != cached->modified) {
    gWebPageCache.Remove(key);
    return nullptr;
  }
  cached->lastCheck = TickCount();
  return cached;
}

// The next one may show other values.
int32_t SendExpanded(const std::string& page, std::string_view type) {
  // HTML goes through WebConvertPage whatever it declares, and its type is sent without a set.
  // Other pages stay in UTF-8 unless their XML declaration names another set.
  const bool isUtf8 = type != kHtmlType && IsInUtf8(page);
  const std::string set = isUtf8 ? "UTF-8" : WebCharacterSetName();
  const std::string fullType = std::string(type) + (set.empty() ? "" : ";Charset=" + set);
  return SendPage({.contentType = type == kHtmlType ? type : fullType,
                   .caching = WebCaching::kNever,
                   .body = isUtf8 ? Utf8OfProgramText(page) : WebConvertPage(page)});
}

}  // namespace

bool IsInPageCache(std::string_view url) {
  return gWebPageCache.Has(CacheKey(WebRootFolder(), url));
}

int32_t WebSendStaticFile(std::string_view url) {
  const ContentType type = WebLookupContentType(url);
  const std::string key = type.flags & (kPageWithTags | kCachedPicture)
                              ? CacheKey(gWebProcess->folder, url)
                              : std::string();
  if (const CachedPage cached = FindFresh(key, url))
    return SendBytes(type, cached->modified, cached->data);

  WebFile file;
  if (const OSErr error = WebFindFile(gWebProcess->folder, url, file)) return error;
  // Gives the same result as a missing file, so the reply doesn't tell that the source exists. It
  // is asked before the bytes are read and stored in the cache.
  if (!MayBeServed(file.Path())) return kErrNotFound;
  // The set of a plain text can be told only when all its bytes are at hand, hence the higher
  // limit. A script of 40000 bytes is read whole, a picture of that size goes in pieces.
  const size_t largest = IsPlainText(type.type) ? kLargestText : kLargestCached;
  if (file.Size() > static_cast<int64_t>(largest)) return SendInPieces(type, file);
  std::string bytes;
  if (!file.Read(bytes, static_cast<size_t>(file.Size()))) return kErrInputOutput;
  if (!key.empty())
    gWebPageCache.Store({.key = key,
                         .name = std::string(url),
                         .data = bytes,
                         .modified = file.Modified(),
                         .lastCheck = TickCount()});
  return SendBytes(type, file.Modified(), bytes);
}

int32_t WebSendPageFile(std::string_view url) {
  const ContentType type = WebLookupContentType(url);
  if (!(type.flags & kPageWithTags)) return WebSendStaticFile(url);
  std::string page;
  if (const OSErr error = ReadPage(url, page)) return error;
  const bool isHtml = !(type.flags & kKeepsItsType);
  if (isHtml) page = OfferOpenedForms(std::move(page));
  // The steps above may already have answered the request or asked for a password; the page made
  // so far is then dropped.
  if (gWebProcess->replySent || gWebProcess->needsAuthentication) return 0;
  return SendExpanded(KeepLinksInSession(std::move(page), url), isHtml ? kHtmlType : type.type);
}

bool IsPageType(std::string_view contentType) {
  return contentType == kHtmlType || contentType == "text/xml" || contentType == "text/xsl";
}

// Looks only at the text between "<?xml" and "?>". A declaration with encoding="iso-8859-1" gives
// false, and one that names no encoding gives true, as does a text without a declaration. The
// set's name is compared without regard to case.
bool IsInUtf8(std::string_view xml) {
  constexpr std::string_view kName = "encoding=";
  const std::string_view declaration =
      xml.starts_with("<?xml") ? xml.substr(0, xml.find("?>")) : std::string_view();
  const size_t start = declaration.find(kName);
  if (start == declaration.npos) return true;
  std::string_view set = declaration.substr(start + kName.size());
  if (!set.empty()) set.remove_prefix(1);  // the quotation mark
  return EqualIgnoringCase(set.substr(0, 5), "utf-8");
}

int32_t WebSendText(std::string_view text, std::string_view contentType) {
  if (!IsPageType(contentType))
    return SendPage({.contentType = contentType, .caching = WebCaching::kNever, .body = text});
  std::string page(text);
  if (const OSErr error = ExpandPage(page)) return error;
  if (contentType == kHtmlType) page = OfferOpenedForms(std::move(page));
  if (gWebProcess->replySent) return 0;
  return SendExpanded(KeepLinksInSession(std::move(page), {}), contentType);
}

}  // namespace zv
