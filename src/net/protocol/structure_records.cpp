/*
 * Tells the size and order of values by field type, and reads what a subtable field keeps in other
 * places than other fields do.
 */
#include "net/protocol/structure_records.h"

#include "zvvalue.h"

namespace zv {

int16_t FieldDataSize(uint8_t type) {
  switch (type) {
    case kAlphaField:
    case kBooleanField:
    case kIntegerField: return 2;
    case kLongintField:
    case kTimeField: return 4;
    case kDateField: return 6;
    case kSubtableField:
    case kInteger64Field: return 8;
    case kRealField: return 10;
    default: return 0;
  }
}

bool IsIndexableType(uint8_t type) {
  switch (type) {
    case kAlphaField:
    case kRealField:
    case kDateField:
    case kBooleanField:
    case kIntegerField:
    case kLongintField:
    case kTimeField:
    case kZvString:
    case kInteger64Field: return true;
    default: return false;
  }
}

// The attributes of a subtable field are half of an id, so its flag is the first byte of
// relatedDepth.
bool FieldRecord::IsInvisible() const {
  return IsSubtable() ? relatedDepth.b[0] != 0 : attributes & kFieldInvisible;
}

// The attributes are the high byte: 0x01 and 0x2C give 0x012C, which is 300.
int16_t FieldRecord::SubtableResource() const {
  return static_cast<int16_t>(attributes << 8 | relationFlags);
}

}  // namespace zv
