/*
 * Reports failed XML commands and fills a pair of arrays with names and texts. Both reporting
 * functions set OK to 0 before they show the error and differ only in the message it comes in.
 * Storing a list uses the same reporting when its arguments don't fit, so a caller that gets false
 * has nothing to add for those cases.
 */
#include "lang/commands/xml_arguments.h"

#include <utility>

#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/token_text.h"
#include "toolbox/core/outside_text.h"
#include "web/server/web_process.h"

namespace zv {
namespace {

constexpr int16_t kReadingMessage = 1, kChangingMessage = 2;

// False: it is no array of texts, and can't become one.
bool EmptyTextArrayArg(const CommandParams& params, int n) {
  const TypedValue* array = BeginResultTextArray(params, n);
  return array && (array->type == kZvTextArray || array->type == kZvStringArray);
}

}  // namespace

void FailXml(XmlError error, PView text) {
  SetOK(false);
  ReportErrorWithText(kChangingMessage, error, text);
}

void FailXmlReading(XmlError error, PView problem) {
  SetOK(false);
  ReportErrorWithText(kReadingMessage, error, problem);
}

PStr<255> RunningStatementText(const CommandParams& params) {
  const StatementContext* statement = params.statementContext;
  if (!statement || !statement->line) return {};
  return TokensToText(statement->Table(), statement->line).text;
}

std::string ContentForMethod(std::string text) {
  return CurrentWebContext() ? TextFromOutside(std::move(text)) : text;
}

bool StoreNameValueArrays(const CommandParams& params, int n, const std::vector<NamedText>& list) {
  if (!HasArg(params, n)) return true;
  const bool hasBoth = HasArg(params, n + 1);
  // Both arguments are made ready before the first append, so one that is no text array is
  // reported with no entry stored.
  if (!EmptyTextArrayArg(params, n) || (hasBoth && !EmptyTextArrayArg(params, n + 1))) {
    FailXml(kNotTextsError);
    return false;
  }
  TypedValue& names = *ArgTarget(params, n, TargetUse::kChange);
  TypedValue* texts = ArgTarget(params, n + 1, TargetUse::kChange);
  // Both arrays grow by one in a round, which keeps a name and its text at the same index.
  for (const NamedText& entry : list) {
    if (!AppendResultArrayElement(names, entry.name)) return false;
    if (texts && !AppendResultArrayElement(*texts, ContentForMethod(entry.text))) return false;
  }
  // The names are already stored here, though the answer is false.
  if (!hasBoth) FailXml(kMissingArgumentError, RunningStatementText(params));
  return hasBoth;
}

}  // namespace zv
