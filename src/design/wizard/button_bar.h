// The row or column of buttons of a generated form.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "design/wizard/button_family.h"

namespace zv {

// Clockwise around the form: 1 to 3 above from the left, 4 to 6 at the right from the top, 7 to 9
// below from the right, 10 to 12 at the left from the bottom.
enum class BarSide : uint8_t { kNone, kTop, kRight, kBottom, kLeft };
constexpr BarSide SideOfBar(int16_t position) {
  return position < 1 || position > 12 ? BarSide::kNone : static_cast<BarSide>((position + 2) / 3);
}

struct ButtonBar {
  struct Button {
    int16_t action = 0;
    std::optional<PStr<63>> label;  // nothing: as the family names it

    bool operator==(const Button&) const = default;
  };
  int16_t family = 0;
  int16_t position = 7;
  std::vector<Button> buttons;

  BarSide Side() const { return buttons.empty() ? BarSide::kNone : SideOfBar(position); }
  bool IsHorizontal() const { return Side() == BarSide::kTop || Side() == BarSide::kBottom; }

  bool operator==(const ButtonBar&) const = default;
};

}  // namespace zv
