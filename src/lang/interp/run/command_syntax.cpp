/*
 * Reads the parameter states of all commands from a resource into a table indexed by command
 * number. SyntaxOfCommand loads it at the first call and hands out views into it; a number outside
 * the table, or a missing resource, gives an empty view.
 */
#include "lang/interp/run/command_syntax.h"

#include <algorithm>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

using Syntax = std::vector<ParameterState>;

ParameterState ReadState(ByteReader& bytes, int16_t count) {
  // Links outside 1 to `count` become kNoState, so no state leads out of its own syntax.
  const auto link = [&] {
    const int16_t state = bytes.S16();
    return state >= 1 && state <= count ? state : kNoState;
  };
  ParameterState state;
  state.kind = bytes.U8();
  bytes.Skip(1);
  state.alternative = link();
  state.isOptional = bytes.U8() != 0;
  state.transition = bytes.U8();
  state.isRequired = bytes.U8() != 0;
  bytes.Skip(1);
  state.nextA = link();
  state.nextB = link();
  return state;
}

Syntax ReadSyntax(ByteReader bytes) {
  constexpr size_t kStateSize = 12;
  const int16_t count = bytes.S16();
  bytes.Skip(2);
  if (!bytes.Expect(count, kStateSize)) return {};
  Syntax syntax;
  for (int16_t i = 0; i < count; ++i) syntax.push_back(ReadState(bytes, count));
  return syntax;
}

// Behind a row of offsets, one for each command from 0 on, lie what they lead to.
std::vector<Syntax> ReadTable() {
  std::vector<Syntax> table;
  const Handle resource = GetResource("SYNT"_4, 0);
  if (!resource) return table;
  ByteReader offsets(*resource, GetHandleSize(resource));
  // The smallest offset so far marks the end of the row: if it is 12, the row holds 12 / 4 = 3
  // commands.
  uint32_t entries = UINT32_MAX;
  while (offsets.Position() < entries && offsets.Ok()) {
    const uint32_t place = offsets.U32();
    entries = std::min(entries, place);
    ByteReader entry(*resource, GetHandleSize(resource));
    entry.Seek(place);
    table.push_back(entry.Ok() ? ReadSyntax(entry) : Syntax());
  }
  return table;
}

}  // namespace

std::span<const ParameterState> SyntaxOfCommand(int16_t command) {
  // Isn't changed once read, so callers may keep the views.
  static const std::vector<Syntax> table = ReadTable();
  if (command < 0 || command >= std::ssize(table)) return {};
  return table[command];
}

}  // namespace zv
