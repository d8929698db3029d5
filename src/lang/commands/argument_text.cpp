/*
 * Converts between the values of arguments and text, in both directions. Reading goes from the
 * argument's value through ValueToText, which picks the form by the value's type. Writing goes
 * through SetArgumentFromText, which looks at the type of the target: BLOBs take the bytes,
 * variables of text or without a type take a string, and the rest is parsed by SetValueOfType
 * before it is stored.
 */
#include "lang/commands/argument_text.h"

#include <algorithm>
#include <tuple>

#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/outside_text.h"
#include "toolbox/core/string.h"
#include "toolbox/core/value_text.h"
#include "xml/soap/xsd_values.h"

namespace zv {
namespace {

// Documents of this program's older versions have the comma of their desktop. Whole numbers are
// rounded as in assignments.
void SetNumberFromText(PView text, TypedValue& value) {
  // The caller has to set value.type before, since it decides what is parsed and what the real is
  // converted to. The XML form is tried first, and only when it fails is the text read as a real
  // in the user's notation.
  if (ParseXsdValue(text, value)) return;
  TypedValue real;
  real.type = kZvReal;
  real.real = ParseReal(StoredNumberForUser(text));
  ConvertValue(real, value, BooleanNumbers::kKeptApart);
}

// False: texts don't become values of the type.
bool SetValueOfType(std::string_view text, uint8_t type, OwnedValue& value) {
  if (type == kZvAlpha || type == kZvText || type == kZvString) {
    SetValueFromText(text, value);
    return true;
  }
  // Numbers, dates, times and booleans are read from the first 255 characters at most, while texts
  // above keep their full length.
  const PView start = text.substr(0, 255);
  TypedValue read;
  read.type = type;
  switch (type) {
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64: SetNumberFromText(start, read); break;
    case kZvDate:  // of XML, else in the user's order
      if (!ParseXsdValue(start, read)) read.date = ParseDate(start);
      break;
    case kZvTime: std::ignore = ParseXsdValue(start, read); break;
    // XML also writes true as 1, which is accepted beside the words.
    case kZvBoolean: read.boolean = start == "1" || ParseBooleanText(start); break;
    default: return false;
  }
  CopyValue(read, value);
  return true;
}

}  // namespace

std::string GetArgumentText(const CommandParams& params, int n) {
  return ValueToText(GetArgumentValue(params, n));
}

OwnedHandle GetArgumentTextHandle(const CommandParams& params, int n) {
  const std::string text = GetArgumentText(params, n);
  // The size comes from the string, so bytes of 0 inside a BLOB are kept.
  return OwnedHandle(NewHandleOf(text.data(), text.size()));
}

std::string ValueToText(const TypedValue& value) {
  PStr<255> text;
  switch (value.type) {
    case kZvAlpha: return std::string(PView(value.alpha));
    case kZvText:
    case kZvString: return std::string(ValueText(value));
    case kZvBlob:
      if (!value.bytes.data) return {};
      return {*value.bytes.data, static_cast<size_t>(GetHandleSize(value.bytes.data))};
    case kZvReal: FormatReal(value.real, text, true); break;
    case kZvInteger: return std::to_string(value.integer);
    case kZvLongint: return std::to_string(value.longint);
    case kZvInteger64: return std::to_string(value.integer64);
    case kZvDate: FormatDate(value.date, text, kIsoDate); break;
    case kZvTime: FormatTime(value.time, text, kIsoTime); break;
    case kZvBoolean: {
      BooleanToText(value.boolean != 0, text);
      // XML has its booleans in small letters.
      VText lower(text);
      lower.ToLower();
      lower.ToPString(text);
      break;
    }
    default: return {};
  }
  return std::string(text.View());
}

void SetArgumentFromText(const CommandParams& params, int n, std::string_view outside) {
  const std::string text = WithoutFragmentMarks(std::string(outside));
  const uint8_t type = GetArgumentType(params, n);
  // Arguments count from 1, their entries in args from 0.
  const bool isField = HasArg(params, n) && params.args[n - 1].kind == Designation::kField;
  const bool becomesText =
      type == kZvAlpha || type == kZvText || type == kZvString || type == kZvUndefined;
  if (type == kZvBlob) {
    // A BLOB gets the text as it came, with its fragment marks. Without memory the argument keeps
    // what it has.
    if (OwnedHandle bytes{NewHandleOf(outside.data(), outside.size())})
      AssignBlobToArgument(params, n, std::move(bytes));
  } else if (becomesText && !isField) {
    SetVariableArgumentString(params, n, text);
  } else if (OwnedValue value; SetValueOfType(text, type, value)) {
    SetArgumentValue(params, n, std::move(value));
  }
}

void EmptyTextArgument(const CommandParams& params, int n) {
  if (HasArg(params, n) && params.args[n - 1].kind != Designation::kField)
    SetArgumentFromText(params, n, {});
}

}  // namespace zv
