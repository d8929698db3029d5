// How dialogs let the user see what they do to a chart.
#pragma once

#include <functional>

#include "platform/base/types.h"

namespace zv {

struct ShowChart {
  template <class Show>
  ShowChart(Show function, const Rect& onScreen = {}) : show(function), place(onScreen) {}
  void operator()() const {
    if (show) show();
  }

  std::function<void()> show;  // as it is now
  Rect place;                  // of the chart; dialogs stand beside it. Empty: nowhere
};

}  // namespace zv
