/*
 * Steps through sibling elements and collects names, texts and attributes from the library's tree
 * without changing it. Texts are gathered as 16-bit strings first and converted to the program's
 * character set as a whole at the end. Elements come back as pointers into the tree, so they last
 * no longer than their nodes.
 */
#include "xml/dom/dom_read.h"

#include <xercesc/dom/DOM.hpp>

#include "toolbox/core/string.h"
#include "xml/dom/xml_text.h"

namespace zv {
namespace {

using xercesc::DOMElement;
using xercesc::DOMNode;

struct WideTexts {
  std::u16string text, cData;
};

// Entity nodes are entered because the tree may keep them as nodes of their own with the text
// below: for a&e;b, where e stands for "x", the result is "axb". Elements aren't entered, so their
// texts stay out.
void Collect(const DOMNode& parent, WideTexts& texts) {
  for (const DOMNode* node = parent.getFirstChild(); node; node = node->getNextSibling()) {
    switch (node->getNodeType()) {
      case DOMNode::TEXT_NODE: texts.text += node->getNodeValue(); break;
      case DOMNode::CDATA_SECTION_NODE: texts.cData += node->getNodeValue(); break;
      case DOMNode::ENTITY_REFERENCE_NODE:
      case DOMNode::ENTITY_NODE: Collect(*node, texts); break;
      default: break;
    }
  }
}

}  // namespace

DOMElement* ElementFrom(DOMNode* node) {
  while (node && node->getNodeType() != DOMNode::ELEMENT_NODE) node = node->getNextSibling();
  // The loop stops at an element or at null, so the cast holds.
  return static_cast<DOMElement*>(node);
}

DOMElement* ElementBackFrom(DOMNode* node) {
  while (node && node->getNodeType() != DOMNode::ELEMENT_NODE) node = node->getPreviousSibling();
  return static_cast<DOMElement*>(node);
}

// The first pass wants the exact name, and the second runs only if that pass saw none. With
// children Item, Item and item, asking for "Item" with index 3 gives null and a count of 2; "item"
// isn't tried as a third. An index below 1 fits no child, so the count is then the total.
DOMElement* FindChildNamed(const DOMNode& parent, std::string_view name, int32_t index,
                           int32_t& count) {
  const std::u16string wanted = XmlText(name);
  const VText text(wanted);
  const auto find = [&](const auto& fits) -> DOMElement* {
    // Set back for each pass, as both count in the same variable.
    count = 0;
    for (DOMElement* child = ElementFrom(parent.getFirstChild()); child;
         child = ElementFrom(child->getNextSibling()))
      if (fits(child->getNodeName()) && ++count == index) return child;
    return nullptr;
  };
  DOMElement* found = find([&](const XMLCh* other) { return wanted == other; });
  if (count > 0) return found;
  return find([&](const XMLCh* other) { return text.CompareNoWildcard(VText(other)) == 0; });
}

std::string NameOfNode(const DOMNode& node) { return ProgramText(node.getNodeName()); }

NodeTexts CollectNodeText(const DOMNode& node) {
  WideTexts texts;
  Collect(node, texts);
  return {ContentText(texts.text), ContentText(texts.cData)};
}

std::vector<NamedText> GetXMLAttributeLists(const DOMNode& node) {
  std::vector<NamedText> list;
  const xercesc::DOMNamedNodeMap* attributes = node.getAttributes();
  // The map is null for nodes that aren't elements, which gives an empty list.
  for (XMLSize_t i = 0; attributes && i < attributes->getLength(); ++i) {
    // An attribute holds its value in child nodes, so it is collected like the text of an element,
    // entities included.
    const DOMNode& attribute = *attributes->item(i);
    list.push_back({NameOfNode(attribute), CollectNodeText(attribute).text});
  }
  return list;
}

}  // namespace zv
