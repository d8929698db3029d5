#include "web/handlers/form_data.h"

#include <algorithm>
#include <optional>

#include "toolbox/core/outside_text.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

// As the browser has sent it.
struct RawPart {
  std::string name, value;
  bool isFile = false;
};
using Take = std::function<void(const RawPart&)>;

constexpr std::string_view kHeaderEnd = "\r\n\r\n";

// False: the part isn't one of a form, and what follows isn't read either.
bool TakePart(std::string_view part, const Take& take) {
  constexpr std::string_view kDisposition = "Content-Disposition: form-data; name";
  const size_t headerEnd = part.find(kHeaderEnd);
  if (headerEnd == part.npos) return false;
  const std::string_view header = part.substr(0, headerEnd);
  const size_t disposition = header.find(kDisposition);
  if (disposition == header.npos) return false;
  const size_t open = header.find('"', disposition);
  const size_t close = open == header.npos ? open : header.find('"', open + 1);
  if (close == header.npos) return false;

  const size_t fileName = header.find("; filename", close);
  const bool isFile = fileName != header.npos;
  const size_t value = isFile ? fileName : headerEnd + kHeaderEnd.size();
  take({std::string(part.substr(open + 1, close - open - 1)), std::string(part.substr(value)),
        isFile});
  return true;
}

void ParseParts(std::string_view data, std::string_view boundary, const Take& take) {
  size_t start = data.find(boundary);
  for (size_t count = 0; start != data.npos && count < kMostPostedParts; ++count) {
    start += boundary.size();
    const size_t next = data.find(boundary, start);
    if (next == data.npos) return;
    // Before the boundary stand a line end and two "-".
    const std::string_view part = data.substr(start, next - start);
    const size_t end = part.rfind('\r');
    if (end == part.npos || !TakePart(part.substr(0, end), take)) return;
    start = next;
  }
}

// Its name is a text as others are.
std::string TakeFile(const std::string& file) {
  const size_t end = std::min(file.find(kHeaderEnd), file.size());
  return TextFromOutside(file.substr(0, end)) + BytesFromOutside(file.substr(end));
}

struct Pair {
  std::string_view name, value;
};

// Takes the next one off. None: there are no more.
std::optional<Pair> NextPair(std::string_view& data) {
  while (!data.empty()) {
    const std::string_view pair = data.substr(0, data.find('&'));
    data.remove_prefix(std::min(pair.size() + 1, data.size()));
    const size_t equals = pair.find('=');
    if (equals != pair.npos && equals != 0)
      return Pair{pair.substr(0, equals), pair.substr(equals + 1)};
  }
  return std::nullopt;
}

void ParsePairs(std::string_view data, const Take& take) {
  for (size_t count = 0; count < kMostPostedParts; ++count) {
    const std::optional<Pair> pair = NextPair(data);
    if (!pair) return;
    std::string name(pair->name);
    // Of a picture that was clicked: "b.x" is the variable b_x.
    if (const size_t dot = name.find('.'); dot != name.npos) name[dot] = '_';
    take({URLDecode(name), URLDecode(pair->value)});
  }
}

}  // namespace

size_t CountPostedParts(std::string_view data, std::string_view boundary) {
  size_t count = 0;
  if (boundary.empty()) {
    while (NextPair(data)) ++count;
    return count;
  }
  for (size_t i = data.find(boundary); i != data.npos; i = data.find(boundary, i + boundary.size()))
    ++count;
  return count - (count != 0);  // the last one ends the data
}

void WebParseMultipartFormData(std::string_view data, std::string_view boundary,
                               const std::function<void(const PostedPart&)>& take, EnteredIn set) {
  constexpr std::string_view kEnds("\r\n\0", 3);
  const Take convert = [&](const RawPart& part) {
    const std::string name = TakeEnteredText(part.name, set).text;
    if (part.isFile) return take({.name = name, .value = TakeFile(part.value), .isFile = true});
    const EnteredText value = TakeEnteredText(part.value, set);
    take({.name = name, .value = value.text, .isWhole = value.isWhole});
  };
  data = data.substr(0, data.find_last_not_of(kEnds) + 1);
  if (boundary.empty())
    ParsePairs(data, convert);
  else
    ParseParts(data, boundary, convert);
}

}  // namespace zv
