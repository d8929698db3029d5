// Tokens as 8-bit text, which TokenizeLine reads back as the same tokens, with escapes.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "data/structure/table_definition.h"
#include "lang/tokens/token_stream.h"

namespace zv {

// What an editor tells apart by colour.
enum class DisplayClass : uint8_t {
  kPlain = 0,
  kField = 1,
  kMissingField = 2,
  kProcessVariable = 3,
  kMethod = 4,
  kCommand = 5,
  kKeyword = 6,
  kPluginCommand = 7,
  kUnresolved = 8,
  kComment = 9,
  kLocalVariable = 10,
  kParameter = 11,
  kInterprocessVariable = 12,
  kConstant = 13,
};
// What the settings of the user name styles for.
enum class TokenStyle : uint8_t { kPlain, kCommand, kMethod, kPluginCommand, kConstant };

// Numbers and dates stand alike in the code of every desktop: 1.5, and !12/31/2004! for the last
// day of that year. Users read and write them in their formulas as everywhere on theirs.
enum class Notation : uint8_t { kOfCode, kOfDesktop };

struct TokenText {
  std::string text;
  TokenStyle style = TokenStyle::kPlain;
  DisplayClass display = DisplayClass::kPlain;
};
DisplayClass GetTokenDisplayClass(const TokenRecord& token);
// "[Firms]" in place of a field that this table has no more; empty for all other tokens.
std::string TableOfMissingField(const TokenRecord& token);
// Fields without a table number are those of the default table; missing ones are empty.
TokenText FormatValueForDisplay(TableDefinition defaultTable, const TokenRecord& token,
                                Notation notation = Notation::kOfCode);

// What was too long for one token is shown as one: texts, comments, unresolved texts.
struct ShownTokens {
  TokenText text;
  TokenRecord first;
  int32_t count = 1;  // of the tokens that it stands for
};
enum class UnresolvedMarks : bool { kNone, kShown };
// Moves the offset behind them.
ShownTokens ReadShownTokens(TableDefinition defaultTable, std::string_view tokens, int32_t& offset,
                            UnresolvedMarks marks = UnresolvedMarks::kShown,
                            Notation notation = Notation::kOfCode);

// What keeps them apart from the text so far, whose last tokens are given; often nothing.
std::string_view GapBefore(const ShownTokens& next, std::string_view text, const ShownTokens& last);

// A piece of a line's text, by characters.
struct TextRun {
  int32_t start = 0, end = 0;
  DisplayClass display = DisplayClass::kPlain;
  bool operator==(const TextRun&) const = default;
};

struct LineText {
  std::string text;
  // Of the token at the offset that was asked for; -1: there is none.
  int32_t selectionStart = -1, selectionLength = -1;
};
// `offset`: in the stream. One inside a token means that token, one at its beginning the token
// before it.
LineText TokensToText(TableDefinition defaultTable, Handle stream, int32_t offset = -1,
                      Notation notation = Notation::kOfCode);

// The number of the token that ends at this place of the text or behind it, from 1; and the token.
int32_t TokenIndexAtTextOffset(TableDefinition defaultTable, Handle stream, int32_t textOffset,
                               TokenRecord* token = nullptr);

// [Table]Field'Subfield, by the names of the structure.
std::string GetFieldNameText(TableDefinition definition, int16_t field);
// The same by the titles that the user sees; fields without a table number by their title alone.
std::string FieldReferenceText(const ZvFieldReference& reference, TableDefinition defaultTable);

// The name that a token holds or that its numbers stand for. Without the list or the plug-in, the
// numbers themselves, as they can be typed.
PStr<31> GetConstantName(PView stored);
PStr<31> GetPluginCommandName(PView stored);
int16_t FindStoredPluginCommand(PView stored);  // its number in gPluginNames; 0: there is none

}  // namespace zv
