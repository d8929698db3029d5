#include "xml/http/http_text.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr std::string_view kLineEnds = "\r\n";

char Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }

bool IsLetterOrDigit(char c) {
  return (c >= '0' && c <= '9') || (Lower(c) >= 'a' && Lower(c) <= 'z');
}

bool IsTokenCharacter(char c) {
  return IsLetterOrDigit(c) ||
         (c != 0 && std::string_view("!#$%&'*+-.^_`|~").find(c) != std::string_view::npos);
}

bool IsControl(char c) { return static_cast<uint8_t>(c) < 0x20 || c == 0x7F; }

// Of values, which may hold tabs.
bool HasControl(std::string_view text) {
  return std::any_of(text.begin(), text.end(), [](char c) { return c != '\t' && IsControl(c); });
}

size_t TokenLength(std::string_view text) {
  return static_cast<size_t>(std::find_if_not(text.begin(), text.end(), IsTokenCharacter) -
                             text.begin());
}

// "HTTP/1.1" and its like; 0: another version, or none.
uint16_t VersionOf(std::string_view text) {
  if (text == "1.1") return kHttp11;
  if (text == "1.0") return kHttp10;
  return text == "0.9" ? kHttp09 : uint16_t{0};
}

std::optional<HttpField> ParseField(std::string_view line) {
  const size_t length = TokenLength(line);
  if (length == 0 || length == line.size() || line[length] != ':') return std::nullopt;
  std::string_view value = line.substr(length + 1);
  value.remove_prefix(std::min(value.find_first_not_of(" \t"), value.size()));
  return HttpField{std::string(line.substr(0, length)), std::string(value)};
}

// Only digits; anything else could be a number to one reader and none to another.
std::optional<int64_t> ParseLength(std::string_view text) {
  text = TrimHttpBlanks(text);
  if (text.empty() ||
      !std::all_of(text.begin(), text.end(), [](char c) { return c >= '0' && c <= '9'; }))
    return std::nullopt;
  int64_t length = 0;
  const auto end = std::from_chars(text.data(), text.data() + text.size(), length);
  return end.ec == std::errc() ? std::optional(length) : std::nullopt;
}

// The address up to the "//" of an http or https address; 0: it has none.
size_t SchemeLength(std::string_view text) {
  const size_t colon = text.find(':');
  if (colon == text.npos || text.substr(colon + 1, 2) != "//") return 0;
  const std::string_view scheme = text.substr(0, colon);
  return EqualIgnoringCase(scheme, "http") || EqualIgnoringCase(scheme, "https") ? colon : 0;
}

}  // namespace

bool EqualIgnoringCase(std::string_view left, std::string_view right) {
  return std::equal(left.begin(), left.end(), right.begin(), right.end(),
                    [](char a, char b) { return Lower(a) == Lower(b); });
}

HttpMethod GetHTTPMethod(std::string_view name) {
  if (EqualIgnoringCase(name, "GET")) return HttpMethod::kGet;
  if (EqualIgnoringCase(name, "POST")) return HttpMethod::kPost;
  return EqualIgnoringCase(name, "HEAD") ? HttpMethod::kHead : HttpMethod::kOther;
}

const std::string* FindHttpField(std::span<const HttpField> fields, std::string_view name) {
  const auto found = std::find_if(fields.begin(), fields.end(), [=](const HttpField& field) {
    return EqualIgnoringCase(field.name, name);
  });
  return found == fields.end() ? nullptr : &found->value;
}

bool HasHttpField(std::span<const HttpField> fields, std::string_view name,
                  std::string_view value) {
  const std::string* found = FindHttpField(fields, name);
  return found && EqualIgnoringCase(TrimHttpBlanks(*found), value);
}

bool IsHttpToken(std::string_view text) {
  return !text.empty() && TokenLength(text) == text.size();
}

std::string_view TrimHttpBlanks(std::string_view text) {
  const size_t first = text.find_first_not_of(" \t");
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(" \t") - first + 1);
}

std::string HttpFieldValue(std::string_view text) {
  std::string value(text);
  std::replace_if(value.begin(), value.end(), IsControl, ' ');
  return value;
}

// Heads ------------------------------------------------------------------------------------------

size_t FindHttpHeadEnd(std::string_view bytes, size_t known) {
  for (size_t i = bytes.find('\n', known > 2 ? known - 2 : 0); i != bytes.npos;
       i = bytes.find('\n', i + 1)) {
    const std::string_view next = bytes.substr(i + 1, 2);
    if (next.starts_with('\n')) return i + 2;
    if (next == kLineEnds) return i + 3;
  }
  return bytes.npos;
}

bool ParseHttpRequestHead(std::string_view head, HttpRequestHead& request) {
  request = {};
  if (!head.ends_with("\r\n\r\n")) return false;
  head.remove_suffix(kLineEnds.size());
  for (bool isFirst = true; !head.empty(); isFirst = false) {
    const size_t end = head.find(kLineEnds);
    const std::string_view line = head.substr(0, end);
    head.remove_prefix(end + kLineEnds.size());
    if (HasControl(line)) return false;
    if (!isFirst) {
      std::optional<HttpField> field = ParseField(line);
      if (!field) return false;
      request.fields.push_back(std::move(*field));
      continue;
    }
    if (line.find('\t') != line.npos) return false;
    const size_t method = TokenLength(line);
    const size_t target = line.find_first_not_of(' ', method);
    if (method == 0 || target == method || target == line.npos) return false;
    const size_t targetEnd = std::min(line.find(' ', target), line.size());
    const std::string_view version = TrimHttpBlanks(line.substr(targetEnd));
    if (line.ends_with(' ') || !version.starts_with("HTTP/")) return false;
    request.method = line.substr(0, method);
    request.target = line.substr(target, targetEnd - target);
    request.version = VersionOf(version.substr(5));
    if (request.version == 0) return false;
  }
  return true;
}

size_t ParseHttpReplyHead(std::string_view text, HttpReplyHead& reply) {
  reply = {};
  size_t position = 0;
  // The next line; behind it is where `position` leads.
  const auto nextLine = [&]() -> std::string_view {
    const size_t end = std::min(text.find_first_of(kLineEnds, position), text.size());
    const std::string_view line = text.substr(position, end - position);
    position = end + (text.substr(end, 2) == kLineEnds ? 2 : end < text.size() ? 1 : 0);
    return line;
  };
  if (text.size() >= 9 && EqualIgnoringCase(text.substr(0, 5), "HTTP/")) {
    const std::string_view line = nextLine();
    reply.hasStatusLine = true;
    reply.version = VersionOf(line.substr(5, 3));
    const std::string_view status = TrimHttpBlanks(line.substr(std::min<size_t>(8, line.size())));
    if (reply.version != 0)
      if (const auto number = ParseLength(status.substr(0, 3)); number && status.size() >= 3)
        reply.status = static_cast<int32_t>(*number);
  }
  while (position < text.size()) {
    const size_t start = position;
    const std::string_view line = nextLine();
    if (line.empty() && (reply.hasStatusLine || !reply.fields.empty())) break;
    std::optional<HttpField> field = ParseField(line);
    if (!field) return start;
    reply.fields.push_back(std::move(*field));
  }
  return position;
}

HttpBody BodyOfHttpRequest(const HttpFields& fields) {
  const std::string* length = nullptr;
  for (const HttpField& field : fields) {
    if (!EqualIgnoringCase(field.name, "Content-Length")) continue;
    if (length) return {HttpBody::kRefused};
    length = &field.value;
  }
  if (const std::string* coding = FindHttpField(fields, "Transfer-Encoding")) {
    const bool isChunked = EqualIgnoringCase(TrimHttpBlanks(*coding), "chunked");
    return {isChunked && !length ? HttpBody::kChunked : HttpBody::kRefused};
  }
  if (!length) return {};
  const std::optional<int64_t> count = ParseLength(*length);
  if (!count) return {HttpBody::kRefused};
  return {*count > 0 ? HttpBody::kCounted : HttpBody::kNone, *count};
}

HttpBody BodyOfHttpReply(int32_t status, const HttpFields& fields) {
  if (status / 100 == 1 || status == 204 || status == 304) return {};
  const bool hasLength = FindHttpField(fields, "Content-Length") != nullptr;
  if (!hasLength && !FindHttpField(fields, "Transfer-Encoding")) return {HttpBody::kUntilEnd};
  return BodyOfHttpRequest(fields);
}

// Addresses --------------------------------------------------------------------------------------

bool ParseURL(std::string_view text, ParsedURL& url) {
  url = {};
  text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
  const size_t question = text.find('?');
  if (question != text.npos) {
    url.hasQuery = true;
    url.query = text.substr(question + 1);
    text = text.substr(0, question);
  }
  const size_t scheme = SchemeLength(text);
  if (scheme == 0) {
    url.path = text;
    return true;
  }
  url.scheme = text.substr(0, scheme);
  text.remove_prefix(scheme + 3);
  const size_t slash = text.find('/');
  if (slash == text.npos) return false;
  url.path = text.substr(slash);
  text = text.substr(0, slash);
  if (const size_t at = text.rfind('@'); at != text.npos) {
    const std::string_view user = text.substr(0, at);
    const size_t colon = std::min(user.find(':'), user.size());
    url.user = user.substr(0, colon);
    url.password = user.substr(std::min(colon + 1, user.size()));
    text.remove_prefix(at + 1);
  }
  const size_t colon = std::min(text.find(':'), text.size());
  url.host = text.substr(0, colon);
  url.port = text.substr(std::min(colon + 1, text.size()));
  return true;
}

std::string URLDecodePath(std::string_view path) {
  std::string decoded;
  decoded.reserve(path.size());
  for (size_t i = 0; i < path.size(); ++i) {
    const bool isCode = path[i] == '%' && i + 2 < path.size();
    const int32_t high = isCode ? HexDigitValue(path[i + 1]) : -1;
    const int32_t low = isCode ? HexDigitValue(path[i + 2]) : -1;
    const bool isByte = high >= 0 && low >= 0;
    decoded += isByte ? static_cast<char>(high * 16 + low) : path[i];
    if (isByte) i += 2;
  }
  return decoded;
}

std::string URLDecode(std::string_view text) {
  std::string plain(text);
  std::ranges::replace(plain, '+', ' ');
  return URLDecodePath(plain);
}

void AppendURLByte(std::string& text, uint8_t byte) {
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  text += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
}

std::string_view NextURLSegment(std::string_view path, int32_t& position) {
  if (position == -1 && path.starts_with('/')) position = 0;
  const size_t start = std::min(static_cast<size_t>(position + 1), path.size());
  const size_t end = std::min(path.find('/', start), path.size());
  position = static_cast<int32_t>(end);
  return path.substr(start, end - start);
}

std::optional<int32_t> ParseDecimalRun(std::string_view text, size_t& position) {
  const size_t start = position;
  int64_t value = 0;
  for (; position < text.size() && text[position] >= '0' && text[position] <= '9'; ++position)
    value =
        std::min<int64_t>(value * 10 + (text[position] - '0'), std::numeric_limits<int32_t>::max());
  return position > start ? std::optional(static_cast<int32_t>(value)) : std::nullopt;
}

}  // namespace zv
