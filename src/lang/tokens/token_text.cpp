/*
 * Turns stored tokens into the text of a line, and finds the token that belongs to a place in that
 * text. ReadShownTokens is the common step: it reads one token, or several that show as one, and
 * gets the text from FormatValueForDisplay. TokensToText strings these pieces together with the
 * gaps that GapBefore asks for, while TokenIndexAtTextOffset adds up their lengths. Names stored
 * as numbers are looked up at the time of display, so the same tokens can show differently later.
 */
#include "lang/tokens/token_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/text_escapes.h"
#include "lang/tokens/vocabulary.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

// Keeps signs apart from names, which may hold ordinary spaces.
constexpr std::string_view kGap = "\xCA";
// Follows keywords, methods, plug-in commands and constants, but not the built-in commands.
constexpr std::string_view kBehindName = " ";

std::string Text(std::string_view text) { return std::string(text); }
std::string Sign(int16_t symbol) { return Text(SymbolText(symbol)); }

std::string Between(int16_t symbol, std::string_view text) {
  return Sign(symbol) + Text(text) + Sign(symbol);
}

// The shortest text that reads as the same number.
std::string RealText(double real, Notation notation) {
  constexpr double kSmallest = 1e-5, kLargest = 0x1p53;  // longer whole numbers are no reals
  const double size = std::abs(real);
  // Between the two bounds digits are written out, beyond them with an exponent: 0.00001 stays as
  // it is, 0.000001 becomes 1e-06. Zero needs its own test, being below the smallest.
  const bool isPlain = size == 0 || (size >= kSmallest && size < kLargest);
  char digits[kFormattedLength];
  const auto written =
      std::to_chars(digits, digits + sizeof digits, real,
                    isPlain ? std::chars_format::fixed : std::chars_format::scientific);
  // Infinity and NaN have no text that could be read as a number, so they show as nothing.
  if (!std::isfinite(real)) return {};
  if (notation == Notation::kOfDesktop)
    std::replace(digits, written.ptr, '.', gSettings.decimalSeparator);
  return {digits, written.ptr};
}

std::string DateText(const DateRecord& date, Notation notation) {
  if (notation == Notation::kOfDesktop) {
    PStr<80> text;
    FormatDate(date, text, kNumericFullYear);
    return Text(text.View());
  }
  // The format below would give the empty date a year of four zeros.
  if (date == DateRecord{}) return "00/00/00";
  char text[kFormattedLength];
  // Month first, whatever the settings: the 5th of March 2024 becomes 03/05/2024.
  std::snprintf(text, sizeof text, "%02d/%02d/%04d", date.month, date.day, date.year);
  return text;
}

std::string LiteralText(const TokenRecord& token, Notation notation) {
  PStr<80> text;
  switch (token.literal) {
    case kZvAlpha: return Between(kTextSymbol, EscapedText(token.text.View()));
    case kZvReal: return RealText(token.real, notation);
    case kZvDate: return Between(kDateSymbol, DateText(token.date, notation));
    case kZvLongint: LongToHexPString(token.longint, text, true); return Text(text.View());
    case kZvInteger64: return std::to_string(token.integer64);
    case kZvTime: FormatTime(token.longint, text, 1); return Between(kTimeSymbol, text.View());
    default: return {};
  }
}

std::string OperatorTextWithGaps(uint8_t code) {
  // Codes from kShiftRight on are the shifts and the bit operators. An operator without a text
  // gets no gaps either, so that it stays empty.
  const bool hasGaps = code == kAnd || code == kOr || code == kExclusiveOr || code >= kShiftRight;
  const std::string sign = Text(OperatorText(code));
  return hasGaps && !sign.empty() ? Text(kGap) + sign + Text(kGap) : sign;
}

std::string NameInBrackets(PView table) {
  return Sign(kOpenTableSymbol) + Text(table) + Sign(kCloseTableSymbol);
}

PStr<31> NameOfField(TableDefinition definition, int16_t field) {
  // A field that is gone has an empty name; the definition is not asked for it.
  return definition.HasField(field) ? definition.Field(field).name : PStr<31>();
}

// Both kinds of names, stored ones and titles, come through here; the two functions passed in
// decide which. A reference without a table number belongs to the default table, and without that
// there is no text.
template <class TableName, class FieldName>
std::string TextOfReference(const ZvFieldReference& reference, TableDefinition defaultTable,
                            TableName tableName, FieldName fieldName) {
  TableDefinition definition = reference.table ? GetTable(reference.table) : defaultTable;
  if (!definition) return {};
  // A field named 1999 would read as a number if it stood alone, so the table goes in front even
  // where it is the default one.
  const bool needsTable =
      reference.table != 0 || ReadsAsNumber(NameOfField(definition, reference.field).View());
  std::string text = needsTable ? NameInBrackets(tableName(definition)) : std::string();
  // Field 0 is the table itself, and its name is all there is to show.
  if (reference.field == 0) return text;
  text += fieldName(definition, reference.field).View();
  int16_t field = reference.field;
  // Each step goes into the subtable of the field before it. Field 5 with the path 3, 1 is field 3
  // in the subtable of 5, then field 1 in the subtable of that. The depth can be greater than the
  // 5 steps that a record keeps, hence the limit.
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

// A reference without a table number can't be checked, as the default table isn't known here, and
// counts as existing. Only the first field is looked up, not the path behind it.
bool Exists(const ZvFieldReference& reference) {
  if (reference.table == 0) return true;
  const TableDefinition definition = GetTable(reference.table);
  return definition && (reference.field == 0 || definition.HasField(reference.field));
}

// Stands in for a name that can't be found: list and item, with a "k" in front for constants.
std::string NumbersAsTyped(const char* prefix, const NumberedName& name) {
  return Between(kNumberedNameSymbol, prefix + std::to_string(name.list) + Sign(kSeparatorSymbol) +
                                          std::to_string(name.item));
}

// A text that was too long for one token is a sum in parentheses, whose pieces are full.
struct DividedText {
  std::string text;
  int32_t count = 0;  // of its tokens; 0: it is none
};
// The offset lies behind the parenthesis, and moves behind the text.
DividedText ReadDividedText(std::string_view tokens, int32_t& offset) {
  // kOfOnePiece is the count for a single text in parentheses: the two parentheses and the text.
  constexpr int32_t kFullPiece = 80, kOfOnePiece = 3;
  DividedText divided;
  TokenRecord piece, sign;
  // Starts at 1 for the opening parenthesis, which the caller has read. Each round adds a piece
  // and the sign behind it, so two pieces make 5.
  int32_t count = 1;
  for (int32_t at = offset; at < std::ssize(tokens);) {
    ReadNextToken(tokens, piece, at);
    if (piece.kind != kLiteralToken || piece.literal != kZvAlpha) return {};
    ReadNextToken(tokens, sign, at);
    divided.text += piece.text.View();
    count += 2;
    // A single text in parentheses is no divided one, and keeps its parentheses. The offset moves
    // only here, so after a failure the caller can show the parenthesis by itself and go on behind
    // it.
    if (sign.kind == kCloseParenthesis && count > kOfOnePiece) {
      offset = at;
      divided.count = count;
      return divided;
    }
    // A plus behind a shorter piece belongs to an ordinary sum, which must show its plus. Only the
    // last piece may be shorter than 80.
    if (!sign.Is(kAdd) || piece.text.Length() != kFullPiece) return {};
  }
  return {};
}

// Two of them in a row are a fault, and must not become one.
bool IsOperand(uint8_t kind) {
  switch (kind) {
    case kLiteralToken:
    case kFieldToken:
    case kProcessVariable:
    case kMethodToken:
    case kParameterToken:
    case kPluginCommandToken:
    case kCommandToken:
    case kLocalVariable:
    case kUnresolvedText:
    case kInterprocessVariable:
    case kConstantToken: return true;
    default: return IsControlFlow(kind);
  }
}

// The text of further tokens of this kind, which move the offset.
std::string FurtherText(std::string_view tokens, uint8_t kind, int32_t& offset, int32_t& count) {
  std::string text;
  TokenRecord token;
  while (offset < std::ssize(tokens) && static_cast<uint8_t>(tokens[offset]) == kind) {
    ReadNextToken(tokens, token, offset);
    text += token.text.View();
    ++count;
  }
  return text;
}

}  // namespace

DisplayClass GetTokenDisplayClass(const TokenRecord& token) {
  if (IsControlFlow(token.kind)) return DisplayClass::kKeyword;
  switch (token.kind) {
    case kCommandToken: return DisplayClass::kCommand;
    case kFieldToken:
      return Exists(token.field) ? DisplayClass::kField : DisplayClass::kMissingField;
    case kProcessVariable: return DisplayClass::kProcessVariable;
    case kMethodToken: return DisplayClass::kMethod;
    case kParameterToken: return DisplayClass::kParameter;
    case kPluginCommandToken: return DisplayClass::kPluginCommand;
    case kComment: return DisplayClass::kComment;
    case kLocalVariable: return DisplayClass::kLocalVariable;
    case kUnresolvedText: return DisplayClass::kUnresolved;
    case kInterprocessVariable: return DisplayClass::kInterprocessVariable;
    case kConstantToken: return DisplayClass::kConstant;
    default: return DisplayClass::kPlain;
  }
}

// The field is gone, but its table may still be there and can be named. Empty if the table is gone
// too, or if nothing is missing.
std::string TableOfMissingField(const TokenRecord& token) {
  const bool isMissing = GetTokenDisplayClass(token) == DisplayClass::kMissingField;
  const TableDefinition table = isMissing ? GetTable(token.field.table) : TableDefinition();
  return table ? NameInBrackets(GetTableName(table->number)) : std::string();
}

TokenText FormatValueForDisplay(TableDefinition defaultTable, const TokenRecord& token,
                                Notation notation) {
  const std::string_view name = token.text.View();
  const DisplayClass display = GetTokenDisplayClass(token);
  const auto plain = [display](std::string text) {
    return TokenText{std::move(text), TokenStyle::kPlain, display};
  };
  const auto named = [display](std::string_view text, TokenStyle style) {
    return TokenText{Text(text) + Text(kBehindName), style, display};
  };
  if (IsControlFlow(token.kind)) return named(KeywordText(token.kind), TokenStyle::kCommand);
  switch (token.kind) {
    case kOperatorToken: return plain(OperatorTextWithGaps(token.operatorCode));
    case kCommandToken: return {Text(CommandName(token.number)), TokenStyle::kCommand, display};
    case kLiteralToken: return plain(LiteralText(token, notation));
    case kFieldToken:
      // Empty for a missing field; ReadShownTokens puts the name of the table there.
      return plain(display == DisplayClass::kField ? TextOfReference(token.field, defaultTable)
                                                   : std::string());
    case kOpenParenthesis: return plain(Sign(kOpenParenthesisSymbol));
    case kCloseParenthesis: return plain(Sign(kCloseParenthesisSymbol));
    case kSeparator: return plain(Sign(kSeparatorSymbol));
    case kAssignment: return plain(Sign(kAssignmentSymbol));
    case kProcessVariable: return plain(Text(name));
    case kMethodToken: return named(name, TokenStyle::kMethod);
    case kNamedVariable: return plain(Sign(kNamedVariableSymbol));
    case kParameterToken:
      // The index follows in tokens of its own, so only the symbol shows here.
      return plain(Sign(kLocalSymbol) +
                   (token.number == kIndexedParameter ? "" : std::to_string(token.number)));
    case kPluginCommandToken:
      return named(GetPluginCommandName(name).View(), TokenStyle::kPluginCommand);
    // ReadShownTokens counts on exactly two gaps here when it takes them away again at the
    // beginning of a line.
    case kComment: return plain(Text(kGap) + Text(kGap) + Sign(kCommentSymbol) + Text(name));
    case kOpenBrace: return plain(Sign(kOpenBraceSymbol));
    case kCloseBrace: return plain(Sign(kCloseBraceSymbol));
    case kLocalVariable: return plain(Sign(kLocalSymbol) + Text(name));
    case kUnresolvedText: return plain(Text(kGap) + Between(kUnresolvedSymbol, name) + Text(kGap));
    case kDereference: return plain(Sign(kDereferenceSymbol));
    case kOpenCharacterIndex: return plain(Sign(kOpenCharacterSymbol));
    case kCloseCharacterIndex: return plain(Sign(kCloseCharacterSymbol));
    case kInterprocessVariable: return plain(Sign(kInterprocessSymbol) + Text(name));
    case kConstantToken: return named(GetConstantName(name).View(), TokenStyle::kConstant);
    // kEndOfLine and unknown kinds show nothing.
    default: return {};
  }
}

ShownTokens ReadShownTokens(TableDefinition defaultTable, std::string_view tokens, int32_t& offset,
                            UnresolvedMarks marks, Notation notation) {
  ShownTokens shown;
  // Has to be asked before reading, which moves the offset.
  const bool beginsLine = offset == 0;
  ReadNextToken(tokens, shown.first, offset);
  const uint8_t kind = shown.first.kind;
  if (kind == kOpenParenthesis) {
    const DividedText divided = ReadDividedText(tokens, offset);
    // `first` remains the parenthesis, and so GapBefore doesn't treat the text as an operand. The
    // count covers all tokens of the sum.
    if (divided.count > 0)
      return {{Between(kTextSymbol, EscapedText(divided.text))}, shown.first, divided.count};
  }
  shown.text = FormatValueForDisplay(defaultTable, shown.first, notation);
  if (shown.text.display == DisplayClass::kMissingField)
    shown.text.text = TableOfMissingField(shown.first);
  if (kind != kComment && kind != kUnresolvedText) return shown;
  const std::string further = FurtherText(tokens, kind, offset, shown.count);
  if (kind == kComment) {
    shown.text.text += further;
    // The gaps set a comment apart from the code before it; at the beginning of a line there is
    // none.
    if (beginsLine) shown.text.text.erase(0, 2 * kGap.size());
  } else {
    // Built anew from the bare texts, because the closing symbol of the first piece would
    // otherwise end up in the middle.
    const std::string whole = Text(shown.first.text.View()) + further;
    shown.text.text = marks == UnresolvedMarks::kNone
                          ? whole
                          : Text(kGap) + Between(kUnresolvedSymbol, whole) + Text(kGap);
  }
  return shown;
}

// `text` is the line so far, and `last` what was added to it most recently. Only the two
// characters that would meet are compared: "<" followed by ">" gets a gap, since it would
// otherwise read as "<>". Two operands in a row get one whatever their characters are.
std::string_view GapBefore(const ShownTokens& next, std::string_view text,
                           const ShownTokens& last) {
  // Written side by side, these would be one.
  static constexpr std::string_view kJoined[] = {
      "<>", "->", ":=",   "*+", "*/", "<=", ">=", "^|", ">>",
      "//", "<<", "\\\\", "?+", "?-", "??", "[[", "]]"};
  // Nothing to keep apart at the beginning of the line or next to a token without text.
  if (text.empty() || next.text.text.empty()) return {};
  const char pair[] = {text.back(), next.text.text.front()};
  const bool areOperands = IsOperand(last.first.kind) && IsOperand(next.first.kind);
  const bool areJoined = std::ranges::count(kJoined, std::string_view(pair, sizeof pair)) > 0;
  return areOperands || areJoined ? kGap : std::string_view();
}

LineText TokensToText(TableDefinition defaultTable, Handle stream, int32_t offset,
                      Notation notation) {
  LineText line;
  ShownTokens last;
  const std::string_view tokens = TokensOf(stream);
  for (int32_t at = 0; at < std::ssize(tokens);) {
    ShownTokens shown =
        ReadShownTokens(defaultTable, tokens, at, UnresolvedMarks::kShown, notation);
    const std::string& text = shown.text.text;
    line.text += GapBefore(shown, line.text, last);
    // `at` already lies behind the shown tokens, so the first ones that reach the offset are
    // selected. If they end at 4 and 10, offset 4 selects the first and 5 the second. A negative
    // offset selects nothing. The gap was added before, and so stays outside the selection.
    if (offset >= 0 && line.selectionStart < 0 && at >= offset) {
      line.selectionStart = static_cast<int32_t>(line.text.size());
      line.selectionLength = static_cast<int32_t>(text.size());
    }
    line.text += text;
    // `text` refers into `shown`, so this has to come after its last use.
    last = std::move(shown);
  }
  return line;
}

int32_t TokenIndexAtTextOffset(TableDefinition defaultTable, Handle stream, int32_t textOffset,
                               TokenRecord* token) {
  const std::string_view tokens = TokensOf(stream);
  // At least 1, so that offset 0 finds the first token that shows any text.
  const auto wanted = static_cast<size_t>(std::max(textOffset, 1));
  int32_t index = 1;
  size_t length = 0;
  for (int32_t at = 0; at < std::ssize(tokens);) {
    const ShownTokens shown = ReadShownTokens(defaultTable, tokens, at);
    length += shown.text.text.size();
    // A place between two tokens belongs to the one before it: with texts of 3 and 2 characters,
    // offset 3 gives the first and 4 the second.
    if (length >= wanted) {
      if (token) *token = shown.first;
      return index;
    }
    // Counts stored tokens, not shown ones: a text divided into two pieces moves the index by 5.
    index += shown.count;
  }
  if (token) *token = {};  // the end of the line counts as a token
  return index + 1;
}

std::string GetFieldNameText(TableDefinition definition, int16_t field) {
  return definition ? TextOfReference(MakeFieldReference(definition, field), definition)
                    : std::string();
}

std::string FieldReferenceText(const ZvFieldReference& reference, TableDefinition defaultTable) {
  // Unlike the text of a token, a reference to a whole table gives nothing here.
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
  // An ordinary name is shown as it is stored; only numbers need a search.
  if (!DecodeNumberedName(stored, numbers)) return stored;
  const PluginConstant* constant = FindPluginConstant(numbers.list, numbers.item);
  return constant ? constant->name : PStr<31>(NumbersAsTyped("k", numbers));
}

PStr<31> GetPluginCommandName(PView stored) {
  NumberedName numbers;
  if (!DecodeNumberedName(stored, numbers)) return stored;
  const int16_t command = FindStoredPluginCommand(stored);
  // Commands count from 1, and 0 means that none was found, hence the index one lower.
  return command == 0 ? PStr<31>(NumbersAsTyped("", numbers))
                      : gPluginNames.commands[command - 1].name;
}

// Looks for the command by its numbers or by its name, depending on what the token holds. 0 if
// there is none.
int16_t FindStoredPluginCommand(PView stored) {
  NumberedName numbers;
  return DecodeNumberedName(stored, numbers) ? FindPluginCommand(numbers.list, numbers.item)
                                             : FindPluginCommand(stored);
}

}  // namespace zv
