#include "design/common/object_uses.h"

#include <algorithm>
#include <string>

#include "data/structure/tables.h"
#include "design/common/name_search.h"
#include "lang/interp/run/method_code.h"
#include "lang/tokens/token_stream.h"
#include "shell/dialogs.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

bool CallsMethod(Handle tokens, PView method) {
  TokenRecord token;
  for (int32_t offset = 0;;) {
    ReadNextToken(tokens, token, offset);
    if (token.kind == kEndOfLine) return false;
    if (token.kind == kMethodToken && AreTextsEqual(PView(token.text), method)) return true;
  }
}

std::string Quoted(PView name) { return '"' + std::string(name) + '"'; }

}  // namespace

int32_t CountCalls(PView method) {
  const StProcessVariables database;
  int32_t calls = 0;
  LoadedMethod loaded;
  int16_t code = 0;
  for (const CodePlace& place : FindInCode(method, SearchFor::kName)) {
    if (code != place.code) loaded = LoadMethodCode(place.code);
    code = place.code;
    const auto line = static_cast<size_t>(place.line - 1);
    calls += loaded.code && line < loaded.code->lines.size() &&
             CallsMethod(loaded.code->lines[line].get(), method);
  }
  return calls;
}

int32_t CountUsesOfMethod(PView method) {
  return CountCalls(method) + static_cast<int32_t>(FindInCode(Quoted(method)).size());
}

// Not where another table stands in front of the name.
int32_t CountUsesOfForm(TableDefinition table, PView form) {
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
