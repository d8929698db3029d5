// A text file with the requests to the server and their replies, for diagnosis. The preferences of
// the server's local folder say whether it is written.
#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include "net/link/server_connection.h"
#include "net/link/server_reply.h"

namespace zv {

class VRequestClientLogger {
 public:
  VRequestClientLogger() { OpenLog(); }

  bool IsOpen() const { return fFile != nullptr; }
  // Of what holds secrets, only the lengths.
  void LogRequest(const ServerRequest& request, bool isSecret);
  void LogReply(RequestCode request, const MessageHeader& header, const ServerReply& reply,
                uint32_t microseconds, bool isSecret);

 private:
  enum Mode : int32_t { kOff = 0, kOneLineEach = 1, kDetailed = 2 };
  struct FileCloser {
    void operator()(std::FILE* file) const { std::fclose(file); }
  };

  std::string GetLogPath();  // empty: nothing is logged
  void OpenLog();
  void StartNextFileWhenFull();
  void DumpHex(std::string_view bytes);

  std::unique_ptr<std::FILE, FileCloser> fFile;
  int32_t fFileNumber = 1;
  Mode fMode = kOff;
};

// One for the whole program, while it has a session.
void OpenRequestLog();
void CloseRequestLog();

// Logs a call now and what came of it later.
class RequestLogEntry {
 public:
  explicit RequestLogEntry(const ServerRequest& request);
  void Answered(const MessageHeader& header, const ServerReply& reply) const;

 private:
  RequestCode fRequest;
  bool fIsSecret = false;
  uint64_t fStart = 0;
};

}  // namespace zv
