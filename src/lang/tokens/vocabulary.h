// The words and signs of the language. They are texts of the program's resources, so that a
// localised program speaks another language over the same stored code.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "toolbox/core/pstring.h"

namespace zv {

// Items of the list of symbols that are no operators.
enum Symbol : int16_t {
  kSeparatorSymbol = 1,
  kOpenTableSymbol = 2,
  kCloseTableSymbol = 3,
  kDateSymbol = 4,
  kTextSymbol = 5,
  kSubfieldSymbol = 6,
  kOpenParenthesisSymbol = 7,
  kCloseParenthesisSymbol = 8,
  kOpenBraceSymbol = 9,
  kCloseBraceSymbol = 10,
  kCommentSymbol = 11,
  kLocalSymbol = 12,
  kUnresolvedSymbol = 13,
  kNamedVariableSymbol = 14,
  kAssignmentSymbol = 15,
  kDereferenceSymbol = 32,
  kOpenCharacterSymbol = 33,
  kCloseCharacterSymbol = 34,
  kTimeSymbol = 37,
  kNumberedNameSymbol = 38,
  kInterprocessSymbol = 39,
};

// At the start of the program, or of a tool that has opened its resources. The order of characters
// itself is that of toolbox/core/text_compare.h.
void BuildCommandLists();
// When the order of texts has changed.
void SortCommandLists();
// When a database opens: the order that it asks for, or the program's own.
void UpdateSortOrder(bool ofDatabase);

std::string_view SymbolText(int16_t symbol);
std::string_view OperatorText(uint8_t code);  // empty for codes that have none
std::string_view KeywordText(uint8_t tokenKind);
uint8_t FindKeyword(PView name);  // the kind of its token; kEndOfLine: it is none

// Commands count from 1.
int16_t CountCommandNames();
std::string_view CommandName(int16_t command);  // empty, or beginning with "@": nobody can type it
// A wildcard at the end stands for any rest of a name; elsewhere in the text, every command is
// compared, also those that can't be typed. 0: none.
int16_t FindCommandByName(PView name);

// Commands by the subject that they belong to, for lists; both sorted by name.
struct CommandTheme {
  std::string_view name;
  std::vector<int16_t> commands;
};
const std::vector<CommandTheme>& CommandThemes();

}  // namespace zv
