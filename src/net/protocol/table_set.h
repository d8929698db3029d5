// Tables by their numbers, as requests carry them.
#pragma once

#include <cstdint>

namespace zv {

constexpr int16_t kMaxTables = 255;

// 256 bits, that of the highest number first.
struct TableSet {
  uint8_t bytes[32] = {};

  bool Has(int16_t table) const {
    return IsNumber(table) && bytes[31 - table / 8] >> table % 8 & 1;
  }
  void Add(int16_t table) {
    if (IsNumber(table)) bytes[31 - table / 8] |= 1 << table % 8;
  }
  void Remove(int16_t table) {
    if (IsNumber(table)) bytes[31 - table / 8] &= ~(1 << table % 8);
  }
  bool operator==(const TableSet&) const = default;

 private:
  static constexpr bool IsNumber(int16_t table) { return table >= 0 && table <= kMaxTables; }
};
static_assert(sizeof(TableSet) == 32);

}  // namespace zv
