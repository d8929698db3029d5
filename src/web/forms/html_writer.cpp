/*
 * Appends HTML to one string, and each call returns the writer so that calls can be chained.
 * Attribute values pass through the same escaping as text, while tag names, attribute names and
 * Raw strings go in as they are.
 */
#include "web/forms/html_writer.h"

#include <algorithm>

#include "web/server/web_text.h"

namespace zv {

HtmlWriter& HtmlWriter::Open(std::string_view tag) { return Raw("<").Raw(tag); }

HtmlWriter& HtmlWriter::Attribute(std::string_view name, std::string_view value) {
  return Raw(" ").Raw(name).Raw("=\"").Text(value, Lines::kAsTheyAre).Raw("\"");
}

HtmlWriter& HtmlWriter::Attribute(std::string_view name, int32_t number) {
  return Attribute(name, std::to_string(number));
}

HtmlWriter& HtmlWriter::Mark(std::string_view name, bool isSet) {
  return isSet ? Raw(" ").Raw(name) : *this;
}

HtmlWriter& HtmlWriter::Close() { return Raw(">"); }

HtmlWriter& HtmlWriter::Raw(std::string_view html) {
  fHtml += html;
  return *this;
}

// A carriage return ends a line, and a line feed right after it belongs to it: "a\r\nb" gives one
// break, not two.
HtmlWriter& HtmlWriter::Text(std::string_view text, Lines lines) {
  for (;;) {
    const size_t end = std::min(text.find('\r'), text.size());
    fHtml += WebEscapeHtml(text.substr(0, end));
    if (end == text.size()) return *this;
    fHtml += lines == Lines::kBroken ? "<BR>\r\n" : "\r\n";
    text.remove_prefix(end + 1);
    if (text.starts_with('\n')) text.remove_prefix(1);
  }
}

}  // namespace zv
