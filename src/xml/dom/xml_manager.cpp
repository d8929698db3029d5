/*
 * Keeps open documents and hands out numbers for them and their nodes, so that methods hold text
 * references instead of pointers. XMLMgr finds a document by the first number, and that document
 * finds the node by the second. Each document keeps two maps, number to node and node to number,
 * which have to change together whenever a node is numbered, replaced or removed.
 */
#include "xml/dom/xml_manager.h"

#include <xercesc/dom/DOM.hpp>

#include "xml/dom/xml_text.h"

namespace zv {
namespace {

using xercesc::DOMNode;

void SetText(VText& text, const XMLCh* source) {
  // Null leaves the text as it was, which is empty in the constructor.
  if (source) text.FromUniCString(source);
}

// The digit of an upper-case letter or a digit; none for all else.
void TakeDigit(char character, uint32_t& number) {
  // Each digit moves the number up by four bits: "1A" gives 1, then 1 * 16 + 10 = 26. Any other
  // character leaves the number unchanged.
  if (character >= '0' && character <= '9') number = number << 4 | uint32_t(character - '0');
  if (character >= 'A' && character <= 'F') number = number << 4 | uint32_t(character - 'A' + 10);
}

// True as soon as one node at any depth has both texts and elements as children, as in
// <p>a<b/></p>. Texts of blanks count as well.
bool HasTextBesideElements(const DOMNode& parent) {
  bool hasText = false, hasElements = false;
  for (const DOMNode* node = parent.getFirstChild(); node; node = node->getNextSibling()) {
    const DOMNode::NodeType type = node->getNodeType();
    hasText |= type == DOMNode::TEXT_NODE || type == DOMNode::CDATA_SECTION_NODE;
    hasElements |= type == DOMNode::ELEMENT_NODE;
    if ((hasText && hasElements) || HasTextBesideElements(*node)) return true;
  }
  return false;
}

}  // namespace

std::string WriteElementReference(const ElementReference& reference) {
  std::string text;
  for (const uint32_t number : {reference.document, reference.node}) {
    // Goes from the highest four bits to the lowest, so each number takes eight digits with
    // leading zeros: 26 becomes 0000001A.
    for (int shift = 28; shift >= 0; shift -= 4) text += "0123456789ABCDEF"[number >> shift & 15];
  }
  return text;
}

ElementReference ReadElementReference(std::string_view text) {
  ElementReference reference;
  if (text.size() < 16) return reference;
  // The first eight characters are the document's number, the next eight the node's.
  for (size_t i = 0; i < 16; ++i) TakeDigit(text[i], i < 8 ? reference.document : reference.node);
  return reference;
}

XMLZvDoc::XMLZvDoc(std::unique_ptr<DomParser> parser, xercesc::DOMDocument* document,
                   std::optional<XmlProblem> problem)
    : fParser(std::move(parser)), fDocument(document), fProblem(std::move(problem)) {
  if (const xercesc::DOMDocumentType* type = document->getDoctype()) {
    SetText(publicId, type->getPublicId());
    SetText(systemId, type->getSystemId());
    SetText(typeName, type->getName());
  }
  SetText(encoding, document->getXmlEncoding());
  SetText(version, document->getXmlVersion());
  SetText(uri, document->getDocumentURI());
  fTree.AttachDocument(document);
}

// The missing parser marks the document as owned by this object, which the destructor goes by.
XMLZvDoc::XMLZvDoc(xercesc::DOMDocument* created) : XMLZvDoc(nullptr, created, {}) {
  indents = true;
}

XMLZvDoc::~XMLZvDoc() {
  // The tree lets go of the document before it is released here or goes with its parser.
  fTree.AttachDocument(nullptr);
  if (!fParser) fDocument->release();
}

uint32_t XMLZvDoc::NumberOf(DOMNode* node) {
  // Shared by all documents, so a node's number from one can't name a node in another.
  static uint32_t last = 0;
  if (!node) return 0;
  // A node seen for the first time gets an entry of 0 here; real numbers start at 1, so 0 means it
  // has none yet.
  uint32_t& number = fNumbers[node];
  if (number == 0) {
    number = ++last;
    fNodes[number] = node;
  }
  return number;
}

DOMNode* XMLZvDoc::FindNode(uint32_t number) const {
  const auto found = fNodes.find(number);
  return found == fNodes.end() ? nullptr : found->second;
}

void XMLZvDoc::RemoveNode(DOMNode* node) {
  // Comes first, because it walks the children and needs the pointers that release makes invalid.
  // A later node at the same address would otherwise inherit the old number.
  Forget(node);
  if (DOMNode* parent = node->getParentNode()) parent->removeChild(node)->release();
}

void XMLZvDoc::Renumber(const DOMNode& old, DOMNode& node) {
  const auto found = fNumbers.find(&old);
  // A node that was never numbered has no references to keep.
  if (found == fNumbers.end()) return;
  fNodes[found->second] = &node;
  fNumbers[&node] = found->second;
  // Erased by its key, since the insertion before it may have rehashed the map and made `found`
  // invalid.
  fNumbers.erase(&old);
}

void XMLZvDoc::Forget(DOMNode* node) {
  if (const auto found = fNumbers.find(node); found != fNumbers.end()) {
    fNodes.erase(found->second);
    fNumbers.erase(found);
  }
  for (DOMNode* child = node->getFirstChild(); child; child = child->getNextSibling())
    Forget(child);
}

DOMNode* XMLZvDoc::SelectNodes(DOMNode* start, std::string_view path, bool create, bool appendNew) {
  return fTree.SelectNodes(start, VXmlNodePath(XmlText(path)), create, appendNew);
}

std::string_view XMLZvDoc::Serialize(const DOMNode* node, const VString& inEncoding) {
  // The library would put blanks into such texts.
  const DOMNode& top = node ? *node : *fDocument;
  fTree.Serialize(indents && !HasTextBesideElements(top), node, inEncoding);
  return fTree.GetBytes();
}

ElementReference XMLMgr::Add(std::unique_ptr<XMLZvDoc> document) {
  const uint32_t number = ++fLast;
  XMLZvDoc& added = *(fDocuments[number] = std::move(document));
  // The document element gets its number at once, so the reference names both. It is reached
  // through `added`, as `document` is empty after the move.
  return {number, added.NumberOf(added.GetDocument()->getDocumentElement())};
}

XMLZvDoc* XMLMgr::Find(uint32_t number) {
  // Searched with find, because [] would add an empty entry for an unknown number.
  const auto found = fDocuments.find(number);
  return found == fDocuments.end() ? nullptr : found->second.get();
}

}  // namespace zv
