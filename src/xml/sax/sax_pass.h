// Takes a handler of the XML library through a whole document, within the limits of ParserPolicy.
#pragma once

#include <optional>

#include "shell/base/dom_parser.h"

namespace zv {

// Names come with their namespaces. The handler refuses a document by throwing a SAXException,
// whose message the problem then has. Parts outside the document are empty. None: it was read to
// its end.
std::optional<XmlProblem> RunSaxPass(const XmlInput& input, xercesc::DefaultHandler& handler);

}  // namespace zv
