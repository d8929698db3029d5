// Going through a document's elements and reading what they hold.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "shell/base/xml_library.h"

namespace zv {

// The node itself or the next one in the direction, whatever kind of node the start is. Null: there
// is no element.
xercesc::DOMElement* ElementFrom(xercesc::DOMNode* node);
xercesc::DOMElement* ElementBackFrom(xercesc::DOMNode* node);

// The child element with this index among those of the name, from 1. Where none has the very name,
// case and accents don't count. `count`: how many of the name were seen.
xercesc::DOMElement* FindChildNamed(const xercesc::DOMNode& parent, std::string_view name,
                                    int32_t index, int32_t& count);

// All that follows is in the program's character set.

std::string NameOfNode(const xercesc::DOMNode& node);
// The texts of the node itself, not those of its elements. CDATA sections stand apart.
struct NodeTexts {
  std::string text, cData;
};
NodeTexts CollectNodeText(const xercesc::DOMNode& node);

struct NamedText {
  std::string name, text;
};
std::vector<NamedText> GetXMLAttributeLists(const xercesc::DOMNode& node);

}  // namespace zv
