/*
 * Answers how often something is named by searching stored code, menus, users and tables anew at
 * each call; nothing is kept in between. Code is first searched as text with FindInCode. For calls
 * of methods, CountLines then reads the tokens of each line that was found and leaves the decision
 * to its caller's test, so that a name inside some other text doesn't count as a call. Forms get
 * no look at tokens: they are told apart by the text in front of their quoted name.
 */
#include "design/common/object_uses.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <string>
#include <tuple>

#include "data/structure/tables.h"
#include "design/common/name_search.h"
#include "lang/interp/run/method_code.h"
#include "lang/tokens/token_check.h"
#include "resources/lang/client_commands.h"
#include "resources/lang/handler_commands.h"
#include "resources/lang/menu_commands.h"
#include "resources/lang/process_commands.h"
#include "resources/lang/window_commands.h"
#include "shell/menus/menu_records.h"
#include "toolbox/core/text_compare.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

// Those that get the name of a method that they, or somebody else, will run.
constexpr CommandNumber kRunningCommands[] = {kNewProcessCommand,      kExecuteOnServerCommand,
                                              kExecuteOnClientCommand, kSetErrorMethodCommand,
                                              kSetEventMethodCommand,  kSetSerialMethodCommand,
                                              kSetAboutItemCommand,    kOpenWindowCommand};

std::string Quoted(PView name) { return '"' + std::string(name) + '"'; }

// Lines with the name in them for which `counts` answers true.
int32_t CountLines(PView method, const std::function<bool(std::span<const TokenRecord>)>& counts) {
  // The code that was loaded last is kept while the places that follow are in it too. Places in
  // mixed order would still be counted correctly, but load the same code again.
  int32_t lines = 0;
  LoadedMethod loaded;
  int16_t code = 0;
  for (const CodePlace& place : FindInCode(method, SearchFor::kName)) {
    if (code != place.code) loaded = LoadMethodCode(place.code);
    code = place.code;
    const auto line = static_cast<size_t>(place.line - 1);
    // Places count lines from 1, the loaded lines from 0. The checks stand before the access, so
    // code that couldn't be loaded, or that has fewer lines, adds 0.
    lines += loaded.code && line < loaded.code->lines.size() &&
             counts(ReadTokens(loaded.code->lines[line].get()));
  }
  return lines;
}

}  // namespace

// `token` must be an index into `line`. A method token with the name is enough; a text with it
// also needs one of kRunningCommands somewhere before it in the line, with whatever between them.
// After New process the text "Job" stands for the method Job, while the same text in front of the
// command, or in a line without one, doesn't.
bool NamesMethod(std::span<const TokenRecord> line, size_t token, PView method) {
  const TokenRecord& named = line[token];
  const bool isText = named.kind == kLiteralToken && named.literal == kZvAlpha;
  if ((named.kind != kMethodToken && !isText) || !AreTextsEqual(PView(named.text), method))
    return false;
  return !isText || std::ranges::any_of(line.first(token), [](const TokenRecord& before) {
    return before.kind == kCommandToken &&
           std::ranges::find(kRunningCommands, CommandNumber{before.number}) !=
               std::end(kRunningCommands);
  });
}

int32_t CountCalls(PView method) {
  return CountLines(method, [method](std::span<const TokenRecord> line) {
    // The first match ends the search: a line that calls the method twice counts once.
    for (size_t token = 0; token < line.size(); ++token)
      if (NamesMethod(line, token, method)) return true;
    return false;
  });
}

int32_t CountMenuItemsOf(PView method) {
  int32_t count = 0;
  // Who changes them hears of those that can't be had.
  std::ignore = ForEachStoredMenu([&](int16_t, const StoredMenu& menu) {
    // Counts items, not menus: a menu with two items that run the method adds 2.
    count += static_cast<int32_t>(
        std::ranges::count_if(menu.items, [method](const MenuItemRecord& item) {
          return AreTextsEqual(PView(item.method), method);
        }));
  });
  return count;
}

int32_t CountUsersStartingWith(PView method) {
  const auto tables = CurrentUserTables();
  if (!tables) return 0;
  return static_cast<int32_t>(std::ranges::count_if(tables->LivingUsers(), [&](int16_t user) {
    return AreTextsEqual(PView(tables->User(user)->startupMethod), method);
  }));
}

// Wider than CountCalls: here a quoted name counts without a command that would run it. The two
// searches are added up, so a line with both a call and the quoted name is in both numbers.
int32_t CountUsesOfMethod(PView method) {
  const int32_t calls = CountLines(method, [method](std::span<const TokenRecord> line) {
    return std::ranges::any_of(line, [method](const TokenRecord& token) {
      return token.kind == kMethodToken && AreTextsEqual(PView(token.text), method);
    });
  });
  return calls + static_cast<int32_t>(FindInCode(Quoted(method)).size());
}

int32_t CountFormsWithMenuBar(int16_t bar) {
  int32_t count = 0;
  for (int16_t number = 1; number <= CountTables(); ++number) {
    const TableDefinition table = GetTable(number);
    // Positions of forms start at 1. An empty definition ends the inner loop before FormCount is
    // asked.
    for (int16_t form = 1; table && form <= table.FormCount(); ++form)
      count += table.Form(form).menuBar == bar;
  }
  return count;
}

// Not where another table stands in front of the name.
int32_t CountUsesOfForm(TableDefinition table, PView form) {
  // For the form Entry of [People], `whole` is [People];"Entry" and `end` is ];"Entry", both
  // folded like the lines that they are looked for in. A line with `whole` counts, and so does one
  // with just "Entry", which names no table. A line whose only match is [Orders];"Entry" has `end`
  // without `whole`, and is left out.
  const std::string end = "];" + FoldForSearch(Quoted(form)),
                    whole =
                        FoldForSearch('[' + std::string(GetTableName(table->number).View())) + end;
  return static_cast<int32_t>(
      std::ranges::count_if(FindInCode(Quoted(form)), [&](const CodePlace& place) {
        const std::string line = FoldForSearch(place.text);
        return line.find(whole) != line.npos || line.find(end) == line.npos;
      }));
}

}  // namespace zv
