// Values of the language: what they own, copying and converting them.
//
// Texts, pictures, BLOBs, pointers and arrays own memory, which ClearValue releases. A value that
// has been copied with CopyValue shares it: only one of the two may be cleared. OwnedValue and
// DuplicateValue take care of that by themselves.
#pragma once

#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

constexpr int32_t kMaxTextLength = 32767;

constexpr bool IsArrayType(uint8_t type) {
  return (type >= kZvArray2D && type <= kZvBooleanArray) || type == kZvInteger64Array ||
         type == kZvBlobArray || type == kZvTimeArray;
}

// Releases what the value owns. It is undefined afterwards.
void ClearValue(TypedValue& value);
// For a new value, or one that has been given away: nothing is released.
inline void MakeUndefined(TypedValue& value) {
  value.type = kZvUndefined;
  value.flags = 0;
  value.array = {};  // whatever type it gets next, it owns nothing yet
}

// Both values hold the same memory then. What the target held is not released.
void CopyValue(const TypedValue& source, TypedValue& target);
// With copies of all that the source owns; the target is cleared first. Without memory for them it
// ends undefined, and LastError says why.
void DuplicateValue(const TypedValue& source, TypedValue& target);
// Into a target of the same type, whose memory is used again. False: the types or the storage
// differ, or this type has to be duplicated.
bool AssignValueInPlace(const TypedValue& source, TypedValue& target);

// The frequent types that own nothing and fit into the beginning of a value.
constexpr bool IsPlainType(uint8_t type) {
  return type == kZvUndefined || type == kZvReal || type == kZvBoolean || type == kZvLongint ||
         type == kZvTime || type == kZvDate;
}

// A value that releases what it owns.
class OwnedValue : public TypedValue {
 public:
  OwnedValue() { MakeUndefined(*this); }
  OwnedValue(OwnedValue&& other) noexcept : OwnedValue() { *this = std::move(other); }
  OwnedValue& operator=(OwnedValue&& other) noexcept {
    if (!IsPlainType(type) || !IsPlainType(other.type)) return MoveFrom(other);
    type = other.type;
    flags = other.flags;
    integer64 = other.integer64;
    if (this != &other) MakeUndefined(other);
    return *this;
  }
  ~OwnedValue() {
    if (!IsPlainType(type)) ClearValue(*this);
  }

  static OwnedValue CopyOf(const TypedValue& source);
  // The caller has the memory now.
  void GiveTo(TypedValue& target);

 private:
  OwnedValue& MoveFrom(OwnedValue& other);
};

// Whether booleans turn into numbers and back.
enum class BooleanNumbers : bool { kKeptApart, kConverted };
// Into the type that the target has already. False: the two don't convert, and nothing changed.
bool ConvertValue(const TypedValue& source, TypedValue& target, BooleanNumbers booleans);

// The number of a numeric value: reals are rounded. 0 for everything else.
int32_t ValueToLongint(const TypedValue& value);
double ValueToReal(const TypedValue& value);

// A string variable keeps its capacity and the text is cut. Any other value becomes a text; what it
// held is not released.
void SetValueFromPString(PView text, TypedValue& value);
void SetValueFromText(std::string_view text, TypedValue& value);  // the same with longer texts

// Characters of their own, at most kMaxTextLength. Empty when there is no memory for them.
ZvText NewText(std::string_view text);

// Of alphas, strings and texts. Good until the value changes; empty for other types.
std::string_view ValueText(const TypedValue& value);
PStr<80> GetValueText80(const TypedValue& value);
bool GetValueText255(const TypedValue& value, PStr<255>& text);  // false: it holds no text
OwnedHandle GetValueTextHandle(const TypedValue& value);         // null: there are no characters

// The variable's own handle is resized and receives the bytes. False: there is no memory for them.
bool ReplaceHandleContents(Handle source, Handle& variable);

}  // namespace zv
