/*
 * Finds the content type and the flags of a file by its name, or of a type by its own text, in one
 * fixed table that is read from top to bottom. The first row that matches wins, so the order of
 * the rows matters where a type stands in several of them. Nothing is kept between calls.
 * HasSecretSource builds on the same lookup and adds a search for the gateway's folder, so a flag
 * in a new row takes effect in both.
 */
#include "web/pages/content_types.h"

#include "xml/http/http_text.h"

namespace zv {
namespace {

struct ContentRow {
  // A row with an empty type is found by its extension only, since EndsWith never matches an empty
  // end.
  std::string_view extension, type;
  uint16_t flags;
};
constexpr uint16_t kPage = kPageWithTags | kExpandedByAddress;
constexpr ContentRow kContentTypes[] = {
    {".htm", "text/html", kPageWithTags},
    {".html", "text/html", kPageWithTags},
    {".shtml", "text/html", kPage},
    {".shtm", "text/html", kPage},
    {".xml", "text/xml", kPage | kKeepsItsType},
    {".dtd", "text/xml", kPage | kKeepsItsType},
    {".xsl", "application/xml", kPage | kKeepsItsType},
    {".css", "text/css", 0},
    {".wml", "text/vnd.wap.wml", kPage | kKeepsItsType},
    {".js", "application/x-javascript", 0},
    {".mjs", "text/javascript", 0},
    {".json", "application/json", 0},
    {".asp", "text/html", 0},
    {".exe", "application/octet-stream", kProgramFile},
    {".dll", "", kLibraryFile},
    {".pl", "", kScriptFile},
    {".cgi", "", kScriptFile},
    {".acgi", "", kScriptFile},
    {".php", "", kNeverServed},
    {".php3", "", kNeverServed},
    {".gif", "image/gif", kCachedPicture},
    {".jpg", "image/jpeg", kCachedPicture},
    {".jpeg", "image/jpeg", kCachedPicture},
    {".jpe", "image/jpeg", kCachedPicture},
    {".png", "image/png", kCachedPicture},
    {".svg", "image/svg+xml", 0},
    {".webp", "image/webp", kCachedPicture},
    {".ico", "image/x-icon", kCachedPicture},
    {".woff", "font/woff", 0},
    {".woff2", "font/woff2", 0},
    {".jfif", "image/jpeg", 0},
    {".pic", "image/pict", 0},
    {".pict", "image/pict", 0},
    {".tif", "image/tiff", 0},
    {".tiff", "image/tiff", 0},
    {".wbmp", "image/vnd.wap.wbmp", 0},
    {".pdf", "application/pdf", 0},
    {".rtf", "application/rtf", 0},
    {".ps", "application/postscript", 0},
    {".eps", "application/postscript", 0},
    {".txt", "text/plain", 0},
    {".text", "text/plain", 0},
    {".hqx", "application/mac-binhex40", 0},
    {".sit", "application/x-stuffit", 0},
    {".bin", "application/x-stuffit", 0},
    {".z", "application/x-zip", 0},
    {".zip", "application/x-zip", 0},
    {".gz", "application/x-gzip", 0},
    {".tar", "application/x-tar", 0},
    {".mpeg", "video/mpeg", 0},
    {".mpg", "video/mpeg", 0},
    {".mov", "video/quicktime", 0},
    {".moov", "video/quicktime", 0},
    {".wmlc", "application/vnd.wap.wmlc", 0},
    {".wmlsc", "application/vnd.wap.wmlscriptc", 0},
    {".xls", "application/vnd.ms-excel", 0},
    {".doc", "application/msword", 0},
    {".ppt", "application/ms-powerpoint", 0},
    {".pps", "application/ms-powerpoint", 0},
    {".swf", "application/x-shockwave-flash", 0},
    {".docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document", 0},
    {".xlsx", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet", 0},
    {".pptx", "application/vnd.openxmlformats-officedocument.presentationml.presentation", 0},
    {".odt", "application/vnd.oasis.opendocument.text", 0},
    {".ods", "application/vnd.oasis.opendocument.spreadsheet", 0},
    {".csv", "text/csv", 0},
    {".mp3", "audio/mpeg", 0},
    {".mp4", "video/mp4", 0},
};

// An empty end is refused because every text ends with it: otherwise the row of ".dll" would match
// each name that came so far down the table.
bool EndsWith(std::string_view text, std::string_view end) {
  return !end.empty() && text.size() >= end.size() &&
         EqualIgnoringCase(text.substr(text.size() - end.size()), end);
}

}  // namespace

ContentType WebLookupContentType(std::string_view name) {
  const size_t dot = name.rfind('.');
  // A name without a dot gets an empty extension, which no row has, so a plain type such as
  // "text/html" is found by its end instead.
  const std::string_view extension = dot == name.npos ? std::string_view() : name.substr(dot);
  // For "image/jpeg" the row of ".jpg" answers with kCachedPicture before that of ".jfif", with 0,
  // is reached.
  for (const ContentRow& row : kContentTypes)
    if (EqualIgnoringCase(extension, row.extension) || EndsWith(name, row.type))
      return {row.type, row.flags};
  return {};
}

bool HasSecretSource(std::string_view path) {
  constexpr std::string_view kPrograms = "/cgi-bin/";  // addresses find it in any case
  if (WebLookupContentType(path).flags & kNeverServed) return true;
  // Each step drops one byte in front: "/web/CGI-BIN/x.pl" matches after four. Something must
  // stand behind the folder's name, as the search ends once nine bytes or fewer are left.
  for (; path.size() > kPrograms.size(); path.remove_prefix(1))
    if (EqualIgnoringCase(path.substr(0, kPrograms.size()), kPrograms)) return true;
  return false;
}

}  // namespace zv
