// What a part of an expression has come to. It owns nothing and fits into two registers: numbers
// and booleans are in it, all else lies in a variable, a literal or a temporary of the running
// frame.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <string_view>

#include "lang/interp/run/binary_operators.h"
#include "platform/base/text_memory.h"

namespace zv {

// As ValueText has them.
inline std::string_view CharactersOf(const ZvText& text) {
  if (!text.characters || text.length <= 0) return {};
  return BytesOfHandle(text.characters).substr(0, static_cast<size_t>(text.length));
}

class Operand {
 public:
  static Operand Real(double real) { return {real, kReal}; }
  static Operand Longint(int32_t number) { return {static_cast<double>(number), kLong}; }
  static Operand Boolean(bool boolean) { return {0, boolean ? kTrue : kFalse}; }
  static Operand Undefined() { return {0, kUndefined}; }
  // Of somebody else's value, and good until other code runs; see MethodFrame::Keep.
  static Operand Borrow(const TypedValue& value) { return Of(value, kBorrowed); }
  static Operand BorrowText(const ZvText& text);
  // Of a value that whoever uses the operand may take over.
  static Operand Temporary(OwnedValue& value) { return Of(value, kTemporary); }

  bool IsReal() const { return fKind == kReal; }
  bool IsNumber() const { return fKind <= kLong; }  // one of these two
  bool IsBoolean() const { return fKind == kFalse || fKind == kTrue; }
  bool IsText() const {  // not a string
    return fKind == kBorrowedText || (!IsPlain() && Value().type == kZvText);
  }
  bool IsPlain() const { return fKind <= kUndefined; }  // the operand is all there is to it
  bool IsBorrowed() const { return fKind >= kBorrowed; }

  double Number() const { return fNumber; }
  bool Holds() const { return fKind == kTrue; }  // of a boolean
  ZvText Text() const {
    if (fKind != kBorrowedText) return {Value().text.length, Value().text.characters};
    return {static_cast<int16_t>(Bits() >> 32), reinterpret_cast<Handle>(Bits() & UINT32_MAX)};
  }
  std::string_view Characters() const { return CharactersOf(Text()); }

  // Both share the memory then. What the target held is not released.
  void ShareWith(TypedValue& target) const;
  // The target, which is undefined, has memory of its own then.
  void MoveTo(OwnedValue& target) const { IsPlain() ? ShareWith(target) : MoveMemoryTo(target); }
  OwnedValue Take() const;

 private:
  enum Kind : uint64_t {
    kReal,
    kLong,
    kFalse,
    kTrue,
    kUndefined,
    kTemporary,
    kBorrowed,
    kBorrowedText
  };

  Operand(double number, Kind kind) : fNumber(number), fKind(kind) {}
  static Operand OfBits(uint64_t bits, Kind kind) { return {std::bit_cast<double>(bits), kind}; }
  uint64_t Bits() const { return std::bit_cast<uint64_t>(fNumber); }
  static Operand Of(const TypedValue& value, Kind kind);
  TypedValue& Value() const { return *reinterpret_cast<TypedValue*>(Bits()); }
  void MoveMemoryTo(OwnedValue& target) const;

  double fNumber;  // or the bits of an address
  Kind fKind;
};

// An operand where a value is asked for.
struct OperandValue : TypedValue {
  explicit OperandValue(Operand operand) { operand.ShareWith(*this); }
};

// Puts characters behind the first `kept` ones of a text, in the memory that it has already.
// False: that can't be done, and nothing has changed.
bool WriteInPlace(TypedValue& target, int32_t kept, std::string_view characters);
// The same with a text that has to be copied anyway.
bool OverwriteText(TypedValue& target, Operand value);

inline bool WriteInPlace(TypedValue& target, int32_t kept, std::string_view characters) {
  ZvText& text = target.text;
  if (target.type != kZvText || !text.characters || characters.data() == *text.characters)
    return false;
  const auto count = static_cast<int32_t>(characters.size()), length = kept + count;
  if (length > kMaxCombinedText || !WriteHandleEnd(text.characters, kept, characters.data(), count))
    return false;
  text.length = static_cast<int16_t>(length);
  return true;
}

inline bool OverwriteText(TypedValue& target, Operand value) {
  return value.IsBorrowed() && value.IsText() && WriteInPlace(target, 0, value.Characters());
}

inline Operand Operand::Of(const TypedValue& value, Kind kind) {
  if (value.type == kZvReal) [[likely]]
    return Real(value.real);
  if (value.type == kZvLongint) return Longint(value.longint);
  if (value.type == kZvBoolean) return Boolean(value.boolean);
  return OfBits(reinterpret_cast<uintptr_t>(&value), kind);
}

// The array may move, so the operand holds the handle, whose address has 31 bits, and the length.
inline Operand Operand::BorrowText(const ZvText& text) {
  const uint64_t length = static_cast<uint16_t>(text.length);
  return OfBits(length << 32 | reinterpret_cast<uintptr_t>(text.characters), kBorrowedText);
}

inline void Operand::ShareWith(TypedValue& target) const {
  if (fKind == kReal) [[likely]] {
    target.type = kZvReal;
    target.real = Number();
  } else if (fKind == kLong) {
    target.type = kZvLongint;
    target.longint = static_cast<int32_t>(Number());
  } else if (IsBoolean()) {
    target.type = kZvBoolean;
    target.boolean = Holds();
  } else if (fKind == kUndefined) {
    target.type = kZvUndefined;
    target.declared = {};
  } else if (IsText()) {
    target.type = kZvText;
    target.text = Text();
  } else {
    CopyValue(Value(), target);
  }
}

}  // namespace zv
