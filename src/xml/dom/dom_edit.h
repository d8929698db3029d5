// Making and changing documents. Names that XML refuses change nothing.
#pragma once

#include <memory>
#include <string_view>

#include "xml/dom/xml_manager.h"

namespace zv {

// Texts are in the program's character set.

// With its document element; in no namespace when there is none. Null: the library refuses a name.
std::unique_ptr<XMLZvDoc> CreateXMLDocument(std::string_view rootName, std::string_view nameSpace,
                                            const VString& encoding);

// The element at the end of the path, which is made; see VXmlPrefs::SelectNodes. Null: the path
// doesn't begin at the start, or leads too deep.
xercesc::DOMNode* CreateElementByPath(XMLZvDoc& document, xercesc::DOMNode* start,
                                      std::string_view path);

// False: the library refuses the name.
[[nodiscard]] bool SetXMLAttribute(xercesc::DOMNode& element, std::string_view name,
                                   std::string_view text);
[[nodiscard]] bool RenameElement(XMLZvDoc& document, xercesc::DOMNode& element,
                                 std::string_view name);

// In place of the texts, or CDATA sections, that the element has. An empty one only removes them.
// False: it is the document itself, which holds none.
enum class ElementValue : bool { kText, kCData };
[[nodiscard]] bool SetElementValue(XMLZvDoc& document, xercesc::DOMNode& element,
                                   std::string_view text, ElementValue kind);

}  // namespace zv
