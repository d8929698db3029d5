// The status line and the header lines of an HTTP reply.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "toolbox/core/handle_buffer.h"
#include "xml/http/http_text.h"

namespace zv {

inline constexpr std::string_view kHttpServerName = "Zv_Karnix_D/2004";

struct ReplyHead {
  uint16_t version = kHttp11;
  int32_t status = 200;
  std::string_view reason;            // empty: the usual one of the status
  int32_t contentLength = 0;          // above 0: of XML in UTF-8
  std::string_view realm;             // whose password status 401 asks for
  std::span<const HttpField> fields;  // those without a name aren't written
};
// With the empty line that ends it. "Server", "Date" and the lines that follow from length and
// realm are left out where a field of that name is given. A field stays one line, whatever it
// holds.
void WriteReplyHead(HBuf& buffer, const ReplyHead& head);

}  // namespace zv
