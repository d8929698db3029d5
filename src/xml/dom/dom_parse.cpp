/*
 * Parses a source that has already been read, with the document type replaced on request, and
 * wraps the resulting tree for methods. A source or document type that couldn't be read ends the
 * work before a parser is made. Otherwise the parser reports problems to a handler while it runs,
 * and moves into the XMLZvDoc together with its tree.
 */
#include "xml/dom/dom_parse.h"

#include "xml/dom/xml_text.h"

namespace zv {
namespace {

// Its own first line says nothing of it, and is often one for documents, which parsers refuse here.
std::string WithoutDeclaration(std::string text) {
  // Without "<?xml" the start is npos, the second search finds nothing either, and the text stays
  // whole. Otherwise the cut takes in the "?>": <?xml version="1.0"?><!ELEMENT a ANY> becomes
  // <!ELEMENT a ANY>.
  const size_t start = text.find("<?xml"), end = text.find("?>", start);
  if (end != text.npos) text.erase(start, end + 2 - start);
  return text;
}

// False: it can't be read.
bool TakeDocumentType(const std::string& documentType, XmlBytes& type, XmlInput& input) {
  // A declaration anywhere in the string marks it as the document type's own text; anything else
  // is taken as a location to read.
  input.isUtf8 = documentType.find("<?xml") != documentType.npos;
  if (input.isUtf8)
    type.bytes = WithoutDeclaration(Utf8OfProgramText(documentType));
  else
    type = ReadXmlLocation(ConvertPathForParser(documentType));
  input.bytes = type.bytes;
  input.path = type.path;
  return type.problem.IsEmpty();
}

}  // namespace

ParsedDocument ParseXMLDocument(const ParseRequest& request) {
  ParsedDocument parsed;
  const auto fail = [&](const VText& message) {
    parsed.problem = {.severity = XmlProblem::kFatal, .message = message};
  };
  if (!request.source.problem.IsEmpty()) {
    fail(request.source.problem);
    return parsed;
  }

  DomParser::Settings settings{.validates = request.validates, .keepsEntities = true};
  if (!request.source.folder.empty()) settings.folders.push_back(request.source.folder);
  XmlBytes type;
  // A document type given without validation is ignored and not even read.
  if (request.validates && !request.documentType.empty()) {
    if (!TakeDocumentType(request.documentType, type, settings.documentType.emplace())) {
      fail(type.problem);
      return parsed;
    }
    // The folder of the source comes first in the list, that of the document type after it.
    if (!type.folder.empty()) settings.folders.push_back(type.folder);
  }

  std::optional<XmlProblem> last;
  auto parser = std::make_unique<DomParser>(std::move(settings), [&](const XmlProblem& problem) {
    // Two records are kept: `last` is the latest problem of any severity and goes to the document,
    // while parsed.problem is the first one graver than a warning and isn't overwritten by later
    // ones.
    last = problem;
    if (problem.severity == XmlProblem::kWarning) return true;
    if (!parsed.problem) parsed.problem = problem;
    return false;
  });
  xercesc::DOMDocument* document =
      parser->Parse({request.source.bytes, request.source.path, request.isText});
  if (document)
    parsed.document = std::make_unique<XMLZvDoc>(std::move(parser), document, std::move(last));
  return parsed;
}

}  // namespace zv
