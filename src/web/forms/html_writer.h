// Writes tags. Texts and values of attributes are in the program's set of characters, and escaped.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

namespace zv {

class HtmlWriter {
 public:
  HtmlWriter& Open(std::string_view tag);  // up to its attributes
  HtmlWriter& Attribute(std::string_view name, std::string_view value);
  HtmlWriter& Attribute(std::string_view name, int32_t number);
  HtmlWriter& Attribute(std::string_view name, const std::string& value) {
    return Attribute(name, std::string_view(value));
  }
  HtmlWriter& Mark(std::string_view name, bool isSet);  // an attribute without a value
  HtmlWriter& Close();                                  // the tag

  HtmlWriter& Raw(std::string_view html);
  HtmlWriter& Line(std::string_view html) { return Raw(html).Raw("\r\n"); }
  enum class Lines : bool { kAsTheyAre, kBroken };  // by tags
  HtmlWriter& Text(std::string_view text, Lines lines = Lines::kBroken);

  const std::string& Html() const { return fHtml; }
  std::string Take() { return std::exchange(fHtml, {}); }

 private:
  std::string fHtml;
};

}  // namespace zv
