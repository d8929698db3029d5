/*
 * Turns a schema element into a flat list of fields by walking its declarations depth first. The
 * constructor indexes the top-level declarations of the schemas; Flatten then starts at an element
 * or type, and the Expand and Resolve methods call each other until they reach a type that has no
 * parts. They share fPath, which describes the place reached so far and is copied into each new
 * field, so whoever changes it must restore it. fOpened stops recursion, and two limits bound the
 * fields of one element and of the whole object.
 */
#include "xml/wsdl/schema_fields.h"

#include <algorithm>
#include <xercesc/dom/DOM.hpp>

#include "xml/dom/xml_text.h"

namespace zv {

using xercesc::DOMElement;

namespace {

constexpr size_t kMostFields = 1000;  // of one element

// A missing attribute means once. Anything besides "0" and "1" counts as repeating, so "unbounded"
// needs no case of its own.
bool Repeats(const DOMElement& particle) {
  const std::u16string most = AttributeOf(&particle, u"maxOccurs");
  return !most.empty() && most != u"0" && most != u"1";
}

}  // namespace

// Families without an entry become strings: "double" gives "ArrayOfFloat", but "dateTime" gives
// "ArrayOfString".
std::string ArrayTypeOf(std::string_view type) {
  constexpr std::pair<std::string_view, std::string_view> kFamilies[] = {
      {"boolean", "Boolean"}, {"int", "Int"},      {"time", "Time"},
      {"float", "Float"},     {"double", "Float"}, {"date", "Date"}};
  const auto* family =
      std::ranges::find(kFamilies, type, &std::pair<std::string_view, std::string_view>::first);
  return "ArrayOf" + std::string(family == std::end(kFamilies) ? "String" : family->second);
}

// Keeps pointers to the schemas' elements, so their documents must outlive this object.
// Declarations of the same kind and name share an entry in the order of the schemas, which decides
// what Find falls back on.
XML_Schema_Analyzer::XML_Schema_Analyzer(const std::vector<WsdlDocuments::Schema>& schemas) {
  for (const WsdlDocuments::Schema& schema : schemas) {
    fNameSpaces[schema.element] = schema.nameSpace;
    for (const DOMElement* child = schema.element->getFirstElementChild(); child;
         child = child->getNextElementSibling())
      if (child->getLocalName())
        fDeclarations[{child->getLocalName(), AttributeOf(child, u"name")}].emplace_back(
            child, schema.nameSpace);
  }
}

const DOMElement* XML_Schema_Analyzer::Find(const char16_t* kind, const QualifiedName& name) const {
  const auto found = fDeclarations.find({kind, name.name});
  if (found == fDeclarations.end()) return nullptr;
  const auto exact = std::ranges::find(found->second, name.nameSpace,
                                       &std::pair<const DOMElement*, std::u16string>::second);
  return (exact == found->second.end() ? found->second.begin() : exact)->first;
}

// A name that isn't declared as an element is tried as a type, so the result then has at most the
// fields of that type, with an empty path. fFieldsLeft isn't reset here: it is a budget for all
// calls on this object together.
std::vector<WSDL_ArgumentInfo> XML_Schema_Analyzer::Flatten(const QualifiedName& element) {
  fFields.clear();
  fPath = {};
  if (const DOMElement* declaration = Find(u"element", element))
    ExpandElement(*declaration);
  else
    ResolveType(element);
  return std::move(fFields);
}

void XML_Schema_Analyzer::AddField(const QualifiedName& type) {
  if (fFields.size() >= kMostFields || fFieldsLeft == 0) return;
  --fFieldsLeft;
  WSDL_ArgumentInfo& field = fFields.emplace_back(fPath);
  field.type = ProgramText(type.name);
  // A listStep of 0 or more means that some element on the path repeats, so the value becomes an
  // array even if its own element occurs once: an "int" below a repeated element is "ArrayOfInt".
  if (field.listStep >= 0) field.type = ArrayTypeOf(field.type);
}

// False: it contains itself.
template <class Work>
bool XML_Schema_Analyzer::Enter(const DOMElement& declaration, Work work) {
  constexpr size_t kMostLevels = 100;
  // Only declarations still open on the way here count, compared by pointer. A type used by two
  // neighbouring elements is therefore expanded twice, while one met inside itself is refused.
  if (std::ranges::find(fOpened, &declaration) != fOpened.end() || fOpened.size() >= kMostLevels)
    return false;
  // True although no work is done: false would make callers add a field for a recursion that isn't
  // there. Stopping here also keeps types that multiply from being walked once no field can be
  // added.
  if (fFields.size() >= kMostFields || fFieldsLeft == 0) return true;
  fOpened.push_back(&declaration);
  work();
  fOpened.pop_back();
  return true;
}

// Built-in types end the walk. Complex types are expanded, simple ones are followed through their
// base until a built-in type is reached, and an unknown type becomes a field with its own name.
void XML_Schema_Analyzer::ResolveType(const QualifiedName& type) {
  if (type.nameSpace == kSchemaNameSpace) return AddField(type);
  if (const DOMElement* complex = Find(u"complexType", type)) {
    if (!Enter(*complex, [&] { ExpandComplexType(*complex); })) AddField(type);
  } else if (const DOMElement* simple = Find(u"simpleType", type)) {
    const DOMElement* restriction = FirstChildNamed(*simple, kSchemaNameSpace, u"restriction");
    const std::u16string base = AttributeOf(restriction, u"base");
    // Simple types without a named base, such as lists and unions, are treated as strings.
    if (base.empty()) return AddField({std::u16string(kSchemaNameSpace), u"string"});
    const QualifiedName name = ReadQualifiedName(*restriction, base);
    if (!Enter(*simple, [&] { ResolveType(name); })) AddField(type);
  } else {
    AddField(type);
  }
}

// Elements within types belong to a namespace only when their schema or they themselves say so.
std::u16string XML_Schema_Analyzer::NameSpaceOf(const DOMElement& declaration) const {
  const DOMElement* schema = &declaration;
  while (schema && !IsElement(*schema, kSchemaNameSpace, u"schema"))
    schema = dynamic_cast<const DOMElement*>(schema->getParentNode());
  const auto found = fNameSpaces.find(schema);
  if (found == fNameSpaces.end()) return {};
  std::u16string form = AttributeOf(&declaration, u"form");
  if (form.empty()) form = AttributeOf(schema, u"elementFormDefault");
  // Top-level declarations always belong to the schema's namespace. For the others "form" on the
  // element outweighs the schema's default, and without either they have none.
  const bool isQualified = declaration.getParentNode() == schema || form == u"qualified";
  return isQualified ? found->second : std::u16string();
}

void XML_Schema_Analyzer::ExpandElement(const DOMElement& element) {
  // A reference has no name or type of its own, so the declaration it points to is expanded in its
  // place. If there is none, no field results.
  if (const std::u16string reference = AttributeOf(&element, u"ref"); !reference.empty()) {
    const QualifiedName name = ReadQualifiedName(element, reference);
    if (const DOMElement* declaration = Find(u"element", name)) return ExpandElement(*declaration);
    return;
  }
  // Restored at the end, so that the next sibling starts from the parent's path and not from this
  // one.
  const WSDL_ArgumentInfo outer = fPath;
  // Name and namespaces grow together: for "/order/item", nameSpaces has two entries, one for each
  // step.
  fPath.name += "/" + ProgramText(AttributeOf(&element, u"name"));
  fPath.nameSpaces.push_back(ProgramText(NameSpaceOf(element)));
  const std::u16string type = AttributeOf(&element, u"type");
  const DOMElement* simple = FirstChildNamed(element, kSchemaNameSpace, u"simpleType");
  const DOMElement* restriction =
      simple ? FirstChildNamed(*simple, kSchemaNameSpace, u"restriction") : nullptr;
  if (const DOMElement* complex = FirstChildNamed(element, kSchemaNameSpace, u"complexType")) {
    // A type written inside the element has no name, so if it can't be entered, the field has an
    // empty type.
    if (!Enter(*complex, [&] { ExpandComplexType(*complex); })) AddField({});
  } else if (!type.empty()) {
    ResolveType(ReadQualifiedName(element, type));
  } else if (restriction) {
    ResolveType(ReadQualifiedName(*restriction, AttributeOf(restriction, u"base")));
  } else {
    AddField({});
  }
  fPath = outer;
}

void XML_Schema_Analyzer::ExpandComplexType(const DOMElement& type) {
  for (const char16_t* kind : {u"complexContent", u"simpleContent"}) {
    const DOMElement* content = FirstChildNamed(type, kSchemaNameSpace, kind);
    if (!content) continue;
    const DOMElement* extension = FirstChildNamed(*content, kSchemaNameSpace, u"extension");
    if (!extension) return;
    // Fields of the base come before those that the extension adds, the order in which they stand
    // in a document. With simpleContent the base gives the value itself.
    ResolveType(ReadQualifiedName(*extension, AttributeOf(extension, u"base")));
    return ExpandParticles(*extension, false);
  }
  ExpandParticles(type, false);
}

void XML_Schema_Analyzer::ExpandParticles(const DOMElement& parent, bool repeats) {
  for (const DOMElement* child = parent.getFirstElementChild(); child;
       child = child->getNextElementSibling()) {
    const bool isRepeated = repeats || Repeats(*child);
    if (IsElement(*child, kSchemaNameSpace, u"element")) {
      const int32_t outerList = fPath.listStep;
      // The element's own namespace isn't added yet, so the size is the index of its step: for a
      // repeated "item" in "/order/item" it is 1. An outer list keeps its step, and lists within
      // it don't change it.
      if (isRepeated && outerList < 0)
        fPath.listStep = static_cast<int32_t>(fPath.nameSpaces.size());
      ExpandElement(*child);
      fPath.listStep = outerList;
    } else if (IsElement(*child, kSchemaNameSpace, u"group")) {
      const DOMElement* group =
          Find(u"group", ReadQualifiedName(*child, AttributeOf(child, u"ref")));
      // The result is ignored: a group that contains itself adds nothing at that point, as it has
      // no type to name.
      if (group) Enter(*group, [&] { ExpandParticles(*group, isRepeated); });
    } else if (IsElement(*child, kSchemaNameSpace, u"sequence") ||
               IsElement(*child, kSchemaNameSpace, u"choice") ||
               IsElement(*child, kSchemaNameSpace, u"all")) {
      // Repetition of a sequence or choice is handed down, since it repeats each element in it
      // even where the elements themselves occur once.
      ExpandParticles(*child, isRepeated);
    }
  }
}

}  // namespace zv
