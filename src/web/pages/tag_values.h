// Expressions in pages: what they come to, and how a page shows it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "lang/values/value_ops.h"
#include "net/link/language_host.h"
#include "toolbox/core/typed_value.h"

namespace zv {

void InstallPageTags();  // methods that are not for the web mean nothing in pages

enum class WebExpressionKind : uint8_t { kNone, kVariable, kTable, kField, kOther };

struct WebExpression {
  WebExpressionKind kind = WebExpressionKind::kNone;
  VariableRef variable;      // of a variable
  ZvFieldReference field{};  // of a table or a field
};
// What a text names, without running anything.
WebExpression ReadWebExpression(std::string_view text);

// For each record of the table.
FormulaNeeds NeedsOfTagExpression(int16_t table, std::string_view text);

struct WebValue {
  OwnedValue value;   // undefined after an error
  std::string error;  // why
};
// What stands in a file may run all commands. A text that a method sends may hold what somebody has
// typed, so there an expression only answers something, and calls what visitors can call anyway.
enum class TagOrigin : bool { kFile, kText };
// Errors are no matter for the user at the screen.
WebValue EvaluateTagExpression(std::string_view text, TagOrigin origin);

// Dates and times go by the number of their format, all else by its pattern.
std::string FormatValueForPage(const TypedValue& value,
                               std::optional<std::string_view> format = {});

// The message of a pending error of the language, which isn't pending any more. Empty: none was.
std::string TakeLanguageError();

}  // namespace zv
