/*
 * Turns values of the language into bytes and back, and hands received values to a command's
 * arguments. BytesOfValue and ReadValueBytes mirror each other type by type, so a change to one
 * layout must be made in both. The type itself is not among the bytes, so the reader must be told
 * it. An undefined type marks a value that couldn't be read.
 */
#include "lang/commands/value_stream.h"

#include "lang/interp/process/array_element.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/target_args.h"
#include "net/link/process_status.h"
#include "platform/base/bytes.h"

namespace zv {
namespace {

OwnedValue BytesValue(uint8_t type, std::string_view bytes) {
  OwnedValue value;
  const Handle data = bytes.empty() ? nullptr : NewHandleOf(bytes.data(), bytes.size());
  // Out of memory: the type stays undefined, which ReadValueBytes takes as failure. Empty bytes
  // are no failure and give a typed value without a handle.
  if (!bytes.empty() && !data) return value;
  value.type = type;
  value.bytes = {static_cast<int32_t>(bytes.size()), data};
  return value;
}

OwnedValue StringValue(std::string_view bytes) {
  ByteReader reader(bytes);
  // The layout is a 16-bit capacity, a length byte and the characters: "Hi" in a string of
  // capacity 80 takes 2 + 1 + 2 = 5 bytes. Missing bytes or a capacity outside 1 to 255 leave the
  // value undefined.
  const int16_t capacity = reader.S16();
  const std::string_view text = reader.Bytes(reader.U8());
  OwnedValue value;
  if (!reader.Ok() || capacity < 1 || capacity > 255) return value;
  value.type = kZvString;
  value.string.capacity = capacity;
  SetValueFromText(text, value);
  return value;
}

bool IsNumber(uint8_t type) { return type == kZvReal || type == kZvLongint || type == kZvTime; }
bool IsText(uint8_t type) { return type == kZvText || type == kZvString; }

}  // namespace

std::string BytesOfValue(const TypedValue& value) {
  ByteWriter bytes;
  switch (value.type) {
    case kZvReal: {
      uint8_t extended[10];
      ZvExtendedFromReal(extended, value.real);
      bytes.Bytes(extended, sizeof extended);
      break;
    }
    // Stored without a length, so whoever passes the bytes on has to keep track of where they end.
    case kZvText: return std::string(ValueText(value));
    case kZvDate:
      for (const int16_t part : {value.date.day, value.date.month, value.date.year})
        bytes.U16(static_cast<uint16_t>(part));
      break;
    case kZvBoolean: bytes.U8(value.boolean); break;
    case kZvLongint:
    case kZvTime: bytes.U32(static_cast<uint32_t>(value.longint)); break;
    case kZvString:
      bytes.U16(static_cast<uint16_t>(value.string.capacity));
      bytes.PString(ValueText(value));
      break;
    case kZvPicture:
    case kZvBlob:
      // Without a handle the case falls out of the switch and gives an empty string, which
      // BytesValue reads back as an empty value.
      if (const Handle data = value.bytes.data)
        return {*data, static_cast<size_t>(GetHandleSize(data))};
  }
  return std::string(bytes.View());
}

bool ReadValueBytes(uint8_t type, std::string_view bytes, OwnedValue& value) {
  value = {};
  ByteReader reader(bytes);
  switch (type) {
    case kZvReal: {
      const std::string_view extended = reader.Bytes(10);
      // Tested before the conversion, which reads all ten bytes whether or not they are there.
      if (reader.Ok())
        value.real = ZvRealFromExtended(reinterpret_cast<const uint8_t*>(extended.data()));
      break;
    }
    case kZvText: SetValueFromText(bytes, value); return true;
    case kZvDate:
      for (int16_t* part : {&value.date.day, &value.date.month, &value.date.year})
        *part = reader.S16();
      break;
    case kZvBoolean: value.boolean = reader.U8(); break;
    case kZvLongint:
    case kZvTime: value.longint = reader.S32(); break;
    case kZvString: value = StringValue(bytes); return value.type == type;
    case kZvPicture:
    case kZvBlob: value = BytesValue(type, bytes); return value.type == type;
    default: return false;
  }
  // The type is set last and only if no byte was missing, so a value that was cut short stays
  // undefined. Bytes left over are not an error.
  if (reader.Ok()) value.type = type;
  return reader.Ok();
}

bool HaveStoredBytes(const CommandParams& params, int first) {
  for (int n = first; n <= params.Count(); ++n) {
    const uint8_t type = GetArgumentType(params, n);
    // An undefined variable is accepted, since it has no type yet and can take that of the
    // received value.
    if (type == kZvUndefined || HasStoredBytes(type)) continue;
    RaiseError(params, kWrongArgumentError);
    return false;
  }
  return true;
}

bool TakeReceivedValue(const CommandParams& params, int n, OwnedValue value) {
  TypedValue* target = ArgTarget(params, n, TargetUse::kChange);
  const uint8_t type = target ? target->type : uint8_t{kZvUndefined};  // elements see to themselves
  // An undefined value takes the argument's own type, so it passes the comparison below and
  // doesn't end as a type error.
  if (value.type == kZvUndefined && !IsArrayType(type)) value.type = GetArgumentType(params, n);
  if (type == kZvUndefined || type == value.type) {
    if (type == kZvString) {
      // Only the text is taken over, so the target keeps its own capacity: a string of 20 stays
      // one of 20 even if the value came with 80.
      SetValueFromText(ValueText(value), *target);
    } else {
      SetArgumentValue(params, n, std::move(value));
    }
    return PendingRuntimeError() == 0;
  }
  // Types may differ only within numbers (real, longint, time) or within texts. A longint can go
  // into a real, but a text for a date raises the error, as does a conversion that fails.
  const bool converts =
      (IsNumber(type) && IsNumber(value.type)) || (IsText(type) && IsText(value.type));
  if (converts && ConvertValue(value, *target, BooleanNumbers::kKeptApart)) return true;
  RaiseError(params, kElementTypeError);
  return false;
}

}  // namespace zv
