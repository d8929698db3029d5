// Where a text stands in the methods of the database. Their texts are kept once somebody has
// searched, and follow what is stored.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace zv {

struct CodePlace {
  int16_t code = 0;  // id of the 'CCZv'
  int32_t line = 0;  // from 1
  std::string text;  // of the line, without the spaces before it. Mac characters
};

enum class SearchFor : bool {
  kText,  // wherever it stands
  kName,  // not inside a longer one
};
// In any case, by methods and lines. Each line stands there once. `most`: no more than so many.
std::vector<CodePlace> FindInCode(std::string_view text, SearchFor what = SearchFor::kText,
                                  size_t most = SIZE_MAX);

// As texts are compared here: in upper case, without accents. Each character stays where it is.
std::string FoldForSearch(std::string_view text);

void FollowCode();  // when the design process begins
void ForgetCode();  // when it ends

}  // namespace zv
