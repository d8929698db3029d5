// Numbered lists in which item n reads "list.n".
#pragma once

#include <string>

#include "tests/toolbox/core/test_resources.h"

namespace zv {

inline void AddNumberedTexts(std::initializer_list<int16_t> lists, int items = 130) {
  OpenTestResources();
  for (const int16_t list : lists) {
    std::vector<std::string> texts;
    for (int i = 1; i <= items; ++i)
      texts.push_back(std::to_string(list) + '.' + std::to_string(i));
    AddStringList(list, {texts.begin(), texts.end()});
  }
}

}  // namespace zv
