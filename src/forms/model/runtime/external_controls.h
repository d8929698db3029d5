// Controls of the platform that other rooms put on the pages of a form.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/ui/ui_types.h"

namespace zv {

class ExternalControls {
 public:
  void Add(ControlRef control, int16_t page) { fControls.push_back({control, page}); }
  void Draw(int32_t page) const;  // in the current port, those that are visible
  void Clear() { fControls.clear(); }

 private:
  struct Entry {
    ControlRef control;
    int16_t page;
  };
  std::vector<Entry> fControls;
};

}  // namespace zv
