// The single values that an element of a schema consists of.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "xml/wsdl/wsdl_documents.h"
#include "xml/wsdl/wsdl_elements.h"
#include "xml/wsdl/wsdl_model.h"

namespace zv {

class XML_Schema_Analyzer {
 public:
  explicit XML_Schema_Analyzer(const std::vector<WsdlDocuments::Schema>& schemas);

  // Each with the path to it. Types that contain themselves end in a field of that type.
  std::vector<WSDL_ArgumentInfo> Flatten(const QualifiedName& element);

  // "element", "complexType", "simpleType", "group". Names that no schema has under their namespace
  // are looked for in all. Null: there is none.
  const xercesc::DOMElement* Find(const char16_t* kind, const QualifiedName& name) const;

 private:
  using Element = xercesc::DOMElement;

  void ResolveType(const QualifiedName& type);
  void ExpandElement(const Element& element);
  void ExpandComplexType(const Element& type);
  void ExpandParticles(const Element& parent, bool repeats);
  void AddField(const QualifiedName& type);
  std::u16string NameSpaceOf(const Element& declaration) const;
  template <class Work>
  bool Enter(const Element& declaration, Work work);

  std::map<std::pair<std::u16string, std::u16string>,
           std::vector<std::pair<const Element*, std::u16string>>>
      fDeclarations;                                     // by kind and name, with their namespaces
  std::map<const Element*, std::u16string> fNameSpaces;  // of schemas
  size_t fFieldsLeft = 20000;                            // whatever a stranger's schema multiplies

  WSDL_ArgumentInfo fPath;              // to the element that is looked at
  std::vector<const Element*> fOpened;  // declarations on the way to it
  std::vector<WSDL_ArgumentInfo> fFields;
};

std::string ArrayTypeOf(std::string_view type);  // "ArrayOfInt"

}  // namespace zv
