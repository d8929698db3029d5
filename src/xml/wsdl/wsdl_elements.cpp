/*
 * Finds elements of descriptions and schemas by namespace and local name, and resolves the
 * prefixed names in their texts. The searches go through IsElement and look at direct children
 * alone, so it doesn't matter which prefix a document uses. What they return belongs to the parsed
 * document.
 */
#include "xml/wsdl/wsdl_elements.h"

#include <xercesc/dom/DOM.hpp>

namespace zv {

using xercesc::DOMElement;

bool IsElement(const DOMElement& element, std::u16string_view nameSpace, std::u16string_view name) {
  // A node made without namespaces has no local name, and a comparison with that null pointer
  // would be undefined.
  return element.getLocalName() && element.getNamespaceURI() && name == element.getLocalName() &&
         nameSpace == element.getNamespaceURI();
}

std::vector<const DOMElement*> ChildrenNamed(const DOMElement& parent,
                                             std::u16string_view nameSpace,
                                             std::u16string_view name) {
  std::vector<const DOMElement*> children;
  for (const DOMElement* child = parent.getFirstElementChild(); child;
       child = child->getNextElementSibling())
    if (IsElement(*child, nameSpace, name)) children.push_back(child);
  return children;
}

const DOMElement* FirstChildNamed(const DOMElement& parent, std::u16string_view nameSpace,
                                  std::u16string_view name) {
  const std::vector<const DOMElement*> children = ChildrenNamed(parent, nameSpace, name);
  return children.empty() ? nullptr : children[0];
}

std::u16string AttributeOf(const DOMElement* element, const char16_t* name) {
  return element ? element->getAttribute(name) : std::u16string();
}

QualifiedName ReadQualifiedName(const DOMElement& place, std::u16string_view text) {
  const size_t colon = text.find(u':');
  const std::u16string prefix(colon == text.npos ? std::u16string_view() : text.substr(0, colon));
  // Null asks for the default namespace, so "Person" gets that of xmlns and "tns:Person" that of
  // xmlns:tns. An undeclared prefix leaves the namespace empty.
  const XMLCh* nameSpace = place.lookupNamespaceURI(prefix.empty() ? nullptr : prefix.c_str());
  return {nameSpace ? nameSpace : u"",
          std::u16string(colon == text.npos ? text : text.substr(colon + 1))};
}

}  // namespace zv
