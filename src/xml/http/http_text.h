// The texts that HTTP messages are made of. They come from anybody: what two readers could
// understand in two ways is refused in requests, and taken as it was meant in replies.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace zv {

enum class HttpMethod : int16_t { kNone = 0, kGet = 1, kPost = 2, kHead = 3, kOther = 4 };
HttpMethod GetHTTPMethod(std::string_view name);  // in any case

constexpr uint16_t kHttp09 = 0x0090, kHttp10 = 0x0100, kHttp11 = 0x0110;

// As they were received, in their order.
struct HttpField {
  std::string name, value;
};
using HttpFields = std::vector<HttpField>;

// The value of the first field of this name, without regard to case; null: there is none.
const std::string* FindHttpField(std::span<const HttpField> fields, std::string_view name);
bool HasHttpField(std::span<const HttpField> fields, std::string_view name, std::string_view value);

bool IsHttpToken(std::string_view text);  // a name of a field or a method
std::string_view TrimHttpBlanks(std::string_view text);
bool EqualIgnoringCase(std::string_view left, std::string_view right);  // of ASCII letters
// Texts of others in a value must not begin a line of their own: control bytes become blanks.
std::string HttpFieldValue(std::string_view text);

// Heads ------------------------------------------------------------------------------------------

// The length of a head with its empty line; npos: it goes on. Also finds the ends that a request
// must not have, so that nobody waits for the rest of one that will be refused. `known`: so many
// bytes were searched before.
size_t FindHttpHeadEnd(std::string_view bytes, size_t known = 0);

struct HttpRequestHead {
  std::string method;
  std::string target;  // the address as it was received
  uint16_t version = kHttp10;
  HttpFields fields;
};
// False: the request is to be refused with 400.
[[nodiscard]] bool ParseHttpRequestHead(std::string_view head, HttpRequestHead& request);

// The lines that a server, a method or a program wrote before its reply. They may end in CR LF, LF
// or CR.
struct HttpReplyHead {
  bool hasStatusLine = false;
  uint16_t version = 0;  // 0: unknown
  int32_t status = 0;    // 0: none was given
  HttpFields fields;
};
// Answers where the body begins: behind the empty line, or at the first line that is none of a
// head.
size_t ParseHttpReplyHead(std::string_view text, HttpReplyHead& reply);

// What follows a head.
struct HttpBody {
  enum Kind : uint8_t {
    kNone,
    kCounted,
    kChunked,
    kUntilEnd,  // of the connection
    kRefused,   // the head contradicts itself, or names a coding that nobody here knows
  };
  Kind kind = kNone;
  int64_t length = 0;  // of a counted one
};
HttpBody BodyOfHttpRequest(const HttpFields& fields);
HttpBody BodyOfHttpReply(int32_t status, const HttpFields& fields);

// Addresses --------------------------------------------------------------------------------------

struct ParsedURL {
  std::string_view scheme, user, password, host, port, path, query;
  bool hasQuery = false;
};
// Of a path, or a whole address of http or https. False: it ends in its host or port.
[[nodiscard]] bool ParseURL(std::string_view text, ParsedURL& url);

// "+" is a blank and "%41" an "A". A "%" without two digits stays.
std::string URLDecode(std::string_view text);
std::string URLDecodePath(std::string_view path);  // in which "+" is no blank
// "%41"
void AppendURLByte(std::string& text, uint8_t byte);

// The next part of a path between two "/", and in `position` the "/" that ends it, or the length.
// `position` begins with -1.
std::string_view NextURLSegment(std::string_view path, int32_t& position);

// The digits at `position`, which moves behind them; none: there are no digits. Values above the
// range are the greatest.
std::optional<int32_t> ParseDecimalRun(std::string_view text, size_t& position);

}  // namespace zv
