// The bytes of values in documents and on serial ports. What stands around them, a type and mostly
// a length, is each reader's own.
#pragma once

#include <string>

#include "lang/values/value_ops.h"

namespace zv {

// Numbers are big-endian, reals extended. Of a string: its capacity, then the text behind its
// length byte. Values of other types than the ones below have no bytes.
constexpr bool HasStoredBytes(uint8_t type) {
  switch (type) {
    case kZvReal:
    case kZvText:
    case kZvDate:
    case kZvBoolean:
    case kZvLongint:
    case kZvTime:
    case kZvPicture:
    case kZvString:
    case kZvBlob: return true;
    default: return false;
  }
}
std::string BytesOfValue(const TypedValue& value);
// False: the type has no bytes, they are too few, or there is no memory. The value is undefined
// then.
bool ReadValueBytes(uint8_t type, std::string_view bytes, OwnedValue& value);

struct CommandParams;

// Whether the arguments from this one on have bytes, or no value. Else one of them would be missing
// where they are read: that is an error of the statement.
bool HaveStoredBytes(const CommandParams& params, int first);

// A received value goes into a variable. One that has a type keeps it: what can't be converted is
// an error of the statement and changes nothing. False: so it was. An undefined value empties it,
// so that nobody takes what came before for what came now.
bool TakeReceivedValue(const CommandParams& params, int n, OwnedValue value);

}  // namespace zv
