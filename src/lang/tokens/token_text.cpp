#include "lang/tokens/token_text.h"

#include <charconv>

#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/tokens/vocabulary.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

// Keeps signs apart from names, which may hold ordinary spaces.
constexpr std::string_view kGap = "\xCA";
constexpr std::string_view kBehindName = " ";

std::string Text(std::string_view text) { return std::string(text); }
std::string Sign(int16_t symbol) { return Text(SymbolText(symbol)); }

std::string Between(int16_t symbol, std::string_view text) {
  return Sign(symbol) + Text(text) + Sign(symbol);
}

// An exponent could not be read back.
std::string RealText(double real) {
  PStr<80> text;
  FormatReal(real, text);
  if (text.View().find_first_of("eE") == std::string_view::npos) return Text(text.View());
  char digits[kFormattedLength];
  const auto written =
      std::to_chars(digits, digits + sizeof digits, real, std::chars_format::fixed);
  if (written.ec != std::errc()) return Text(text.View());
  std::string plain(digits, written.ptr);
  if (const size_t point = plain.find('.'); point != std::string::npos)
    plain[point] = gSettings.decimalSeparator;
  return plain;
}

// With escapes for what can't stand in a text as it is.
std::string EscapedText(std::string_view text) {
  constexpr std::string_view kEscaped = "\t\n\r\"\\", kLetters = "tnr\"\\";
  std::string escaped;
  for (const char c : text) {
    if (const size_t letter = kEscaped.find(c); letter != std::string_view::npos) {
      escaped += '\\';
      escaped += kLetters[letter];
    } else if (static_cast<uint8_t>(c) < ' ') {
      constexpr char kDigits[] = "0123456789abcdef";
      escaped += "\\x";
      escaped += kDigits[c / 16];
      escaped += kDigits[c % 16];
    } else {
      escaped += c;
    }
  }
  return escaped;
}

std::string LiteralText(const TokenRecord& token) {
  PStr<80> text;
  switch (token.literal) {
    case kZvAlpha: return Between(kTextSymbol, EscapedText(token.text.View()));
    case kZvReal: return RealText(token.real);
    case kZvDate: FormatDate(token.date, text, 4); return Between(kDateSymbol, text.View());
    case kZvLongint: LongToHexPString(token.longint, text, true); return Text(text.View());
    case kZvTime: FormatTime(token.longint, text, 1); return Between(kTimeSymbol, text.View());
    default: return {};
  }
}

std::string OperatorTextWithGaps(uint8_t code) {
  const bool hasGaps = code == kAnd || code == kOr || code == kExclusiveOr || code >= kShiftRight;
  const std::string sign = Text(OperatorText(code));
  return hasGaps && !sign.empty() ? Text(kGap) + sign + Text(kGap) : sign;
}

std::string NameInBrackets(PView table) {
  return Sign(kOpenTableSymbol) + Text(table) + Sign(kCloseTableSymbol);
}

PStr<31> NameOfField(TableDefinition definition, int16_t field) {
  return definition.HasField(field) ? definition.Field(field).name : PStr<31>();
}

template <class TableName, class FieldName>
std::string TextOfReference(const ZvFieldReference& reference, TableDefinition defaultTable,
                            TableName tableName, FieldName fieldName) {
  TableDefinition definition = reference.table ? GetTable(reference.table) : defaultTable;
  if (!definition) return {};
  std::string text = reference.table ? NameInBrackets(tableName(definition)) : std::string();
  if (reference.field == 0) return text;
  text += fieldName(definition, reference.field).View();
  int16_t field = reference.field;
  for (int16_t i = 0; i < std::min(reference.depth, kMaxFieldPath); ++i) {
    definition = definition.Subtable(field);
    field = reference.path[i];
    text += Sign(kSubfieldSymbol) + Text(fieldName(definition, field).View());
  }
  return text;
}

std::string TextOfReference(const ZvFieldReference& reference, TableDefinition defaultTable) {
  return TextOfReference(
      reference, defaultTable,
      [](TableDefinition definition) { return GetTableName(definition->number); }, NameOfField);
}

bool Exists(const ZvFieldReference& reference) {
  if (reference.table == 0) return true;
  const TableDefinition definition = GetTable(reference.table);
  return definition && (reference.field == 0 || definition.HasField(reference.field));
}

std::string NumbersAsTyped(const char* prefix, const NumberedName& name) {
  return Between(kNumberedNameSymbol, prefix + std::to_string(name.list) + Sign(kSeparatorSymbol) +
                                          std::to_string(name.item));
}

}  // namespace

TokenText FormatValueForDisplay(TableDefinition defaultTable, const TokenRecord& token) {
  const std::string_view name = token.text.View();
  const auto named = [](std::string_view text) { return Text(text) + Text(kBehindName); };
  if (IsControlFlow(token.kind))
    return {named(KeywordText(token.kind)), TokenStyle::kCommand, DisplayClass::kKeyword};
  switch (token.kind) {
    case kOperatorToken: return {OperatorTextWithGaps(token.operatorCode)};
    case kCommandToken:
      return {Text(CommandName(token.number)), TokenStyle::kCommand, DisplayClass::kCommand};
    case kLiteralToken: return {LiteralText(token)};
    case kFieldToken:
      if (!Exists(token.field)) return {{}, TokenStyle::kPlain, DisplayClass::kMissingField};
      return {TextOfReference(token.field, defaultTable), TokenStyle::kPlain, DisplayClass::kField};
    case kOpenParenthesis: return {Sign(kOpenParenthesisSymbol)};
    case kCloseParenthesis: return {Sign(kCloseParenthesisSymbol)};
    case kSeparator: return {Sign(kSeparatorSymbol)};
    case kAssignment: return {Sign(kAssignmentSymbol)};
    case kProcessVariable: return {Text(name), TokenStyle::kPlain, DisplayClass::kProcessVariable};
    case kMethodToken: return {named(name), TokenStyle::kMethod, DisplayClass::kMethod};
    case kNamedVariable: return {Sign(kNamedVariableSymbol)};
    case kParameterToken:
      return {Sign(kLocalSymbol) +
                  (token.number == kIndexedParameter ? "" : std::to_string(token.number)),
              TokenStyle::kPlain, DisplayClass::kParameter};
    case kPluginCommandToken:
      return {named(GetPluginCommandName(name).View()), TokenStyle::kPluginCommand,
              DisplayClass::kPluginCommand};
    case kComment:
      return {Text(kGap) + Text(kGap) + Sign(kCommentSymbol) + Text(name), TokenStyle::kPlain,
              DisplayClass::kComment};
    case kOpenBrace: return {Sign(kOpenBraceSymbol)};
    case kCloseBrace: return {Sign(kCloseBraceSymbol)};
    case kLocalVariable:
      return {Sign(kLocalSymbol) + Text(name), TokenStyle::kPlain, DisplayClass::kLocalVariable};
    case kUnresolvedText:
      return {Text(kGap) + Between(kUnresolvedSymbol, name) + Text(kGap), TokenStyle::kPlain,
              DisplayClass::kUnresolved};
    case kDereference: return {Sign(kDereferenceSymbol)};
    case kOpenCharacterIndex: return {Sign(kOpenCharacterSymbol)};
    case kCloseCharacterIndex: return {Sign(kCloseCharacterSymbol)};
    case kInterprocessVariable:
      return {Sign(kInterprocessSymbol) + Text(name), TokenStyle::kPlain,
              DisplayClass::kInterprocessVariable};
    case kConstantToken:
      return {named(GetConstantName(name).View()), TokenStyle::kConstant, DisplayClass::kConstant};
    default: return {};
  }
}

LineText TokensToText(TableDefinition defaultTable, Handle stream, int32_t offset) {
  LineText line;
  TokenRecord token;
  const auto end = static_cast<int32_t>(TokensOf(stream).size());
  for (int32_t at = 0; at < end;) {
    ReadNextToken(stream, token, at);
    const std::string text = FormatValueForDisplay(defaultTable, token).text;
    if (offset >= 0 && line.selectionStart < 0 && at >= offset) {
      line.selectionStart = static_cast<int32_t>(line.text.size());
      line.selectionLength = static_cast<int32_t>(text.size());
    }
    line.text += text;
  }
  return line;
}

int32_t TokenIndexAtTextOffset(TableDefinition defaultTable, Handle stream, int32_t textOffset,
                               TokenRecord* token) {
  TokenRecord read;
  const auto end = static_cast<int32_t>(TokensOf(stream).size());
  int32_t index = 0, at = 0;
  for (size_t length = 0; length < static_cast<size_t>(std::max(textOffset, 1)) && at <= end;) {
    if (at == end) ++at;  // the end of the line counts as a token
    ReadNextToken(stream, read, at);
    length += FormatValueForDisplay(defaultTable, read).text.size();
    ++index;
  }
  if (token) *token = read;
  return at > end ? index + 1 : index;
}

std::string GetFieldNameText(TableDefinition definition, int16_t field) {
  return definition ? TextOfReference(MakeFieldReference(definition, field), definition)
                    : std::string();
}

std::string FieldReferenceText(const ZvFieldReference& reference, TableDefinition defaultTable) {
  if (reference.field == 0) return {};
  return TextOfReference(
      reference, defaultTable,
      [](TableDefinition definition) { return GetTableDisplayName(definition); },
      [](TableDefinition definition, int16_t field) {
        return GetFieldDisplayName(definition, field);
      });
}

PStr<31> GetConstantName(PView stored) {
  NumberedName numbers;
  if (!DecodeNumberedName(stored, numbers)) return stored;
  const PluginConstant* constant = FindPluginConstant(numbers.list, numbers.item);
  return constant ? constant->name : PStr<31>(NumbersAsTyped("k", numbers));
}

PStr<31> GetPluginCommandName(PView stored) {
  NumberedName numbers;
  if (!DecodeNumberedName(stored, numbers)) return stored;
  const int16_t command = FindStoredPluginCommand(stored);
  return command == 0 ? PStr<31>(NumbersAsTyped("", numbers))
                      : gPluginNames.commands[command - 1].name;
}

int16_t FindStoredPluginCommand(PView stored) {
  NumberedName numbers;
  return DecodeNumberedName(stored, numbers) ? FindPluginCommand(numbers.list, numbers.item)
                                             : FindPluginCommand(stored);
}

}  // namespace zv
