/*
 * Gives any address a number of 32 bits and finds the address again. Addresses in the two ranges
 * of StandsForItself pass through as numbers; every other one gets the next entry of a table that
 * both functions share. Entries are never removed, so a number stays with its address for the
 * whole run, even when the object there is gone.
 */
#include "platform/base/types.h"

#include <unordered_map>
#include <vector>

namespace zv {
namespace {

constexpr intptr_t kSmallNumbers = 0x10000;
constexpr intptr_t kLowArenas = 0x40000000, kLowArenasEnd = 0x7F000000;
constexpr int32_t kFirstTableRef = 0x20000000, kTableRefStep = 4;

bool StandsForItself(intptr_t address) {
  return (address >= -kSmallNumbers && address < kSmallNumbers) ||
         (address >= kLowArenas && address < kLowArenasEnd);
}

struct AddressTable {
  std::unordered_map<const void*, int32_t> refs;
  std::vector<const void*> addresses;
};

// Never destroyed: objects may still be freed by static destructors.
AddressTable& Table() {
  static auto& table = *new AddressTable;
  return table;
}

}  // namespace

int32_t AddrToRef(const void* address) {
  const auto number = reinterpret_cast<intptr_t>(address);
  if (StandsForItself(number)) return static_cast<int32_t>(number);
  AddressTable& table = Table();
  // The entry at index n has the number 0x20000000 + 4n: the second address gets 0x20000004, and
  // RefToAddr divides the offset 4 by 4 to find index 1 again.
  const auto next = kFirstTableRef + kTableRefStep * static_cast<int32_t>(table.addresses.size());
  const auto [entry, isNew] = table.refs.try_emplace(address, next);
  if (isNew) table.addresses.push_back(address);
  return entry->second;
}

void* RefToAddr(int32_t ref) {
  if (StandsForItself(ref)) return reinterpret_cast<void*>(static_cast<intptr_t>(ref));
  const int32_t offset = ref - kFirstTableRef;
  const auto& addresses = Table().addresses;
  if (offset < 0 || offset % kTableRefStep != 0) return nullptr;
  const auto index = static_cast<size_t>(offset / kTableRefStep);
  return index < addresses.size() ? const_cast<void*>(addresses[index]) : nullptr;
}

}  // namespace zv
