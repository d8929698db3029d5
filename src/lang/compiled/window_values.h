// Values of the language as compiled code has them, and as the rest of the program does. Both have
// memory of their own: reading and writing copy.
#pragma once

#include "lang/compiled/window_handles.h"
#include "lang/values/value_ops.h"

namespace zv {

// The beginning of each value. Strings go on behind it: see zvcode.h.
struct WindowValue {
  uint8_t type, flags;
  union {
    beF64 real;
    struct {
      be16 length;
      beu32 characters;
    } text;
    struct {
      be16 day, month, year;
    } date;
    struct {
      be32 size;
      beu32 data;
    } bytes;
    struct {
      be32 count;
      beu32 elements;
      be16 current;
    } array;
    struct {
      uint8_t array, kept;
      be16 slotSize;
    } declared;
    struct {
      be16 capacity;
      uint8_t length;
    } string;
    struct {
      be16 field, table, depth;
    } field;
    be16 integer;
    be32 longint;  // and times
    be64 integer64;
    beu32 pointer;
    uint8_t boolean;
    uint8_t payload[10];
  };
};
static_assert(sizeof(WindowValue) == 12);

// What a pointer leads to; the field lies in place of the scope and the name.
struct WindowPointer {
  uint8_t isVariable, scope;
  uint8_t name[32];
  be32 element, secondElement;
};
static_assert(sizeof(WindowPointer) == 42);

// Variables have no names in compiled code, but addresses.
class PointerTranslator {
 public:
  virtual void ToProgram(const WindowPointer& pointer, PointerRecord& translated) = 0;
  virtual void ToCode(const PointerRecord& pointer, WindowPointer& translated) = 0;

 protected:
  ~PointerTranslator() = default;
};

class WindowValues {
 public:
  WindowValues(WindowMemory& memory, PointerTranslator& pointers)
      : fMemory(memory), fHandles(memory), fPointers(pointers) {}

  // Null: the address is outside.
  WindowValue* At(WindowAddress address) const { return fMemory.RecordAt<WindowValue>(address); }
  // Bytes of the whole value, so that a string has room for its longest text.
  uint32_t SizeOf(WindowAddress address) const;

  // Undefined where nothing sensible stands.
  OwnedValue Read(WindowAddress address) const;
  ZvFieldReference FieldAt(WindowAddress address) const;  // field 0: none stands there
  // With the type of the new value; what was there is released. False: there is no room.
  bool Write(WindowAddress address, const TypedValue& value);
  // The type stays where it is one that compiled code has declared: numbers and texts convert.
  // False: the value doesn't fit, or there is no room; nothing has changed.
  bool Assign(WindowAddress address, const TypedValue& value);
  void Release(WindowAddress address);  // what it owns; it is empty afterwards
  // As a new variable of the type: 0, no text, an array without elements.
  void Clear(WindowAddress address);

  // Elements count from 0 as elsewhere; `second` chooses in a row. Undefined, or false, where there
  // is no such element, or it takes no such value.
  OwnedValue ReadElement(WindowAddress array, int32_t index, int32_t second) const;
  bool WriteElement(WindowAddress array, int32_t index, int32_t second, const TypedValue& value);
  // 0: it isn't there.
  WindowAddress RowAt(WindowAddress array, int32_t index) const;
  bool HasElement(WindowAddress array, int32_t index) const;

  // Texts and strings.
  std::string_view Characters(WindowAddress address) const;
  // A string keeps its capacity: false when the text was cut.
  bool SetCharacters(WindowAddress address, std::string_view text);

  // What values between the two addresses own, and nobody will release.
  void ReleaseHeldBetween(WindowAddress first, WindowAddress end);

  WindowHandles& Handles() { return fHandles; }
  WindowMemory& Memory() const { return fMemory; }

 private:
  void ReadInto(const WindowValue& from, TypedValue& value) const;
  void ReadArray(const WindowValue& from, TypedValue& value) const;
  void ReadElements(std::span<const char> bytes, TypedValue& array) const;
  void ReadPlainValue(const WindowValue& from, TypedValue& value) const;
  Handle CopyOf(WindowAddress handle, uint32_t length) const;
  bool WriteInto(WindowValue& to, WindowAddress address, const TypedValue& value);
  bool WriteArray(WindowValue& to, WindowAddress address, const TypedValue& value);
  // From the first one in the block, or from another.
  bool WriteElements(WindowAddress block, const TypedValue& array, int32_t first = 0);
  bool WriteBytes(beu32& handle, WindowAddress holder, std::string_view bytes);
  int16_t SlotSizeOf(const WindowValue& array) const;
  void ReleaseValue(WindowValue& value);
  void ReleaseElements(const WindowValue& array);

  WindowMemory& fMemory;
  WindowHandles fHandles;
  PointerTranslator& fPointers;
};

}  // namespace zv
