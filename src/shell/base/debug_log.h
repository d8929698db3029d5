// A text file that tells, line by line, what the code of the database does: "ZvDebugLog.txt" in the
// folder that the client keeps for the server.
//
//   const LoggedCall logged(gDebugLogIsOn, "meth", name);  // for the time of the call
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// All that is tested while the log is off.
inline bool gDebugLogIsOn = false;
inline bool gDebugLogIsFull = false;  // with what passes between plug-ins and the program

// 0: off, 2: full. Times in the log count from here.
void SetDebugLogLevel(int32_t level);
inline void CloseDebugLog() { SetDebugLogLevel(0); }

// The depth of the running process's calls. Filled by the interpreter.
inline int32_t (*gDebugLogDepth)() = [] { return 0; };
// Whether the running code is the database's, and not that of one of the program's dialogs.
inline bool (*gDebugLogApplies)() = [] { return true; };

void WriteDebugLogLine(std::string_view text);

// A call that begins with a line and ends with a mark: "." when it wrote nothing inside, else a
// line of its own. Commands and messages only get the mark, that of messages below them.
class LoggedCall {
 public:
  enum Kind : uint8_t { kLine, kCommand, kMessage };
  LoggedCall(bool isOn, std::string_view word, std::string_view subject, Kind kind = kLine)
      : fWord(isOn ? word : std::string_view()), fKind(kind) {
    if (isOn) [[unlikely]]
      Begin(subject);
  }
  ~LoggedCall() {
    if (!fWord.empty()) [[unlikely]]
      End();
  }
  LoggedCall(const LoggedCall&) = delete;
  LoggedCall& operator=(const LoggedCall&) = delete;

 private:
  void Begin(std::string_view subject);
  void End() const;

  std::string_view fWord;  // a literal; empty: nothing was written
  const Kind fKind;
};

}  // namespace zv
