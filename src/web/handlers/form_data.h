// What a form sent: names and values.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

#include "web/server/web_text.h"

namespace zv {

struct PostedPart {
  std::string name, value;  // in the program's set
  bool isFile = false;      // then the value is raw, and begins with the rest of the part's header
  bool isWhole = true;      // see EnteredText
};

// No form has more. What was posted with more of them is refused.
constexpr size_t kMostPostedParts = 1000;
size_t CountPostedParts(std::string_view data, std::string_view boundary);

// In their order. An empty boundary: the data is coded as an address is. What is no form may hold
// any number of signs that would part one; all behind the first thousand stays unread.
void WebParseMultipartFormData(std::string_view data, std::string_view boundary,
                               const std::function<void(const PostedPart&)>& take,
                               EnteredIn set = EnteredIn::kPageSet);

}  // namespace zv
