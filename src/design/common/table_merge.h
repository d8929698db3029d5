// Taking back one change of a table that others have changed since.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace zv {

// A table of entries of one size behind a head. When a change of one entry is taken back, what
// others have changed beside it stays.
struct TableShape {
  int32_t head = 0, entry = 0;  // bytes. Entry 0: it is one piece
  // Bytes at the start of an entry with its name, the length among them, which no other entry may
  // have. 0: they have none.
  int32_t nameRoom = 0;
  // Entries are known by their places. What is taken out leaves a gap of 255s, and the place is
  // never given again.
  bool isByPlace = false;
  // Where in an entry the number stands that stays its own. The words of the head behind the first
  // one then name entries by their places, from 1. 0: all of them count entries.
  int32_t id = 0;
};

// The table with the change from `after` back to `before` undone, whatever others have changed
// beside it. Nothing: they have changed the same entries.
std::optional<std::string> MergeTable(std::string_view current, std::string_view after,
                                      std::string_view before, TableShape shape);
// Whether an entry that `merged` has brought back has the name of another one.
bool HasNameTwice(std::string_view merged, std::string_view current, TableShape shape);

}  // namespace zv
