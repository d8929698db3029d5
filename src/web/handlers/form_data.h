// What a form sent: names and values.
#pragma once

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

// In their order. An empty boundary: the data is coded as an address is.
void WebParseMultipartFormData(std::string_view data, std::string_view boundary,
                               const std::function<void(const PostedPart&)>& take,
                               EnteredIn set = EnteredIn::kPageSet);

}  // namespace zv
