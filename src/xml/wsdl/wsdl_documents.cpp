/*
 * Loads a service description together with what it imports, and collects the roots of
 * descriptions and the schemas in the order they are met. AddDescription and AddSchema walk the
 * references and call Import for each, which checks, fetches and parses the document before they
 * descend into it. The list of addresses, the limit on documents and the remaining bytes are
 * shared by the whole walk, so imports that form a circle end.
 */
#include "xml/wsdl/wsdl_documents.h"

#include <algorithm>
#include <filesystem>
#include <xercesc/dom/DOM.hpp>
#include <xercesc/util/XMLUri.hpp>

#include "xml/dom/xml_text.h"
#include "xml/wsdl/wsdl_elements.h"

namespace zv {
namespace {

using xercesc::DOMElement;

constexpr size_t kMostDocuments = 50;
constexpr std::string_view kFileScheme = "file://";

// Empty: the place means nothing.
std::string ResolvedAddress(const std::string& from, const char16_t* place) {
  // XMLUri throws on a malformed base or place, which here becomes an empty address.
  try {
    const xercesc::XMLUri base(XmlText(from).c_str());
    return ProgramText(xercesc::XMLUri(&base, place).getUriText());
  } catch (const xercesc::XMLException&) {
    return {};
  }
}

std::string_view ServerOf(std::string_view address) {
  const size_t host = address.find("://");
  // The search starts behind "://", so that its own slashes don't end the server part. Scheme,
  // host and port remain, or the whole address if no path follows.
  return host == address.npos ? std::string_view() : address.substr(0, address.find('/', host + 3));
}

}  // namespace

// A description from a server may import only from the same scheme, host and port, compared as
// text. One from a file may import only files in its own folder or below, and one without an
// address nothing.
bool MayImport(std::string_view from, std::string_view address) {
  if (!from.starts_with(kFileScheme))
    return !ServerOf(from).empty() && ServerOf(from) == ServerOf(address);
  if (!address.starts_with(kFileScheme)) return false;
  std::error_code error;
  const auto real = [&](std::string_view file) {
    return std::filesystem::weakly_canonical(PathOfFileAddress(std::string(file)), error);
  };
  const std::filesystem::path folder = real(from).parent_path(), file = real(address);
  // Paths are compared by component and after ".." and links are resolved: "/a/bc" isn't within
  // "/a/b", though its text begins alike.
  return !error && std::ranges::mismatch(folder, file).in1 == folder.end();
}

WsdlDocuments::WsdlDocuments(std::string_view bytes, const std::string& address, WsdlFetch fetch)
    : fFetch(std::move(fetch)), fAddresses{address} {
  if (const DOMElement* root = Parse(bytes)) AddDescription(*root, address);
}

const DOMElement* WsdlDocuments::Parse(std::string_view bytes) {
  // Parsers are kept as long as this object, since fRoots and fSchemas point into the documents
  // they produced.
  fParsers.push_back(std::make_unique<DomParser>(
      DomParser::Settings(),
      [](const XmlProblem& problem) { return problem.severity == XmlProblem::kWarning; }));
  const xercesc::DOMDocument* document = fParsers.back()->Parse({bytes});
  return document ? document->getDocumentElement() : nullptr;
}

// `address`: of the document that names it; then its own. Null: it can't be had, or was read.
const DOMElement* WsdlDocuments::Import(const DOMElement& reference, const char16_t* place,
                                        std::string& address) {
  const XMLCh* target = reference.getAttribute(place);
  if (!fFetch || !*target || fAddresses.size() >= kMostDocuments) return nullptr;
  std::string wanted = ResolvedAddress(address, target);
  // The check is made against the first document, not the one that imports, so a chain of imports
  // can't lead away from where it began.
  if (!MayImport(fAddresses[0], wanted) ||
      std::ranges::find(fAddresses, wanted) != fAddresses.end())
    return nullptr;
  // Noted before the fetch, so an address that fails isn't tried again, and it counts towards the
  // limit too.
  fAddresses.push_back(wanted);
  const std::optional<std::string> bytes = fFetch(wanted);
  if (!bytes || bytes->size() > fBytesLeft) return nullptr;
  fBytesLeft -= bytes->size();
  // Changed only on success; places within the imported document are relative to this new address.
  address = std::move(wanted);
  return Parse(*bytes);
}

void WsdlDocuments::AddDescription(const DOMElement& root, const std::string& address) {
  fRoots.push_back(&root);
  // A description's own schemas are added before imported ones. The order matters to users that
  // take the first schema or the first declaration of a name.
  for (const DOMElement* types : ChildrenNamed(root, kWsdlNameSpace, u"types"))
    for (const DOMElement* schema : ChildrenNamed(*types, kSchemaNameSpace, u"schema"))
      AddSchema(*schema, address, {});
  for (const DOMElement* import : ChildrenNamed(root, kWsdlNameSpace, u"import")) {
    // A copy, because Import replaces it, and the next import must again be resolved from this
    // document.
    std::string place = address;
    const DOMElement* imported = Import(*import, u"location", place);
    if (!imported) continue;
    if (IsElement(*imported, kSchemaNameSpace, u"schema"))
      AddSchema(*imported, place, {});
    else
      AddDescription(*imported, place);
  }
}

// What is included without a namespace of its own takes that of the includer.
void WsdlDocuments::AddSchema(const DOMElement& schema, const std::string& address,
                              const std::u16string& includer) {
  std::u16string nameSpace = schema.getAttribute(u"targetNamespace");
  if (nameSpace.empty()) nameSpace = includer;
  fSchemas.push_back({&schema, nameSpace});
  for (const char16_t* kind : {u"import", u"include", u"redefine"}) {
    for (const DOMElement* reference : ChildrenNamed(schema, kSchemaNameSpace, kind)) {
      std::string place = address;
      const DOMElement* imported = Import(*reference, u"schemaLocation", place);
      // The second letter tells "import" from "include" and "redefine": an imported schema doesn't
      // inherit the namespace, the other two do, through further includes as well.
      if (imported && IsElement(*imported, kSchemaNameSpace, u"schema"))
        AddSchema(*imported, place, kind[1] == u'm' ? std::u16string() : nameSpace);
    }
  }
}

}  // namespace zv
