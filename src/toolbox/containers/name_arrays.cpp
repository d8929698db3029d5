/*
 * Sorts table and field numbers by name, and numbers kept for handles by handle. The name arrays
 * store no names: filling writes 1 up to the count, and sorting then has Compare look both names
 * up in the structure.
 */
#include "toolbox/containers/name_arrays.h"

#include <numeric>

#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

int32_t CompareNames(PView a, PView b) {
  const TextOrder order = CompareTexts(a, b);
  return order == kFirstTextBefore ? -1 : order;
}

void FillWithNumbers(VWordArray& numbers, int16_t count) {
  numbers.Clear();
  if (numbers.AddElements(count) >= 0) std::iota(numbers.begin(), numbers.end(), int16_t{1});
  numbers.Sort();
}

}  // namespace

void AFieldNumberArray::SetTable(int16_t table) {
  // Must be set before filling, because the sort calls Compare, which looks the names up in this
  // table.
  fTable = table;
  FillWithNumbers(*this, gStructure.FieldCount(table));
}

int32_t AFieldNumberArray::Compare(const int16_t& a, const int16_t& b) const {
  return CompareNames(gStructure.FieldName(fTable, a), gStructure.FieldName(fTable, b));
}

void AFileNumberArray::FillAll() { FillWithNumbers(*this, gStructure.TableCount()); }

int32_t AFileNumberArray::Compare(const int16_t& a, const int16_t& b) const {
  return CompareNames(gStructure.TableName(a), gStructure.TableName(b));
}

void AHandleRegistrator::Register(int16_t value, Handle handle) {
  if (handle && !IsRegistered(handle)) Add({handle, value});
}

bool AHandleRegistrator::IsRegistered(Handle handle, int16_t* value) const {
  // The 0 only completes the record: Compare looks at the handles alone.
  const int32_t index = Find({handle, 0});
  if (index >= 0 && value) *value = (*this)[index].value;
  return index >= 0;
}

int16_t AHandleRegistrator::Unregister(Handle handle) {
  const int32_t index = Find({handle, 0});
  const int16_t value = GetAt(index).value;
  DeleteAt(index);
  return value;
}

int32_t AHandleRegistrator::Compare(const RegisteredHandle& a, const RegisteredHandle& b) const {
  // Ascending: a lower handle in a gives 0 - 1 = -1, a higher one 1 - 0 = 1, the same one 0.
  return std::less<>()(b.handle, a.handle) - std::less<>()(a.handle, b.handle);
}

}  // namespace zv
