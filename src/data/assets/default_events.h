// Which events the methods of new forms and of their objects get. Bit n stands for event n; stored
// are the low 32 bits first.
#pragma once

#include <cstdint>

namespace zv {

// Older stored forms keep no others.
constexpr uint64_t GetDefaultFormOptionBits() { return 0xFFFFF9C0'1EBD27FF; }

// For every type of object. The events of loading a form and of saving a record are left out on
// request.
constexpr uint64_t GetDefaultObjectOptionBits(bool withoutLoadAndSave) {
  constexpr uint64_t kLoadAndSave = 0xA;
  return 0x009801F0 | (withoutLoadAndSave ? 0 : kLoadAndSave);
}

}  // namespace zv
