// Tables and fields of the structure in the order of their names, pairs of them, and numbers kept
// for handles.
#pragma once

#include <cstdint>

#include "toolbox/containers/array.h"

namespace zv {

// The numbers of a table's fields.
class AFieldNumberArray : public VWordArray {
 public:
  AFieldNumberArray() : VWordArray(1, kSortedArray) {}
  void SetTable(int16_t table);  // lists all of its fields
  int32_t Compare(const int16_t& a, const int16_t& b) const override;

 private:
  int16_t fTable = 1;
};

// The numbers of tables.
class AFileNumberArray : public VWordArray {
 public:
  AFileNumberArray() : VWordArray(1, kSortedArray) {}
  void FillAll();
  int32_t Compare(const int16_t& a, const int16_t& b) const override;
};

struct FieldDesc {
  int16_t table, field;
  auto operator<=>(const FieldDesc&) const = default;
};

class AFieldDescArray : public VArrayOf<FieldDesc> {
 public:
  using VArrayOf::VArrayOf;
  int32_t AddField(int16_t table, int16_t field) { return Add({table, field}); }
};

// A number for each of some handles.
struct RegisteredHandle {
  Handle handle;
  int16_t value;
};

class AHandleRegistrator : public VArrayOf<RegisteredHandle> {
 public:
  AHandleRegistrator() : VArrayOf(5, kSortedArray) {}

  void Register(int16_t value, Handle handle);  // a handle keeps its first value
  bool IsRegistered(Handle handle, int16_t* value = nullptr) const;
  int16_t Unregister(Handle handle);  // its value; 0 when it had none
  int32_t Compare(const RegisteredHandle& a, const RegisteredHandle& b) const override;
};

}  // namespace zv
