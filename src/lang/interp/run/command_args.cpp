/*
 * Turns a command's arguments into plain C++ types, and writes its result, its OK variable and its
 * errors. Arguments are numbered from 1. The number setters heed the type that the result already
 * has, so a longint stays one, while those for booleans, dates and times clear the result and set
 * their own type. RaiseError and ReportRefusal both set OK through SetOK.
 */
#include "lang/interp/run/command_args.h"

#include <algorithm>

#include "lang/interp/process/runtime_error.h"
#include "lang/tokens/token_stream.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "platform/base/numbers.h"
#include "toolbox/core/int64.h"

namespace zv {
namespace {

const CommandArgument* ArgumentAt(const CommandParams& params, int n) {
  return HasArg(params, n) ? &params.args[n - 1] : nullptr;
}

// To be called before the new type is written, as it goes by the type that the result still has.
void Clear(OwnedValue& result) {
  if (result.type != kZvUndefined) ClearValue(result);
}

}  // namespace

int32_t ArgLongint(const CommandParams& params, int n) {
  return ValueToLongint(ArgValue(params, n));
}

int16_t ArgInteger(const CommandParams& params, int n) {
  // Limits instead of cutting off bits: 40000 gives 32767, not -25536.
  return static_cast<int16_t>(std::clamp(ArgLongint(params, n), INT16_MIN, INT16_MAX));
}

double ArgReal(const CommandParams& params, int n) { return ValueToReal(ArgValue(params, n)); }

bool ArgBoolean(const CommandParams& params, int n) {
  const TypedValue& value = ArgValue(params, n);
  // A value of another type counts as false; numbers are not converted.
  return value.type == kZvBoolean && value.boolean;
}

bool HasMark(const CommandParams& params, int n, uint8_t mark) {
  const CommandArgument* argument = ArgumentAt(params, n);
  return argument && argument->kind == CommandArgument::kMark && argument->mark == mark;
}

bool HasStar(const CommandParams& params, int n) { return HasMark(params, n, kMultiply); }

int16_t ArgTable(const CommandParams& params, int n) {
  const CommandArgument* argument = ArgumentAt(params, n);
  // 0 stands for an argument that is absent or no field.
  return argument && argument->kind == CommandArgument::kField ? argument->field.table : int16_t{0};
}

TableDefinition StatementTable(const CommandParams& params) {
  return params.statementContext ? params.statementContext->Table() : TableDefinition();
}

void SetOtherResultNumber(CommandParams& params, double number) {
  // Rounds for a result that is a longint already: 2.6 is stored as 3. SetResultLongint then
  // writes it directly, so the two don't call each other in a circle.
  if (params.result.type == kZvLongint) return SetResultLongint(params, rinttol(number));
  Clear(params.result);
  params.result.type = kZvReal;
  params.result.real = number;
}

void AnswerNone(CommandParams& params) { SetResultNumber(params, -1); }

void SetResultLongint(CommandParams& params, int32_t number) {
  if (params.result.type != kZvLongint) return SetResultNumber(params, number);
  params.result.longint = number;
}

void SetResultBoolean(CommandParams& params, bool boolean) {
  Clear(params.result);
  params.result.type = kZvBoolean;
  params.result.boolean = boolean;
}

void SetResultText(CommandParams& params, std::string_view text) {
  // A string result is handed to SetValueFromText with its type intact; others are emptied first.
  if (params.result.type != kZvString) Clear(params.result);
  SetValueFromText(text, params.result);
}

void SetResultDate(CommandParams& params, const DateRecord& date) {
  Clear(params.result);
  params.result.type = kZvDate;
  params.result.date = date;
}

void SetResultTime(CommandParams& params, int32_t seconds) {
  Clear(params.result);
  params.result.type = kZvTime;
  params.result.time = seconds;
}

void SetResultInteger64(CommandParams& params, int64_t number) {
  // Stays a 64-bit integer only if FitsReal denies it and the result has no type yet. Otherwise it
  // becomes a real, and goes the way of other numbers.
  if (int64::FitsReal(number) || params.result.type != kZvUndefined)
    return SetResultNumber(params, int64::ToReal(number));
  params.result.type = kZvInteger64;
  params.result.integer64 = number;
}

OwnedValue PointerValue(const ZvPointer& pointer) {
  OwnedValue value;
  value.type = kZvPointer;
  value.pointer = NewHandleOf(&pointer, sizeof pointer);
  return value;
}

void SetOK(bool ok) {
  // A pending runtime error wins: SetOK(true) leaves OK false then. The host is told after the new
  // value is in place.
  ProcessOK() = ok && PendingRuntimeError() == 0;
  gLanguageHost.SetOKVariable();
}

void RaiseError(const CommandParams& params, int16_t code) {
  // Commands that only compute leave OK as it was, even when they fail.
  if (!OnlyComputes(static_cast<int16_t>(params.commandNumber))) SetOK(false);
  if (params.statementContext) ShowRuntimeError(code, 0, params.statementContext->line);
}

void ReportRefusal(int16_t error) {
  if (error == 0) return;
  gLanguageHost.ReportErrorCode(error);
  SetOK(false);
}

}  // namespace zv
