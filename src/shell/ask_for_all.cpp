/*
 * Asks before each step of a loop until one answer settles the rest, and edits the Pascal strings
 * such questions are made of. AskingForAll keeps the last answer, and only a plain yes leads to
 * the dialog again. The text helpers build their results apart before they write to a buffer.
 */
#include "shell/ask_for_all.h"

#include <memory>
#include <string>

#include "toolbox/core/dialog_host.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"

namespace zv {

AnswerForAll ConfirmForAllDialog(PView question) {
  constexpr struct {
    const char* button;
    AnswerForAll answer;
  } kAnswers[] = {{"bOK", AnswerForAll::kYes},
                  {"bNoForAll", AnswerForAll::kNoForAll},
                  {"bCancel", AnswerForAll::kCancel},
                  {"bYesForAll", AnswerForAll::kYesForAll}};
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("DaccordTous", nullptr);
  if (!dialog) return AnswerForAll::kNone;
  dialog->SetText("mess0", question);
  for (PStr<31> hit;;) {
    const bool goesOn = dialog->Step(hit);
    // Looked up before goesOn counts, so that a button which also ends the dialog still gives its
    // own answer.
    for (const auto& known : kAnswers)
      if (hit == known.button) return known.answer;
    if (!goesOn) return dialog->WasCancelled() ? AnswerForAll::kCancel : AnswerForAll::kYes;
  }
}

bool AskingForAll::MayDo(PView question) {
  if (fAnswer == AnswerForAll::kYes) fAnswer = ConfirmForAllDialog(question);
  return !IsOver();
}

void FormatPString(PBuffer text, std::initializer_list<PView> arguments) {
  const std::string pattern(PView(text).begin(), PView(text).end());
  std::string result;
  auto next = arguments.begin();
  for (size_t at = 0; at < pattern.size(); ++at) {
    // A "^" that is half of a two-byte character stays, and so does one for which no text is left.
    if (pattern[at] == '^' && next != arguments.end() && IsSingleByteAt(pattern, at))
      result += *next++;
    else
      result += pattern[at];
  }
  text.Assign(result);
}

void StripParenthesised(PBuffer text) {
  if (gSettings.twoByteScript) return;
  std::string result;
  bool isInside = false;
  for (const char c : PView(text)) {
    isInside |= c == '(';
    if (!isInside && c != ')') result += c;
    isInside &= c != ')';
  }
  text.Assign(result);
}

void SplitAtBracket(PView text, PBuffer head, PBuffer tail) {
  const size_t bracket = text.find(']');
  const size_t end = bracket == text.npos ? text.size() : bracket + 1;
  // Copied before head is written, since text may lie in head's buffer. For "[Companies]Entry"
  // bracket is 10, end is 11 and rest is "Entry".
  const std::string rest(text.substr(end));
  head.Assign(text.substr(0, end));
  tail.Assign(rest);
}

}  // namespace zv
