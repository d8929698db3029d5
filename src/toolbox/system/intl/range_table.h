// Tables of characters as resources hold them: ascending ranges from a first to a last character.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/types.h"

namespace zv {

class RangeTable {
 public:
  RangeTable() = default;
  // A 16-bit count, then the ranges, each with a number for every character or without any. A
  // range that isn't there wholly or doesn't lie behind the one before it ends the table.
  RangeTable(ByteReader& stored, bool withNumbers);

  bool Contains(UniChar character) const { return Find(character) != nullptr; }
  // What stands for a character; the character itself when no range has it.
  uint16_t NumberOf(UniChar character) const {
    const Range* range = Find(character);
    return range ? fNumbers[range->numbersAt + character - range->first] : character;
  }

  // Calls each (character, number).
  template <class Each>
  void ForEach(Each each) const {
    for (const Range& range : fRanges) {
      for (uint32_t character = range.first; character <= range.last; ++character)
        each(static_cast<UniChar>(character), fNumbers[range.numbersAt + character - range.first]);
    }
  }

 private:
  struct Range {
    UniChar first, last;
    uint32_t numbersAt;
  };
  const Range* Find(UniChar character) const;  // null: in none

  std::vector<Range> fRanges;
  std::vector<uint16_t> fNumbers;
};

}  // namespace zv
