#include "web/server/web_context.h"

#include <algorithm>

#include "toolbox/core/outside_text.h"
#include "web/server/web_text.h"
#include "xml/soap/base64.h"

namespace zv {
namespace {

// Behind the name of a method stands a text for it. Other addresses are those of files.
std::string DecodePath(std::string_view path) {
  const bool isForMethod = path.find("/Zv") != path.npos;
  return TextFromOutside(ReadForeignText(isForMethod ? URLDecode(path) : URLDecodePath(path)));
}

}  // namespace

bool VWebContext::ParseRequest(std::string head) {
  fHead = std::move(head);
  fMethod = HttpMethod::kNone;
  ParsedURL url;
  if (!ParseHttpRequestHead(fHead, fRequest) || !ParseURL(fRequest.target, url)) return false;
  const HttpBody behind = BodyOfHttpRequest(fRequest.fields);
  if (behind.kind == HttpBody::kRefused) return false;
  fHasBody = behind.kind != HttpBody::kNone;
  fPath = DecodePath(url.path);
  if (!fPath.starts_with('/') || fPath.find('\0') != fPath.npos) return false;
  TakeSessionMark();
  fHasQuery = url.hasQuery;
  fRawQuery = url.query;
  fMethod = GetHTTPMethod(fRequest.method);
  reply.SetVersion(fRequest.version);
  return true;
}

void VWebContext::TakeSessionMark() {
  constexpr std::string_view kMark = "/##";
  const size_t start = fPath.find(kMark);
  if (start == fPath.npos) return;
  const size_t end = std::min(fPath.find('/', start + 1), fPath.size());
  const std::string mark = fPath.substr(start + kMark.size(), end - start - kMark.size());
  fPath.erase(start, end - start);
  if (fPath.empty()) fPath = "/";
  const size_t point = std::min(mark.find('.'), mark.size());
  size_t digits = std::min(point + 1, mark.size());
  fSessionKey = mark.substr(0, point);
  fPageStamp = ParseDecimalRun(mark, digits).value_or(0);
}

std::string VWebContext::GetFullURL() const {
  return fHasQuery ? fPath + '?' + URLDecodeAndConvert(fRawQuery) : fPath;
}

std::string VWebContext::GetHeaderValue(std::string_view name) const {
  const std::string* value = FindHttpField(fRequest.fields, name);
  return value ? ReadForeignText(*value) : std::string();
}

std::string_view VWebContext::HostName() const {
  const std::string* host = FindHttpField(fRequest.fields, "Host");
  const auto mayStand = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
           std::string_view(".-:[]").find(c) != std::string_view::npos;
  };
  return host && std::all_of(host->begin(), host->end(), mayStand) ? std::string_view(*host)
                                                                   : std::string_view();
}

std::string_view VWebContext::FirstLine() const {
  return std::string_view(fHead).substr(0, fHead.find('\r'));
}

std::string_view VWebContext::GetFormData() const {
  return fMethod == HttpMethod::kGet ? std::string_view(fRawQuery) : std::string_view(body);
}

std::string VWebContext::MultipartBoundary() const {
  constexpr size_t kLongest = 255;
  constexpr std::string_view kType = "multipart/form-data", kName = "boundary=";
  const std::string* type = FindHttpField(fRequest.fields, "Content-Type");
  if (!type || !EqualIgnoringCase(std::string_view(*type).substr(0, kType.size()), kType))
    return {};
  std::string_view rest = std::string_view(*type).substr(kType.size());
  while (!rest.empty() && !EqualIgnoringCase(rest.substr(0, kName.size()), kName))
    rest.remove_prefix(1);
  rest.remove_prefix(std::min(kName.size(), rest.size()));
  const char end = rest.starts_with('"') ? '"' : ';';
  if (end == '"') rest.remove_prefix(1);
  const std::string_view boundary = TrimHttpBlanks(rest.substr(0, rest.find(end)));
  return boundary.size() <= kLongest ? std::string(boundary) : std::string();
}

const WebCredentials& VWebContext::Credentials() {
  if (!fCredentials) ParseAuthorization();
  return *fCredentials;
}

void VWebContext::ParseAuthorization() {
  constexpr std::string_view kScheme = "Basic ";
  fCredentials.emplace();
  const std::string* field = FindHttpField(fRequest.fields, "Authorization");
  if (!field) return;
  const std::string_view text = TrimHttpBlanks(*field);
  if (!EqualIgnoringCase(text.substr(0, kScheme.size()), kScheme)) return;
  const std::optional<std::string> bytes =
      DecodeBase64(TrimHttpBlanks(text.substr(kScheme.size())));
  const std::string decoded = ReadForeignText(bytes.value_or(""));
  const size_t colon = decoded.find(':');
  if (colon == decoded.npos) return;
  fCredentials->user = TextFromOutside(decoded.substr(0, colon));
  fCredentials->password = std::string_view(decoded).substr(colon + 1);
}

}  // namespace zv
