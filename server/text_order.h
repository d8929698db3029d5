#pragma once

// How texts of the database compare: letters count, case and accents don't.

#include <string>
#include <string_view>
#include <vector>

namespace zv::server {

constexpr char kWildcard = '@';

// A byte string that sorts as the text does; equal ones mean equal texts.
std::string TextKey(std::string_view text);

// Changes with the language that the order follows: keys that were stored in another one are void.
std::string TextOrderName();

// A text in which the wildcard stands for any run of characters.
class TextPattern {
 public:
  explicit TextPattern(std::string_view pattern);

  bool Matches(std::string_view text) const;
  // What every matching text begins with, as a key.
  const std::string& Beginning() const { return fParts.front(); }
  // Nothing but a beginning or a whole text is asked for.
  bool IsBeginning() const {
    return fParts.size() == 1 || (fParts.size() == 2 && fParts[1].empty());
  }

 private:
  std::vector<std::string> fParts;  // the keys between the wildcards
};

}  // namespace zv::server
