/*
 * Reads, classifies and evaluates the expressions in tags, and turns values into text for a page.
 * All of these go through FindExpression, which keeps the tokens of an expression together with
 * what was found out about its safety and its method calls. EvaluateTagExpression uses that to
 * refuse or run it, and reports errors through TakeLanguageError. InstallPageTags has to run
 * first: without its hook the names are read without the restrictions for the web.
 */
#include "web/pages/tag_values.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

#include "data/structure/method_list.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/expression.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/name_source.h"
#include "lang/tokens/token_check.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "resources/lang/errors.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/value_text.h"
#include "web/handlers/method_urls.h"

namespace zv {
namespace {

// Only while tokens are made, which never yields.
bool gReadsForWeb = false;

// Does once what would be the same at each use. Without tokens there is no formula, and isSafe and
// callsMethods stay false.
struct ReadExpression {
  explicit ReadExpression(std::string_view text) : tokens(NewTokenStream()) {
    // The hook from InstallPageTags asks for this flag while TokenizeLine looks up names. It is
    // lowered at once, so that tokens made for other purposes aren't restricted.
    gReadsForWeb = true;
    if (tokens && !TokenizeLine({}, tokens.get(), text)) tokens.reset();
    gReadsForWeb = false;
    if (!tokens) return;
    formula = std::make_unique<Formula>(tokens.get());
    isSafe = IsSafeExpression(tokens.get(), CalledMethods::kAllowed);
    callsMethods = std::ranges::any_of(ReadTokens(tokens.get()), [](const TokenRecord& token) {
      return token.kind == kMethodToken;
    });
  }

  // Declared before `formula`, which is built on this handle: members are destroyed in reverse
  // order, so the formula goes first.
  OwnedHandle tokens;  // none: the text is too long
  std::unique_ptr<Formula> formula;
  bool isSafe = false, callsMethods = false;
};

// Pages repeat their expressions for each record and each visitor. Names mean something else when
// the structure changes.
std::shared_ptr<ReadExpression> FindExpression(std::string_view text) {
  constexpr size_t kMostKept = 1000;
  static std::unordered_map<std::string, std::shared_ptr<ReadExpression>> expressions;
  static uint32_t changes = 0;
  static int32_t stamp = 0;
  // Everything is dropped at once, which is simpler than finding out what a change concerns. The
  // size is checked before inserting, so there are at most 1000.
  if (changes != gResourceChanges || stamp != MethodListStamp() || expressions.size() >= kMostKept)
    expressions.clear();
  changes = gResourceChanges;
  stamp = MethodListStamp();
  std::shared_ptr<ReadExpression>& found = expressions[std::string(text)];
  if (!found) found = std::make_shared<ReadExpression>(text);
  // Callers hold a share of their own: a method called during the evaluation may expand other
  // expressions and clear the table, and the one being evaluated has to survive that.
  return found;
}

// Without a format the plain digits stay; with one the pattern decides. True arrives as 1 and
// False as 0.
std::string FormattedNumber(int64_t number, std::optional<std::string_view> format) {
  PStr<kFormattedLength> text = std::to_string(number);
  if (format) FormatWithPattern(text, *format, int64::ToReal(number));
  return std::string(text.View());
}

// "short date" formats of forms are characters below 32.
int32_t FormatNumber(std::optional<std::string_view> format) {
  // No format gives 1, an empty one 0. A single character with code 3 gives 3, and the text "4",
  // whose first character has code 52, is read as the number 4.
  if (!format) return 1;
  if (format->empty()) return 0;
  const auto first = static_cast<uint8_t>(format->front());
  return first < 32 ? first : PStringToLong(PView(*format));
}

}  // namespace

void InstallPageTags() {
  gNameSource.IsRestrictedToWebMethods = [] { return gReadsForWeb; };
}

// Tells a lone table, field or variable from everything else. "a{3}" is a variable with element 3,
// "a{2}{5}" has a second index too, while "a{i}" and "a+1" are kOther. The variable's name may be
// filled in even then, so look at the kind first.
WebExpression ReadWebExpression(std::string_view text) {
  const std::shared_ptr<ReadExpression> expression = FindExpression(text);
  const Handle tokens = expression->tokens.get();
  WebExpression result;
  if (!tokens) return result;
  int32_t offset = 0;
  TokenRecord first, next;
  ReadNextToken(tokens, first, offset);
  ReadNextToken(tokens, next, offset);
  result.kind = WebExpressionKind::kOther;

  if (first.kind == kFieldToken && next.kind == kEndOfLine) {
    result.field = first.field;
    // A table alone is a field token with field number 0.
    result.kind = first.field.field == 0 ? WebExpressionKind::kTable : WebExpressionKind::kField;
    return result;
  }
  if (first.kind != kProcessVariable && first.kind != kInterprocessVariable) return result;
  result.variable.name = first.text;
  result.variable.scope = first.kind == kProcessVariable ? kProcessScope : kInterprocessScope;
  // Then constant indexes, at most two.
  for (int32_t* index : {&result.variable.element, &result.variable.secondElement}) {
    if (next.kind != kOpenBrace) break;
    TokenRecord number, close;
    ReadNextToken(tokens, number, offset);
    ReadNextToken(tokens, close, offset);
    ReadNextToken(tokens, next, offset);
    if (number.kind != kLiteralToken || close.kind != kCloseBrace) return result;
    *index = number.literal == kZvLongint ? number.longint : static_cast<int32_t>(number.real);
    if (*index < 0) return result;
  }
  // Anything left over, such as a third index or an operator, makes it kOther.
  if (next.kind == kEndOfLine) result.kind = WebExpressionKind::kVariable;
  return result;
}

FormulaNeeds NeedsOfTagExpression(int16_t table, std::string_view text) {
  const std::shared_ptr<ReadExpression> expression = FindExpression(text);
  if (!expression->tokens) return {};
  return gLanguageHost.NeedsOfFormula(table, expression->tokens.get());
}

WebValue EvaluateTagExpression(std::string_view text, TagOrigin origin) {
  WebValue result;
  const std::shared_ptr<ReadExpression> expression = FindExpression(text);
  // Also in pages of the web folder, which anybody can ask for.
  const bool isRefused = expression->callsMethods && !AuthenticateForMethod();
  if (isRefused || (origin == TagOrigin::kText && !expression->isSafe)) {
    result.error = TextOf(kUserHasNoAccessText);
    return result;
  }
  if (expression->formula) {
    // An error left from earlier would otherwise be reported as one of this expression.
    PendingRuntimeError() = 0;
    PushExpressionDescriptor();
    result.value = expression->formula->Evaluate({});
    PopCodeDescriptor();
  }
  result.error = TakeLanguageError();
  // A value that came about together with an error is dropped, so the page shows one or the other.
  if (!result.error.empty()) result.value = {};
  return result;
}

std::string TakeLanguageError() {
  // Taken and cleared in one step, so the next tag doesn't report it again. Positive codes have a
  // text in kMethodErrorTexts; negative ones, and those whose text is empty, go to
  // ErrorCodeToText.
  const int16_t code = std::exchange(PendingRuntimeError(), int16_t{0});
  if (code == 0) return {};
  const PStr<255> text = code > 0 ? GetIndexedString(kMethodErrorTexts[code]) : PStr<255>();
  if (!text.IsEmpty()) return std::string(text.View());
  return std::string(ErrorCodeToText(code).View());
}

// The format matters for numbers, booleans, dates and times; texts and blobs are given out
// unchanged. Types without a case give an empty text.
std::string FormatValueForPage(const TypedValue& value, std::optional<std::string_view> format) {
  PStr<kFormattedLength> text;
  switch (value.type) {
    case kZvReal:
      FormatReal(value.real, text);
      if (format) FormatWithPattern(text, *format, value.real);
      break;
    case kZvBoolean: return FormattedNumber(value.boolean, format);
    case kZvInteger: return FormattedNumber(value.integer, format);
    case kZvLongint: return FormattedNumber(value.longint, format);
    case kZvInteger64: return FormattedNumber(value.integer64, format);
    case kZvDate:
      FormatDate({value.date.day, value.date.month, value.date.year}, text, FormatNumber(format));
      break;
    case kZvTime: FormatTime(value.time, text, FormatNumber(format)); break;
    case kZvBlob:
      return value.bytes.data
                 ? std::string(*value.bytes.data, static_cast<size_t>(value.bytes.size))
                 : std::string();
    case kZvText:
    case kZvAlpha:
    case kZvString: return std::string(ValueText(value));
    default: break;
  }
  return std::string(text.View());
}

}  // namespace zv
