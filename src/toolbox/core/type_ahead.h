// Finds a row by the first characters that are typed one after the other.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "toolbox/core/string.h"

namespace zv {

class TypeAhead {
 public:
  // After a pause the text begins anew. Answers all that counts as typed, in the Mac set.
  const std::string& Type(char key, uint32_t ticks);
  const std::string& GetText() const { return fText; }

  // Among rows from 1: the first one, by their texts, that begins like the typed text. `getText`
  // answers false for those that can't be chosen. 0: none.
  int32_t FindRow(int32_t count, const std::function<bool(int32_t row, VString& text)>& getText,
                  char key);

 private:
  std::string fText;
  uint32_t fLastKey = 0;
};

}  // namespace zv
