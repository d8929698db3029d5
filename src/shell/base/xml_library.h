// The XML library's own types, by name, for headers: only sources include the library.
#pragma once

namespace xercesc_3_2 {
class DOMDocument;
class DOMElement;
class DOMNode;
class DefaultHandler;
class InputSource;
class MemoryManager;
class SecurityManager;
class XMLEntityResolver;
}  // namespace xercesc_3_2
namespace xercesc = xercesc_3_2;
