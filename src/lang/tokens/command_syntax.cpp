/*
 * Describes the parameters that commands take as small state machines, and supplies their tips.
 * The table is read from one resource at the first request, and each command's states are found by
 * its number. A caller tests a value with AcceptsValue and then goes on with StateAfterMatch or
 * StateAfterMismatch.
 */
#include "lang/tokens/command_syntax.h"

#include <algorithm>
#include <vector>

#include "lang/values/value_kinds.h"
#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/files/resources.h"
#include "toolbox/core/scopes.h"

namespace zv {
namespace {

using Syntax = std::vector<ParameterState>;

// The order of the reads is the stored layout, 12 bytes with the skipped ones, and must agree with
// kStateSize.
ParameterState ReadState(ByteReader& bytes, int16_t count) {
  const auto link = [&] {
    const int16_t state = bytes.S16();
    // States count from 1. A link outside the syntax becomes kNoState, so that following it can't
    // lead beyond the states read.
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
  // The row doesn't tell its length: it ends where the nearest entry begins. If the lowest offset
  // is 400, there are 100 offsets of 4 bytes.
  uint32_t entries = UINT32_MAX;
  while (offsets.Position() < entries && offsets.Ok()) {
    const uint32_t place = offsets.U32();
    entries = std::min(entries, place);
    ByteReader entry(*resource, GetHandleSize(resource));
    entry.Seek(place);
    // A command whose offset is bad still gets an empty syntax, so that the later ones keep their
    // numbers.
    table.push_back(entry.Ok() ? ReadSyntax(entry) : Syntax());
  }
  return table;
}

}  // namespace

// Kinds without a case take anything, even an undefined value, which kDefinedParameter refuses.
bool AcceptsValue(uint8_t kind, uint8_t type) {
  switch (kind) {
    case kNumberParameter:
    case kRealParameter: return IsVariableNumber(type);
    case kStringParameter:
    case kTextParameter: return IsTextType(type);
    case kDateParameter: return type == kZvDate;
    case kBooleanParameter: return type == kZvBoolean;
    case kTimeParameter: return type == kZvTime;
    case kPointerParameter: return type == kZvPointer;
    case kDefinedParameter: return type != kZvUndefined;
    default: return true;
  }
}

// A repeating state without nextA returns its own number and so takes the next value as well.
int16_t StateAfterMatch(const ParameterState& state, int16_t number) {
  if (state.transition == kRepeatState && state.nextA == kNoState) return number;
  const bool leadsBack = state.transition == kNextRound || state.transition == kNextOrFollowing;
  return leadsBack ? state.nextB : state.nextA;
}

// An alternative is tried before all else. Failing that, an optional state is passed over; if this
// leads to kNoState, the result is that end only when `isClosed`, otherwise nothing. An optional
// state 3 with kNextOrFollowing goes on at 4.
std::optional<int16_t> StateAfterMismatch(const ParameterState& state, int16_t number,
                                          bool isClosed) {
  if (state.alternative != kNoState) return state.alternative;
  const auto following = static_cast<int16_t>(number + 1);
  if (state.isOptional) {
    const int16_t next = state.transition == kNextOrFollowing ? following
                         : state.transition == kNextRound     ? state.nextB
                                                              : state.nextA;
    return next == kNoState && !isClosed ? std::nullopt : std::optional(next);
  }
  // A required state can be left only by its transition: a repetition ends through nextB, a round
  // through nextA.
  switch (state.transition) {
    case kNextOrFollowing: return following;
    case kRepeatState: return state.nextB;
    case kNextRound: return state.nextA;
    default: return std::nullopt;
  }
}

std::span<const ParameterState> SyntaxOfCommand(int16_t command) {
  // Lives as long as the program, so the spans handed out stay valid.
  static const std::vector<Syntax> table = ReadTable();
  if (command < 0 || command >= std::ssize(table)) return {};
  return table[command];
}

std::string GetCommandTipText(int16_t command) {
  if (gCommandTips == -1) return {};
  // Makes the tips file current while this runs, since Get1Resource searches only the current
  // file.
  const StResFile tips(gCommandTips);
  const Handle text = Get1Resource("TEXT"_4, command);
  if (!text) return {};
  const std::string_view whole(*text, static_cast<size_t>(GetHandleSize(text)));
  // The first line, at most 255 bytes; a text without a return is taken whole up to that limit.
  return std::string(whole.substr(0, whole.find('\r')).substr(0, UINT8_MAX));
}

}  // namespace zv
