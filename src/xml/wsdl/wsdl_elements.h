// Elements of descriptions and schemas, and the names in their attributes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "shell/base/xml_library.h"

namespace zv {

inline constexpr std::u16string_view kWsdlNameSpace = u"http://schemas.xmlsoap.org/wsdl/";
inline constexpr std::u16string_view kSoapBindingNameSpace =
    u"http://schemas.xmlsoap.org/wsdl/soap/";
inline constexpr std::u16string_view kSchemaNameSpace = u"http://www.w3.org/2001/XMLSchema";
inline constexpr std::u16string_view kEncodingNameSpace =
    u"http://schemas.xmlsoap.org/soap/encoding/";

bool IsElement(const xercesc::DOMElement& element, std::u16string_view nameSpace,
               std::u16string_view name);
std::vector<const xercesc::DOMElement*> ChildrenNamed(const xercesc::DOMElement& parent,
                                                      std::u16string_view nameSpace,
                                                      std::u16string_view name);
const xercesc::DOMElement* FirstChildNamed(const xercesc::DOMElement& parent,
                                           std::u16string_view nameSpace, std::u16string_view name);
// Empty without the element or the attribute.
std::u16string AttributeOf(const xercesc::DOMElement* element, const char16_t* name);

// "tns:Person", by the namespaces that hold where it stands.
struct QualifiedName {
  std::u16string nameSpace, name;
  bool operator==(const QualifiedName&) const = default;
};
QualifiedName ReadQualifiedName(const xercesc::DOMElement& place, std::u16string_view text);

}  // namespace zv
