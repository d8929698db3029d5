#pragma once

// Words of a form's source that stand for stored numbers.

#include <cstdint>
#include <string_view>
#include <utility>

namespace zv {

template <class Number>
using NumberWord = std::pair<std::string_view, Number>;

constexpr NumberWord<int16_t> kAlignmentWords[] = {{"left", 8}, {"right", 9}, {"center", 11}};

constexpr NumberWord<int16_t> kBorderWords[] = {{"none", 0},   {"plain", 1},  {"dotted", 2},
                                                {"raised", 3}, {"sunken", 4}, {"double", 5},
                                                {"system", 6}};

constexpr NumberWord<int16_t> kLookWords[] = {{"1", 1}, {"2", 2}, {"3", 3},    {"4", 4},
                                              {"5", 5}, {"6", 6}, {"paper", 7}};

constexpr NumberWord<uint8_t> kActionWords[] = {{"cancel", 1},     {"accept", 2},
                                                {"nextpage", 8},   {"prevpage", 9},
                                                {"firstpage", 10}, {"lastpage", 11}};

constexpr NumberWord<uint8_t> kTypeWords[] = {{"alpha", 0},   {"real", 1}, {"text", 2},
                                              {"picture", 3}, {"date", 4}, {"boolean", 6},
                                              {"longint", 9}, {"time", 11}};

// How the records of a subform are printed: below each other, as many as its frame holds, or as
// many and then the record that it stands in once more, with the next ones.
constexpr NumberWord<uint8_t> kPrintingWords[] = {{"full", 0x40}, {"cut", 0x80}, {"again", 0x20}};

// How a picture stands in its frame. Without one it fills it, whatever becomes of its proportions.
constexpr NumberWord<char> kPictureWords[] = {
    {"centered", 1}, {"fit", 2}, {"corner", 4}, {"proportional", 6}, {"tiled", 7}};

constexpr NumberWord<uint8_t> kLineWords[] = {
    {"none", 0}, {"rows", 1}, {"columns", 2}, {"both", 3}};

constexpr NumberWord<uint16_t> kModifierWords[] = {
    {"cmd+", 0x0100}, {"shift+", 0x0200}, {"opt+", 0x0800}, {"ctrl+", 0x1000}};

// The character in the high byte, the code of the key in the low one.
constexpr NumberWord<uint16_t> kKeyWords[] = {
    {"esc", 0x1B35},  {"return", 0x0D24}, {"enter", 0x034C}, {"tab", 0x0930}, {"del", 0x0833},
    {"left", 0x1C7B}, {"up", 0x1E7E},     {"right", 0x1D7C}, {"down", 0x1F7D}};

}  // namespace zv
