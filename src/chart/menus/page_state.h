// What the items of menus go by: worked out once, then asked for each item.
#pragma once

#include <cstdint>
#include <optional>

#include "chart/document/objects/common_looks.h"
#include "chart/editor/chart_area.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {

struct PageState {
  explicit PageState(ChartArea& shown);

  ChartArea& area;
  ChartDocument& page;
  const TextEditing* text;         // null: nobody writes
  const ChartObjectList selected;  // empty while somebody writes in a new text
  const ChartRecord* chart;        // of the only selected object; null: it is none
  const bool isEditable;

  // Of the text that is written, the selection, or what is drawn next.
  CommonLook GetLook(Look look) const;
};

// One item that does something.
struct PageItem {
  int32_t command;
  bool (*isPossible)(const PageState& state);
  void (*run)(ChartArea& area);  // which may be gone afterwards
  bool (*isMarked)(const PageState& state) = nullptr;
  bool (*shows)(const PageState& state) = nullptr;  // null: always
};

}  // namespace zv
