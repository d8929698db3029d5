// Addresses that the program itself answers. Rooms enter theirs at start-up.
#pragma once

#include <cstdint>
#include <string_view>

#include "xml/http/http_text.h"

namespace zv {

struct UrlHandler {
  std::string_view prefix;  // "/ZvSOAP": in any case, and followed by "/" or the end of the path
  HttpMethod method;
  bool usesLanguage;  // the process gets a connection to the server, and a user
  // The request is CurrentWebContext, with its body. Answers 0 when it has sent the reply, see
  // web_process.h; else an error, which gives one of the standard replies.
  int32_t (*serve)();
};
void RegisterUrlHandler(const UrlHandler& handler);
const UrlHandler* FindUrlHandler(std::string_view path, HttpMethod method);  // null: none

}  // namespace zv
