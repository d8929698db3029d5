// Runs compiled methods: a processor of its own, which reaches nothing but the window.
#pragma once

#include <array>
#include <cstdint>

#include "lang/compiled/power_code.h"

namespace zv {

// Fields of the condition register hold these.
enum PowerCondition : uint8_t { kIsLess = 8, kIsGreater = 4, kIsEqual = 2, kIsUnordered = 1 };

struct PowerRegisters {
  std::array<uint32_t, 33> general{};  // the last one stays 0
  std::array<double, 32> real{};
  std::array<uint8_t, 8> conditions{};
  uint32_t link = 0, count = 0;
  bool carry = false;
  uint8_t flags = 0;  // what else the status register has: kIsUnordered is copied by comparisons

  uint32_t& StackPointer() { return general[1]; }
};

enum class PowerStop : uint8_t {
  kLeft,        // a jump to where no code is: `address` is a routine, or nothing
  kLookAround,  // it has run for a while, and goes on at `address`
  kBadAddress,  // of memory that isn't there
  kUnknown,     // no instruction
  kStackIsFull,
};

class PowerMachine {
 public:
  PowerMachine(const PowerProgram& program, const WindowMemory& memory)
      : fProgram(program), fMemory(memory) {}

  PowerStop Run(WindowAddress address);

  PowerRegisters registers;
  WindowAddress address = 0;     // where it has stopped
  WindowAddress stackLimit = 0;  // frames begin above it
  int32_t jumpsLeft = kJumpsBetweenLooks;

  static constexpr int32_t kJumpsBetweenLooks = 2'000'000;

 private:
  const PowerProgram& fProgram;
  const WindowMemory& fMemory;
};

}  // namespace zv
