#include "xml/http/message_reader.h"

#include <algorithm>

#include "net/components/stream_calls.h"
#include "platform/base/clock.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr size_t kPieceSize = 16 * 1024;

uint32_t SecondsSince(uint32_t ticks) { return (TickCount() - ticks) / kTicksPerSecond; }

}  // namespace

int32_t StreamSource::Receive(char* buffer, int32_t room) {
  int32_t length = -room;
  return ReceiveFromStream(fSession, buffer, length, fComponent) == 0 ? length : -1;
}

ReadOutcome MessageReader::Fill() {
  fBytes.erase(0, fPosition);
  fPosition = 0;
  const size_t known = fBytes.size();
  fBytes.resize(known + kPieceSize);
  const int32_t got = fHasEnded ? 0 : fSource.Receive(fBytes.data() + known, kPieceSize);
  fBytes.resize(known + static_cast<size_t>(std::max(got, 0)));
  fHasEnded = got == 0;
  return got > 0 ? ReadOutcome::kDone : ReadOutcome::kBroken;
}

ReadOutcome MessageReader::ReadHead(std::string& head) {
  const uint32_t start = TickCount();
  for (size_t searched = 0;;) {
    const std::string_view bytes = Surplus();
    const size_t length = FindHttpHeadEnd(bytes, searched);
    if (std::min(length, bytes.size()) > fLimits.head) return ReadOutcome::kTooLarge;
    if (length != bytes.npos) {
      head = bytes.substr(0, length);
      fPosition += length;
      return ReadOutcome::kDone;
    }
    searched = bytes.size();
    if (SecondsSince(start) >= fLimits.headSeconds) return ReadOutcome::kTooSlow;
    if (const ReadOutcome outcome = Fill(); outcome != ReadOutcome::kDone) return outcome;
  }
}

ReadOutcome MessageReader::ReadBody(const HttpBody& body, const Sink& sink) {
  fBodyStart = TickCount();
  fBodyLength = 0;
  switch (body.kind) {
    case HttpBody::kNone: return ReadOutcome::kDone;
    case HttpBody::kCounted:
      return body.length > fLimits.body ? ReadOutcome::kTooLarge : Pass(body.length, sink);
    case HttpBody::kChunked: return PassChunks(sink);
    case HttpBody::kUntilEnd: {
      const ReadOutcome outcome = Pass(fLimits.body + 1, sink);
      return outcome == ReadOutcome::kBroken && fHasEnded ? ReadOutcome::kDone : outcome;
    }
    default: return ReadOutcome::kMalformed;
  }
}

ReadOutcome MessageReader::Pass(int64_t count, const Sink& sink) {
  while (count > 0) {
    if (Surplus().empty()) {
      const uint32_t seconds = SecondsSince(fBodyStart);
      if (seconds >= fLimits.patience && fBodyLength < int64_t{seconds} * fLimits.bytesPerSecond)
        return ReadOutcome::kTooSlow;
      if (const ReadOutcome outcome = Fill(); outcome != ReadOutcome::kDone) return outcome;
    }
    const std::string_view bytes =
        Surplus().substr(0, static_cast<size_t>(std::min<int64_t>(count, kPieceSize)));
    const auto length = static_cast<int64_t>(bytes.size());
    fBodyLength += length;
    if (fBodyLength > fLimits.body || !sink(bytes)) return ReadOutcome::kTooLarge;
    fPosition += bytes.size();
    count -= length;
  }
  return ReadOutcome::kDone;
}

ReadOutcome MessageReader::ReadLine(std::string& line) {
  constexpr size_t kLongestLine = 4096;
  line.clear();
  const Sink append = [&](std::string_view byte) {
    line += byte;
    return line.size() <= kLongestLine;
  };
  while (!line.ends_with('\n')) {
    const size_t end = Surplus().find('\n');
    const size_t count = end == std::string_view::npos ? Surplus().size() : end + 1;
    const ReadOutcome outcome = Pass(std::max<int64_t>(static_cast<int64_t>(count), 1), append);
    if (outcome != ReadOutcome::kDone)
      return outcome == ReadOutcome::kTooLarge ? ReadOutcome::kMalformed : outcome;
  }
  line.resize(line.find_last_not_of("\r\n") + 1);
  return ReadOutcome::kDone;
}

ReadOutcome MessageReader::PassChunks(const Sink& sink) {
  constexpr int64_t kGreatest = int64_t{1} << 40;
  std::string line;
  for (;;) {
    if (const ReadOutcome outcome = ReadLine(line); outcome != ReadOutcome::kDone) return outcome;
    int64_t size = 0;
    size_t digits = 0;
    for (; digits < line.size() && HexDigitValue(line[digits]) >= 0 && size < kGreatest; ++digits)
      size = size * 16 + HexDigitValue(line[digits]);
    const std::string_view rest = TrimHttpBlanks(std::string_view(line).substr(digits));
    if (digits == 0 || size >= kGreatest || !(rest.empty() || rest.starts_with(';')))
      return ReadOutcome::kMalformed;
    if (size == 0) break;
    if (const ReadOutcome outcome = Pass(size, sink); outcome != ReadOutcome::kDone) return outcome;
    if (const ReadOutcome outcome = ReadLine(line); outcome != ReadOutcome::kDone) return outcome;
    if (!line.empty()) return ReadOutcome::kMalformed;
  }
  do {  // fields may follow the last chunk
    if (const ReadOutcome outcome = ReadLine(line); outcome != ReadOutcome::kDone) return outcome;
  } while (!line.empty());
  return ReadOutcome::kDone;
}

}  // namespace zv
