#include "lang/commands/argument_text.h"

#include <algorithm>

#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/string.h"
#include "toolbox/core/value_text.h"
#include "xml/soap/xsd_values.h"

namespace zv {
namespace {

// "2004-03-15", alone or before a time, whatever order the user writes dates in.
DateRecord DateOfText(std::string_view text) {
  const bool isXsdDate = text.find_first_not_of("0123456789") == 4 && text[4] == '-';
  if (!isXsdDate) return ParseDate(text);
  DateRecord date{};
  ParseXsdDate(text, date);
  return date;
}

// False: texts don't become values of the type.
bool SetValueOfType(std::string_view text, uint8_t type, OwnedValue& value) {
  const PView start = text.substr(0, 255);
  switch (type) {
    case kZvReal: value.real = ParseReal(StoredNumberForUser(start)); break;
    case kZvDate: value.date = DateOfText(start); break;
    case kZvBoolean: value.boolean = ParseBooleanText(start); break;
    case kZvInteger: value.integer = static_cast<int16_t>(VText(start).GetLong()); break;
    case kZvLongint: value.longint = VText(start).GetLong(); break;
    case kZvInteger64: value.integer64 = VText(start).GetLong64(); break;
    case kZvTime: ParseTime(start, value.time); break;
    case kZvAlpha:
    case kZvText:
    case kZvString: SetValueFromText(text, value); return true;
    default: return false;
  }
  value.type = type;
  return true;
}

}  // namespace

std::string GetArgumentText(const CommandParams& params, int n) {
  return ValueToText(GetArgumentValue(params, n));
}

OwnedHandle GetArgumentTextHandle(const CommandParams& params, int n) {
  const std::string text = GetArgumentText(params, n);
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
      VText lower(text);
      lower.ToLower();
      lower.ToPString(text);
      break;
    }
    default: return {};
  }
  return std::string(text.View());
}

void SetArgumentFromText(const CommandParams& params, int n, std::string_view text) {
  const uint8_t type = GetArgumentType(params, n);
  const bool isField = HasArg(params, n) && params.args[n - 1].kind == Designation::kField;
  const bool becomesText =
      type == kZvAlpha || type == kZvText || type == kZvString || type == kZvUndefined;
  if (type == kZvBlob) {
    if (OwnedHandle bytes{NewHandleOf(text.data(), text.size())})
      AssignBlobToArgument(params, n, std::move(bytes));
  } else if (becomesText && !isField) {
    SetVariableArgumentString(params, n, text);
  } else if (OwnedValue value; SetValueOfType(text, type, value)) {
    SetArgumentValue(params, n, std::move(value));
  }
}

}  // namespace zv
