/*
 * Writes timed lines into a text file that is opened when the first of them is due.
 * SetDebugLogLevel sets the start from which the times count; WriteDebugLogLine and
 * LoggedCall::Begin write only if IsReady lets them. The functions share gLog, whose lineIsOpen
 * allows a call to leave its line unfinished, so that LoggedCall::End can close it with a dot if
 * nothing else was logged meanwhile.
 */
#include "shell/base/debug_log.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <ctime>
#include <string>

#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "shell/base/locations.h"
#include "toolbox/core/processes.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

constexpr std::string_view kLineEnd = "\r\n";

struct {
  int32_t level = 0;
  int file = -1;
  bool wasOpened = false;   // in this run
  bool lineIsOpen = false;  // its end is still to come
  uint64_t start = 0;       // milliseconds
} gLog;

uint64_t Milliseconds() {
  constexpr uint64_t kNanoseconds = 1'000'000;
  return UpTime() / kNanoseconds;
}

void Write(std::string_view text) {
  while (!text.empty()) {
    // May take only a part of the text; the loop goes on with the rest.
    const ssize_t written = write(gLog.file, text.data(), text.size());
    if (written <= 0) return;  // a log that can't be written must not stop anybody
    text.remove_prefix(static_cast<size_t>(written));
  }
}

std::string PathOfLog() {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, true);
  FSRef place;
  std::string path;
  if (!folder || !folder->GetFSRef(place) || FSRefMakePath(place, &path) != 0) return {};
  return path + "/ZvDebugLog.txt";
}

// What others can't read, and nobody can lead elsewhere. Each run begins the file anew.
void Open() {
  const std::string path = PathOfLog();
  if (path.empty()) return;
  // Switching the log off and on again within a run must not wipe what it already has.
  const int start = gLog.wasOpened ? O_APPEND : O_TRUNC;
  gLog.file =
      open(path.c_str(), O_WRONLY | O_CREAT | O_NOFOLLOW | O_CLOEXEC | start, S_IRUSR | S_IWUSR);
  if (gLog.file < 0) return;
  // The mode given to open counts only for a new file; this sets it for one that was already
  // there.
  fchmod(gLog.file, S_IRUSR | S_IWUSR);
  if (gLog.wasOpened) Write(kLineEnd);
  gLog.wasOpened = true;
  char date[64];
  const std::time_t now = std::time(nullptr);
  const size_t length =
      std::strftime(date, sizeof date, "%A, %B %d, %Y %I:%M:%S %p", std::localtime(&now));
  Write("-- Startup on " + std::string(date, length) + " (" + std::to_string(gLog.start) + ") --");
  gLog.lineIsOpen = true;
}

// Names come from outside: none may look like another line.
std::string Clean(std::string_view text) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string clean;
  for (const char c : text) {
    // Unsigned, or bytes from 128 on could be negative and pass for control characters. A line
    // feed, 10, becomes "%0A".
    const auto byte = static_cast<uint8_t>(c);
    if (byte >= ' ' && byte != 127)
      clean += c;
    else
      clean += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
  }
  return clean;
}

enum class Indent : bool { kPlain, kByDepth };

// The end of the line stays to be written.
void BeginLine(Indent indent, std::string_view text) {
  std::string line;
  if (gLog.lineIsOpen) line = kLineEnd;
  line += std::to_string(Milliseconds() - gLog.start) + " [" +
          std::to_string(gProcesses.Current()) + "] ";
  if (indent == Indent::kByDepth) line += "\t(" + std::to_string(gDebugLogDepth()) + ") ";
  // Only the text is cleaned, as the part before it has a line end and a tab of its own.
  Write(line + Clean(text));
  gLog.lineIsOpen = true;
}

void EndLine() {
  Write(kLineEnd);
  gLog.lineIsOpen = false;
}

bool IsReady() {
  if (gLog.level == 0 || !gDebugLogApplies()) return false;
  if (gLog.file < 0) Open();
  return gLog.file >= 0;
}

}  // namespace

void SetDebugLogLevel(int32_t level) {
  gLog.level = level;
  // Set before the first line, as Open and BeginLine both use it.
  gLog.start = Milliseconds();
  constexpr int32_t kFull = 2;
  gDebugLogIsOn = level != 0;
  gDebugLogIsFull = level == kFull;
  if (level == 0) {
    if (gLog.file >= 0) close(gLog.file);
    gLog.file = -1;
    return;
  }
  WriteDebugLogLine("Log level: " + std::to_string(level));
}

void WriteDebugLogLine(std::string_view text) {
  if (!IsReady()) return;
  BeginLine(Indent::kPlain, text);
  EndLine();
}

void LoggedCall::Begin(std::string_view subject) {
  if (!IsReady()) {
    fWord = {};
    return;
  }
  const std::string text = std::string(fWord) + ": " + std::string(subject);
  BeginLine(fKind == kLine ? Indent::kPlain : Indent::kByDepth, text);
  if (fKind == kLine) EndLine();
  // lineIsOpen stays true, so End still writes its dot, now on the next line.
  if (fKind == kMessage) Write(kLineEnd);
}

void LoggedCall::End() const {
  // The log may have been switched off since Begin.
  if (gLog.file < 0) return;
  if (gLog.lineIsOpen) {
    Write(".");
    EndLine();
  } else if (fKind == kLine) {
    // A kLine call has ended its line in Begin, so its end gets one of its own.
    WriteDebugLogLine("end_" + std::string(fWord));
  }
}

}  // namespace zv
