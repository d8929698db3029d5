// The XML documents that methods have open. They belong to the application: a reference made in one
// process is good in every other, until the document or the database closes.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "shell/base/dom_parser.h"
#include "shell/base/xml_prefs.h"
#include "toolbox/core/run_state.h"

namespace zv {

// How a method names a node: 16 digits. Numbers are never used again; 0 names nothing.
struct ElementReference {
  uint32_t document = 0, node = 0;
};
std::string WriteElementReference(const ElementReference& reference);
// What is no reference names nothing.
ElementReference ReadElementReference(std::string_view text);

class XMLZvDoc final : public VObject {
 public:
  // With what its parser had to say last.
  XMLZvDoc(std::unique_ptr<DomParser> parser, xercesc::DOMDocument* document,
           std::optional<XmlProblem> problem);
  explicit XMLZvDoc(xercesc::DOMDocument* created);  // takes it over
  ~XMLZvDoc() override;

  xercesc::DOMDocument* GetDocument() const { return fDocument; }
  const std::optional<XmlProblem>& GetProblem() const { return fProblem; }

  // As they were when the document was read.
  VText publicId, systemId, typeName, version, uri;
  VText encoding;  // empty: it declares none
  // When it is written. What was read goes out as it came in.
  bool indents = false;

  uint32_t NumberOf(xercesc::DOMNode* node);                           // 0 for null
  xercesc::DOMNode* FindNode(uint32_t number) const;                   // null: there is none
  void RemoveNode(xercesc::DOMNode* node);                             // and all below it
  void Renumber(const xercesc::DOMNode& old, xercesc::DOMNode& node);  // which stands for it now

  // See VXmlPrefs::SelectNodes.
  xercesc::DOMNode* SelectNodes(xercesc::DOMNode* start, std::string_view path, bool create,
                                bool appendNew);
  // In its encoding or another one. Empty: the library doesn't know it.
  std::string_view Serialize(const xercesc::DOMNode* node, const VString& encoding);

 private:
  void Forget(xercesc::DOMNode* node);

  std::unique_ptr<DomParser> fParser;  // owns the document that it parsed
  xercesc::DOMDocument* fDocument;
  std::optional<XmlProblem> fProblem;
  VXmlPrefs fTree;
  std::unordered_map<uint32_t, xercesc::DOMNode*> fNodes;
  std::unordered_map<const xercesc::DOMNode*, uint32_t> fNumbers;
};

class XMLMgr {
 public:
  ElementReference Add(std::unique_ptr<XMLZvDoc> document);  // of its document element
  XMLZvDoc* Find(uint32_t number);                           // null: it isn't open
  void Close(uint32_t number) { fDocuments.erase(number); }
  void CloseAll() { fDocuments.clear(); }

 private:
  std::map<uint32_t, std::unique_ptr<XMLZvDoc>> fDocuments;
  uint32_t fLast = 0;
};
inline XMLMgr gXmlDocuments;

// How documents that the process makes begin.
struct XmlDeclarationSettings {
  VText encoding{"UTF-8"};
  bool indents = true, isStandalone = false;
};
inline PerRun<XmlDeclarationSettings> gXmlDeclaration;

}  // namespace zv
