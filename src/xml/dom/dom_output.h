// Documents, or one of their elements, as bytes for files and BLOBs, and as texts of the language.
#pragma once

#include <optional>
#include <string>

#include "xml/dom/xml_manager.h"

namespace zv {

// In the encoding that the document declares. None: the library can't write it.
std::optional<std::string> ExportXMLToBytes(XMLZvDoc& document, const xercesc::DOMNode* node);

// Characters, in the program's set. A document without a declared encoding declares `encoding` from
// now on.
std::optional<std::string> ExportXMLToText(XMLZvDoc& document, const xercesc::DOMNode* node,
                                           const VString& encoding);

}  // namespace zv
