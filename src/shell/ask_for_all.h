// Questions about one object after the other, which can be answered for all that are left; and what
// is done to the texts of such questions.
#pragma once

#include <initializer_list>

#include "toolbox/core/pstring.h"

namespace zv {

enum class AnswerForAll {
  kNone = 0,  // the dialog could not be shown, or the process has been asked to stop
  kYes = 1,
  kNoForAll = 2,
  kCancel = 3,
  kYesForAll = 4,
};
AnswerForAll ConfirmForAllDialog(PView question);

// Asks until one answer is for all. `for (...) if (asking.MayDo(question)) ...; else if
// (asking.IsOver()) break;`
class AskingForAll {
 public:
  bool MayDo(PView question);
  bool IsOver() const {
    return fAnswer != AnswerForAll::kYes && fAnswer != AnswerForAll::kYesForAll;
  }

 private:
  AnswerForAll fAnswer = AnswerForAll::kYes;
};

// Each "^" becomes the next text. What is longer than 255 characters then is cut.
void FormatPString(PBuffer text, std::initializer_list<PView> arguments);
// Without what stands in parentheses. In two-byte scripts nothing changes.
void StripParenthesised(PBuffer text);
// "[Companies]Entry" as "[Companies]" and "Entry". Without a bracket all of it is the head.
void SplitAtBracket(PView text, PBuffer head, PBuffer tail);

}  // namespace zv
