// Short texts with styles as comments hold them: 8-bit characters of the Mac set.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/text_edit.h"

namespace zv {

struct StyledMacText {
  static constexpr size_t kLongest = 32700;

  std::string text;
  std::vector<StyleScrapElement> styles;  // each from its start on; none: the usual one

  bool operator==(const StyledMacText& other) const {
    return text == other.text && PackStyles() == other.PackStyles();
  }
  std::string PackStyles() const;  // 'styl'
};

std::vector<StyleScrapElement> ReadStyles(std::string_view packed);  // 'styl'; none: unsound

// What comments and the clipboard's 'ZvHE' hold. None: it is no such text, or damaged.
std::optional<StyledMacText> ReadStyledText(std::string_view stored);
// As comments are stored.
std::string PackStyledText(const StyledMacText& text);

}  // namespace zv
