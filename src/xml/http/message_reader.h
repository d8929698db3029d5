// Reads HTTP messages from a connection. What arrives behind a head or a body is kept for the next
// read. Memory grows with what arrives, never with what a head promises.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

#include "toolbox/core/handle_buffer.h"
#include "xml/http/http_text.h"

namespace zv {

class ByteSource {
 public:
  virtual ~ByteSource() = default;
  // What there is, at most `room` bytes; waits for the first of them. 0: the other side has ended;
  // below 0: the connection broke, or was silent for longer than it may.
  virtual int32_t Receive(char* buffer, int32_t room) = 0;
};

// A connection of stream_calls.h. Others may use it between two reads.
class StreamSource final : public ByteSource {
 public:
  StreamSource(intptr_t session, int16_t component) : fSession(session), fComponent(component) {}
  int32_t Receive(char* buffer, int32_t room) override;

 private:
  const intptr_t fSession;
  const int16_t fComponent;
};

enum class ReadOutcome : uint8_t {
  kDone,
  kBroken,     // the connection, perhaps in good order, but too early
  kTooSlow,    // a limit of time was reached
  kTooLarge,   // more than the limit, or than the sink takes
  kMalformed,  // the sizes of chunks can't be read
};

struct ReadLimits {
  size_t head = 64 * 1024;          // bytes
  int64_t body = int64_t{1} << 30;  // bytes
  uint32_t headSeconds = 30;
  // After so many seconds a body must have brought so many bytes for each of them.
  uint32_t patience = 30;
  uint32_t bytesPerSecond = 1024;
};

class MessageReader {
 public:
  // Takes the bytes in their order; false: no more of them.
  using Sink = std::function<bool(std::string_view bytes)>;

  // `surplus`: what somebody else has read already.
  explicit MessageReader(ByteSource& source, const ReadLimits& limits = {},
                         std::string surplus = {})
      : fSource(source), fLimits(limits), fBytes(std::move(surplus)) {}
  MessageReader(const MessageReader&) = delete;
  MessageReader& operator=(const MessageReader&) = delete;

  // With its empty line.
  [[nodiscard]] ReadOutcome ReadHead(std::string& head);
  // A refused body is malformed.
  [[nodiscard]] ReadOutcome ReadBody(const HttpBody& body, const Sink& sink);

  // What came behind the last read. Before a connection is encrypted there must be none.
  std::string_view Surplus() const { return std::string_view(fBytes).substr(fPosition); }

 private:
  // Each answers kDone as long as reading may go on.
  ReadOutcome Fill();  // one piece more; without one kBroken, and fHasEnded tells the good order
  ReadOutcome Pass(int64_t count, const Sink& sink);
  ReadOutcome PassChunks(const Sink& sink);
  ReadOutcome ReadLine(std::string& line);

  ByteSource& fSource;
  const ReadLimits fLimits;
  std::string fBytes;  // those from fPosition on wait to be read
  size_t fPosition = 0;
  bool fHasEnded = false;

  uint32_t fBodyStart = 0;  // ticks
  int64_t fBodyLength = 0;  // so far
};

}  // namespace zv
