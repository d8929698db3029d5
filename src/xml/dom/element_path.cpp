/*
 * Checks names against the rules of XML 1.0, and paths segment by segment with that same check.
 */
#include "xml/dom/element_path.h"

#include <xercesc/util/XMLChar.hpp>

#include "toolbox/core/value_text.h"
#include "xml/dom/xml_text.h"

namespace zv {

bool IsXmlNameString(std::string_view name) {
  const std::u16string text = XmlText(name);
  return !text.empty() && xercesc::XMLChar1_0::isValidName(text.c_str(), text.size());
}

bool IsValidElementPath(std::string_view path) {
  if (path.starts_with('/')) path.remove_prefix(1);
  while (!path.empty()) {
    std::string_view segment = path.substr(0, path.find('/'));
    // The slash goes with its segment, but the last segment may have none: of "a/b", first 2
    // characters go, then 1. A slash at the end thus leaves nothing more to check, while "a//b"
    // has an empty segment and fails.
    path.remove_prefix(std::min(segment.size() + 1, path.size()));
    if (const size_t bracket = segment.find('['); bracket != segment.npos) {
      const std::string_view index = segment.substr(bracket + 1);
      const size_t end = index.find(']');
      // "Person[2]" leaves the index 2 and the name "Person"; "Person[0]" and a bracket that isn't
      // closed fail.
      if (end == index.npos || PStringToLong(index.substr(0, end)) <= 0) return false;
      segment = segment.substr(0, bracket);
    }
    if (!IsXmlNameString(segment)) return false;
  }
  return true;
}

}  // namespace zv
