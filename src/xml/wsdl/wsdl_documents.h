// The description of a web service with all documents that it imports.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "shell/base/dom_parser.h"

namespace zv {

// The bytes at an address, "http://…" or "file://…"; nothing: they can't be had.
using WsdlFetch = std::function<std::optional<std::string>(const std::string& address)>;

// Whether a document may have this one read: from the same server, or from its own folder and what
// lies below it.
bool MayImport(std::string_view from, std::string_view address);

class WsdlDocuments {
 public:
  WsdlDocuments(std::string_view bytes, const std::string& address, WsdlFetch fetch);

  // Null: there is no document.
  const xercesc::DOMElement* Root() const { return fRoots.empty() ? nullptr : fRoots[0]; }
  // Of the description and of what it imports, in that order.
  const std::vector<const xercesc::DOMElement*>& Roots() const { return fRoots; }
  // Their schemas, each with the namespace of what it declares.
  struct Schema {
    const xercesc::DOMElement* element;
    std::u16string nameSpace;
  };
  const std::vector<Schema>& Schemas() const { return fSchemas; }

 private:
  const xercesc::DOMElement* Parse(std::string_view bytes);
  const xercesc::DOMElement* Import(const xercesc::DOMElement& reference, const char16_t* place,
                                    std::string& address);
  void AddDescription(const xercesc::DOMElement& root, const std::string& address);
  void AddSchema(const xercesc::DOMElement& schema, const std::string& address,
                 const std::u16string& includer);

  const WsdlFetch fFetch;
  size_t fBytesLeft = 16 << 20;
  std::vector<std::string> fAddresses;  // that were read
  std::vector<std::unique_ptr<DomParser>> fParsers;
  std::vector<const xercesc::DOMElement*> fRoots;
  std::vector<Schema> fSchemas;
};

}  // namespace zv
