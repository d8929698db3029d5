// The log of the web server: a line for each answered request, in the Common Log Format.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

struct WebLogEntry {
  bool isActive = false;
  uint32_t client = 0;
  uint32_t time = 0;  // local seconds since 1904, when the request began
  std::string requestLine;

  std::string user;
  int32_t status = 200;
  int64_t bytes = 0;
};
void WebLogBeginEntry(WebLogEntry& entry, uint32_t client, std::string_view requestLine);
// Its line joins the others that wait to be written.
void WebLogWriteEntry(const WebLogEntry& entry);

// The file lies beside the program. Without one nothing is logged.
void OpenWebLog();
void CloseWebLog();
enum class WhenToFlush : bool { kWhenMuchWaits, kNow };
void WebLogFlush(WhenToFlush when);

std::string WebLogLine(const WebLogEntry& entry);

}  // namespace zv
