// Errors of a running method. The first one that a statement raises stays pending: the interpreter
// then ends the method or calls the error method of the process.
#pragma once

#include <cstdint>
#include <span>

#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Shows the message, the line, and a choice: trace, edit or go on. Only the code is kept while
// another one is pending, when the process has an error method, or when it may show nothing.
// Negative codes become 1000 and their amount.
// `table`: the one that the message names. `expected`: kinds of tokens of which one is missing.
void ShowRuntimeError(int16_t code, int16_t table = 0, Handle tokens = nullptr,
                      int32_t position = -1, std::span<const uint8_t> expected = {});
// In the statement that is being evaluated; nothing happens when there is none.
void ReportStatementError(int16_t code);

// Visitors of the web read no errors: whoever runs the database finds them in the program's output.
// Elsewhere nothing happens, and none when the method takes its errors itself.
void NoteUnseenError(PView text, Handle tokens = nullptr, int32_t position = -1);

// No further method has room on the stack. The caller leaves the error pending. False: nobody can
// be asked.
bool ShowTooDeepCall();

// The user left the message with Edit: the method is to be opened when it has stopped.
bool TakeEditAfterError();
// How many the user of the running process has seen: who does the same again and again stops then.
int32_t CountShownErrors();

// What becomes of a line's error, which the user could answer, while he isn't told of others.
enum class QuietLineError : uint8_t { kEndsMethod, kIsPassed, kIsShown };

// The user isn't told of errors while this stands, if `isQuiet`: he knows the first one of many.
class StQuietErrors {
 public:
  StQuietErrors(bool isQuiet, QuietLineError lineError);
  ~StQuietErrors();
  StQuietErrors(const StQuietErrors&) = delete;
  StQuietErrors& operator=(const StQuietErrors&) = delete;

 private:
  const bool fWasQuiet;
  const QuietLineError fEarlier;
};

}  // namespace zv
