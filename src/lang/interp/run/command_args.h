// What the routines of commands read their arguments with, and answer with. Arguments count from 1.
#pragma once

#include <string_view>

#include "lang/interp/run/dispatcher.h"
#include "lang/interp/run/operand.h"
#include "toolbox/core/value.h"

namespace zv {

// Values. A missing argument is 0 or empty.
const TypedValue& ArgValue(const CommandParams& params, int n);
int32_t ArgLongint(const CommandParams& params, int n);  // reals are rounded
int16_t ArgInteger(const CommandParams& params, int n);  // clipped to 16 bits
double ArgReal(const CommandParams& params, int n);
bool ArgBoolean(const CommandParams& params, int n);
std::string_view ArgText(const CommandParams& params, int n);  // good while the argument is

bool HasArg(const CommandParams& params, int n);
// A star, or "<" or ">", by its OperatorCode.
bool HasMark(const CommandParams& params, int n, uint8_t mark);
bool HasStar(const CommandParams& params, int n);
// The number of the table that the argument names; 0: it names none.
int16_t ArgTable(const CommandParams& params, int n);
// Whose fields need no table in the running statement.
TableDefinition StatementTable(const CommandParams& params);

// Results. A number stays a longint where the result is one already, else it becomes a real. A text
// is cut where the result is a string.
void SetResultNumber(CommandParams& params, double number);
void SetOtherResultNumber(CommandParams& params, double number);  // the same where there is one
// Of those that find a place, a record or a count: -1, which is none. What a variable held before
// would be taken for what was found.
void AnswerNone(CommandParams& params);
void SetResultLongint(CommandParams& params, int32_t number);
void SetResultBoolean(CommandParams& params, bool boolean);
void SetResultText(CommandParams& params, std::string_view text);
void SetResultDate(CommandParams& params, const DateRecord& date);
void SetResultTime(CommandParams& params, int32_t seconds);
void SetResultInteger64(CommandParams& params, int64_t number);  // a real where one can hold it

OwnedValue PointerValue(const ZvPointer& pointer);

// The most frequent ones, for commands that take less time than a call.

inline bool HasArg(const CommandParams& params, int n) {
  return n > 0 && static_cast<size_t>(n) <= params.args.size();
}

inline const TypedValue& ArgValue(const CommandParams& params, int n) {
  static constexpr TypedValue missing{kZvUndefined};
  return HasArg(params, n) ? params.args[n - 1].value : missing;
}

inline std::string_view ArgText(const CommandParams& params, int n) {
  const TypedValue& value = ArgValue(params, n);
  return value.type == kZvText ? CharactersOf(value.text) : ValueText(value);
}

inline void SetResultNumber(CommandParams& params, double number) {
  if (params.result.type != kZvUndefined) return SetOtherResultNumber(params, number);
  params.result.type = kZvReal;
  params.result.real = number;
}

constexpr int16_t kNoRecordError = 42;  // of a field that is to take a result

// The code and the variable OK. It can't be well when an error is pending.
void SetOK(bool ok);
// OK is 0 then, except for functions. The command goes on; its caller acts on the error afterwards.
void RaiseError(const CommandParams& params, int16_t code);
// What the server has refused, and OK is 0. Nothing happens when `error` is 0.
void ReportRefusal(int16_t error);

}  // namespace zv
