/*
 * Reads a service description into plain structures. Each service's ports lead to a binding, and
 * the binding to a port type whose messages give the arguments. For each operation the binding is
 * read first, because it decides between document and RPC style and so how the message parts are
 * understood. Document parts that name an element are flattened into fields by the schema
 * analyzer; other parts become one argument each.
 */
#include "xml/wsdl/wsdl_analysis.h"

#include <algorithm>
#include <xercesc/dom/DOM.hpp>

#include "xml/dom/dom_read.h"
#include "xml/dom/xml_text.h"
#include "xml/wsdl/schema_fields.h"

namespace zv {
namespace {

using xercesc::DOMElement;

// Without a colon find gives npos, and adding 1 wraps to 0, so the whole name is kept; "tns:Order"
// gives "Order". The prefix isn't resolved, so bindings, port types and messages are matched by
// local name alone.
std::u16string LocalName(const std::u16string& name) { return name.substr(name.find(u':') + 1); }

std::string DocumentationOf(const DOMElement& element) {
  const DOMElement* text = FirstChildNamed(element, kWsdlNameSpace, u"documentation");
  return text ? CollectNodeText(*text).text : std::string();
}

// Holds a reference to the documents' roots and pointers into their trees, so the documents must
// outlive it. What it returns consists of copied text.
class Analysis {
 public:
  explicit Analysis(const WsdlDocuments& documents)
      : fRoots(documents.Roots()), fSchemas(documents.Schemas()) {
    // The first schema's namespace stands in for operations whose binding and messages name none.
    if (!documents.Schemas().empty())
      fTargetNameSpace = ProgramText(documents.Schemas()[0].nameSpace);
  }

  std::vector<WSDL_Service> Services() {
    std::vector<WSDL_Service> services;
    for (const DOMElement* root : fRoots) {
      for (const DOMElement* element : ChildrenNamed(*root, kWsdlNameSpace, u"service")) {
        WSDL_Service& service = services.emplace_back();
        service.name = ProgramText(AttributeOf(element, u"name"));
        service.documentation = DocumentationOf(*element);
        for (const DOMElement* port : ChildrenNamed(*element, kWsdlNameSpace, u"port"))
          AddPort(*port, service);
      }
    }
    return services;
  }

 private:
  // Searches the roots in the order they were read, so a definition in an imported description is
  // found as well, and the first of several with the same name wins.
  const DOMElement* Find(std::u16string_view kind, const std::u16string& name) const {
    for (const DOMElement* root : fRoots)
      for (const DOMElement* element : ChildrenNamed(*root, kWsdlNameSpace, kind))
        if (AttributeOf(element, u"name") == name) return element;
    return nullptr;
  }
  static const DOMElement* FindOperation(const DOMElement* portType, const std::u16string& name) {
    if (!portType) return nullptr;
    for (const DOMElement* operation : ChildrenNamed(*portType, kWsdlNameSpace, u"operation"))
      if (AttributeOf(operation, u"name") == name) return operation;
    return nullptr;
  }

  void AddPort(const DOMElement& port, WSDL_Service& service) {
    const DOMElement* address = FirstChildNamed(port, kSoapBindingNameSpace, u"address");
    const DOMElement* binding = Find(u"binding", LocalName(AttributeOf(&port, u"binding")));
    const DOMElement* soap =
        binding ? FirstChildNamed(*binding, kSoapBindingNameSpace, u"binding") : nullptr;
    // Ports whose binding is missing or isn't a SOAP binding add no operations, but the service
    // itself stays listed.
    if (!soap) return;
    // Without a style the binding counts as document style. This is only the default that
    // ReadBinding may override for a single operation.
    const bool isRpc = AttributeOf(soap, u"style") == u"rpc";
    const DOMElement* portType = Find(u"portType", LocalName(AttributeOf(binding, u"type")));
    for (const DOMElement* operation : ChildrenNamed(*binding, kWsdlNameSpace, u"operation")) {
      WSDL_OperationInfo& info = service.operations.emplace_back();
      info.location = ProgramText(AttributeOf(address, u"location"));
      ReadBinding(*operation, isRpc, info);
      // Must follow ReadBinding: ReadMessages asks for the kind set there and may replace the
      // documentation and namespace. A null port type is allowed and leaves the operation without
      // arguments.
      ReadMessages(FindOperation(portType, AttributeOf(operation, u"name")), info);
      // Comes last, so that a namespace from the binding or from the input element has precedence.
      if (info.nameSpace.empty()) info.nameSpace = fTargetNameSpace;
    }
  }

  static void ReadBinding(const DOMElement& operation, bool isRpc, WSDL_OperationInfo& info) {
    info.name = ProgramText(AttributeOf(&operation, u"name"));
    info.documentation = DocumentationOf(operation);
    if (const DOMElement* soap = FirstChildNamed(operation, kSoapBindingNameSpace, u"operation")) {
      info.soapAction = ProgramText(AttributeOf(soap, u"soapAction"));
      const std::u16string style = AttributeOf(soap, u"style");
      // A style on the operation outweighs the binding's: "document" within an RPC binding makes
      // this one a document operation. Other values leave the default as it is.
      if (style == u"document" || style == u"doc") isRpc = false;
      if (style == u"rpc") isRpc = true;
    } else {
      // Without a SOAP operation element it is treated as RPC, whatever the binding's style.
      isRpc = true;
    }
    info.kind = isRpc ? kRpcOperation : kDocumentOperation;
    if (const DOMElement* input = FirstChildNamed(operation, kWsdlNameSpace, u"input"))
      info.nameSpace = ProgramText(
          AttributeOf(FirstChildNamed(*input, kSoapBindingNameSpace, u"body"), u"namespace"));
  }

  void ReadMessages(const DOMElement* operation, WSDL_OperationInfo& info) {
    if (!operation) return;
    // The port type's text replaces the binding's, but an empty one doesn't erase it.
    if (std::string text = DocumentationOf(*operation); !text.empty()) info.documentation = text;
    ReadMessage(*operation, u"input", info.inputs, info);
    ReadMessage(*operation, u"output", info.outputs, info);
  }

  void ReadMessage(const DOMElement& operation, std::u16string_view direction,
                   std::vector<WSDL_ArgumentInfo>& arguments, WSDL_OperationInfo& info) {
    const bool isInput = direction == u"input";
    const DOMElement* reference = FirstChildNamed(operation, kWsdlNameSpace, direction);
    const DOMElement* message = Find(u"message", LocalName(AttributeOf(reference, u"message")));
    // A missing direction, as in a one-way operation, simply leaves its arguments empty.
    if (!message) return;
    bool isComplex = false;
    for (const DOMElement* part : ChildrenNamed(*message, kWsdlNameSpace, u"part")) {
      const std::u16string element = AttributeOf(part, u"element");
      if (info.IsDocument() && !element.empty()) {
        const QualifiedName name = ReadQualifiedName(*part, element);
        // The first element of the input names the document and its namespace. Output elements and
        // further input parts only contribute fields.
        if (isInput && info.element.empty()) {
          info.element = ProgramText(name.name);
          info.nameSpace = ProgramText(name.nameSpace);
        }
        // One part can give many arguments, and several parts are appended in their order.
        std::ranges::move(fSchemas.Flatten(name), std::back_inserter(arguments));
      } else {
        WSDL_ArgumentInfo& argument = arguments.emplace_back();
        argument.name = ProgramText(AttributeOf(part, u"name"));
        argument.type = TypeOfPart(*part);
        // An empty type marks a value that the language has no type for; the argument is still
        // listed.
        isComplex = isComplex || argument.type.empty();
      }
    }
    // The low bits of an RPC operation's kind tell where such values occur: 1 for the inputs, 2
    // for the outputs, both if both have some. Document operations never get them here.
    if (isComplex && !info.IsDocument()) info.kind |= isInput ? 1 : 2;
  }

  // Without a prefix the type is taken as written. Schema and SOAP encoding types keep their local
  // name, and any other must be a complex type that describes an array; otherwise the result is
  // empty.
  std::string TypeOfPart(const DOMElement& part) const {
    const std::u16string type = AttributeOf(&part, u"type");
    if (type.find(u':') == type.npos) return ProgramText(type);
    const QualifiedName name = ReadQualifiedName(part, type);
    if (name.nameSpace == kSchemaNameSpace || name.nameSpace == kEncodingNameSpace)
      return ProgramText(name.name);
    const DOMElement* complex = fSchemas.Find(u"complexType", name);
    return complex ? TypeOfArray(*complex) : std::string();
  }

  // Empty: it is none that the language has.
  static std::string TypeOfArray(const DOMElement& type) {
    const DOMElement* content = FirstChildNamed(type, kSchemaNameSpace, u"complexContent");
    const DOMElement* restriction =
        content ? FirstChildNamed(*content, kSchemaNameSpace, u"restriction") : nullptr;
    // SOAP arrays are restrictions of the encoding's Array type, so the base is compared with its
    // namespace and not merely by name.
    if (!restriction || ReadQualifiedName(*restriction, AttributeOf(restriction, u"base")) !=
                            QualifiedName{std::u16string(kEncodingNameSpace), u"Array"})
      return {};
    for (const DOMElement* attribute :
         ChildrenNamed(*restriction, kSchemaNameSpace, u"attribute")) {
      const std::u16string items =
          attribute->getAttributeNS(std::u16string(kWsdlNameSpace).c_str(), u"arrayType");
      // The type of the items is what precedes the brackets: "xsd:int[]" leaves "xsd:int" and
      // gives "ArrayOfInt". For "xsd:int[][]" the name left is "int[]", which isn't among the
      // items, so nested arrays are refused.
      if (!items.ends_with(u"[]")) continue;
      const QualifiedName item = ReadQualifiedName(*attribute, items.substr(0, items.size() - 2));
      const std::string name = ProgramText(item.name);
      constexpr std::string_view kItems[] = {"boolean", "int", "time", "float", "date", "string"};
      if (item.nameSpace == kSchemaNameSpace && std::ranges::find(kItems, name) != std::end(kItems))
        return ArrayTypeOf(name);
    }
    return {};
  }

  const std::vector<const DOMElement*>& fRoots;
  XML_Schema_Analyzer fSchemas;
  std::string fTargetNameSpace;
};

}  // namespace

// Several services may have the same name, so the search goes on if the first lacks the operation.
// The pointer is into this definition and ends with it.
const WSDL_OperationInfo* WSDL_Definition::FindOperation(std::string_view service,
                                                         std::string_view operation) const {
  for (const WSDL_Service& offered : services) {
    if (offered.name != service) continue;
    const auto found = std::ranges::find(offered.operations, operation, &WSDL_OperationInfo::name);
    if (found != offered.operations.end()) return &*found;
  }
  return nullptr;
}

// The state tells how far it came: it keeps its initial value if there is no root, then changes to
// kNoDefinitions, and to kAnalysed once the root proves to be a description. The latter doesn't
// mean that services were found.
WSDL_Definition AnalyzeWsdl(std::string_view bytes, const std::string& address, WsdlFetch fetch) {
  const WsdlDocuments documents(bytes, address, std::move(fetch));
  WSDL_Definition definition;
  if (!documents.Root()) return definition;
  definition.state = WSDL_Definition::kNoDefinitions;
  if (!IsElement(*documents.Root(), kWsdlNameSpace, u"definitions")) return definition;
  definition.state = WSDL_Definition::kAnalysed;
  definition.services = Analysis(documents).Services();
  return definition;
}

}  // namespace zv
