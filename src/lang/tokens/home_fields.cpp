/*
 * Writes the home table into field references that carry table 0, in a line or in a stored method.
 * WithHomeTable unpacks the method, has NameHomeTable rewrite its lines in place and packs them
 * again.
 */
#include "lang/tokens/home_fields.h"

#include <algorithm>
#include <vector>

#include "data/structure/tables.h"
#include "lang/tokens/code_bytes.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/token_stream.h"

namespace zv {
namespace {

bool IsHomeField(const TokenRecord& token) {
  return token.kind == kFieldToken && token.field.table == 0 && token.field.field != 0;
}

// A field of a subtable may have subfields, too.
ZvFieldReference WithTable(TableDefinition home, const ZvFieldReference& field) {
  ZvFieldReference whole = MakeFieldReference(home, field.field);
  // The steps go behind whatever path leads to the home table's own field; those beyond
  // kMaxFieldPath are dropped.
  for (int16_t i = 0; i < field.depth && whole.depth < kMaxFieldPath; ++i)
    whole.path[whole.depth++] = field.path[i];
  return whole;
}

}  // namespace

void NameHomeTable(TableDefinition home, Handle tokens) {
  std::vector<TokenRecord> line = ReadTokens(tokens);
  // Without such a field the handle isn't written at all.
  if (!home || std::ranges::none_of(line, IsHomeField)) return;
  TokenWriter named;
  for (TokenRecord& token : line) {
    if (token.kind == kEndOfLine) break;
    if (IsHomeField(token)) token.field = WithTable(home, token.field);
    named.Append(token);
  }
  named.Store(tokens);
}

std::string WithHomeTable(TableDefinition home, std::string_view method) {
  StoredCode code;
  std::string named;
  if (home && UnpackMethodCode(method, code) == 0) {
    for (const OwnedHandle& line : code.lines) NameHomeTable(home, line.get());
    // When packing fails, the method goes back unchanged, not half converted.
    if (PackMethodCode(code, named)) return named;
  }
  return std::string(method);
}

}  // namespace zv
