/*
 * Makes documents and changes elements through Xerces, turning the exceptions it throws into null
 * or false. Names and texts come in the program's character set and pass through XmlText before
 * the library sees them. Removing or replacing a node goes through XMLZvDoc, because it maps the
 * numbers that methods hold to nodes and must not keep one that is gone.
 */
#include "xml/dom/dom_edit.h"

#include <algorithm>
#include <xercesc/dom/DOM.hpp>

#include "xml/dom/element_path.h"
#include "xml/dom/xml_text.h"

namespace zv {
namespace {

using xercesc::DOMDocument;
using xercesc::DOMElement;
using xercesc::DOMNode;

// False: the library refused something.
template <class Work>
bool Try(Work work) {
  try {
    work();
    return true;
  } catch (const xercesc::DOMException&) {
    return false;
  } catch (const xercesc::XMLException&) {
    return false;
  }
}

// Counts the node itself and its ancestors up to the document node: null is 0, the document 1, its
// document element 2.
int32_t LevelOf(const DOMNode* node) {
  int32_t level = 0;
  for (; node; node = node->getParentNode()) ++level;
  return level;
}

// No section can hold the end of one: that is divided between two.
void AppendCData(DOMDocument& owner, DOMNode& element, std::u16string_view text) {
  size_t end = 0;
  // The cut falls after the two brackets: "a]]>b" becomes the sections "a]]" and ">b", so neither
  // contains the end mark and a reader joins them to the same text.
  do {
    end = text.find(u"]]>");
    const std::u16string piece(text.substr(0, end == text.npos ? end : end + 2));
    element.appendChild(owner.createCDATASection(piece.c_str()));
    text.remove_prefix(piece.size());
  } while (end != text.npos);
}

}  // namespace

std::unique_ptr<XMLZvDoc> CreateXMLDocument(std::string_view rootName, std::string_view nameSpace,
                                            const VString& encoding) {
  // The library has to be started before its DOMImplementation can be asked for.
  StartXmlLibrary();
  DOMDocument* document = nullptr;
  const std::u16string uri = XmlText(nameSpace);
  Try([&] {
    document = xercesc::DOMImplementation::getImplementation()->createDocument(
        uri.empty() ? nullptr : uri.c_str(), XmlText(rootName).c_str(), nullptr);
  });
  // A refused name throws inside Try and leaves the pointer null.
  if (!document) return nullptr;
  auto created = std::make_unique<XMLZvDoc>(document);
  created->encoding = encoding;
  return created;
}

DOMNode* CreateElementByPath(XMLZvDoc& document, DOMNode* start, std::string_view path) {
  // "a/b/c" has two slashes and so three names; from a start on level 2 it reaches level 5. A
  // slash at either end counts one more, so the sum may be too high but not too low. The check
  // comes before SelectNodes, so that a path which is too deep makes no elements.
  const auto names = static_cast<int32_t>(std::ranges::count(path, '/')) + 1;
  if (LevelOf(start) + names > ParserLimits().levels) return nullptr;
  return document.SelectNodes(start, path, true, true);
}

bool SetXMLAttribute(DOMNode& element, std::string_view name, std::string_view text) {
  // The type is tested before the cast, which would be undefined for a node that is no element.
  // Setting an attribute that exists replaces its value.
  return element.getNodeType() == DOMNode::ELEMENT_NODE && Try([&] {
           static_cast<DOMElement&>(element).setAttribute(XmlText(name).c_str(),
                                                          StorableXmlText(XmlText(text)).c_str());
         });
}

bool RenameElement(XMLZvDoc& document, DOMNode& element, std::string_view name) {
  // The library would take any.
  return IsXmlNameString(name) && Try([&] {
           DOMNode* renamed =
               document.GetDocument()->renameNode(&element, nullptr, XmlText(name).c_str());
           // The library may put a new node in the place of the old one. The number moves over to
           // it, so that references which methods already hold still find the element.
           if (renamed != &element) document.Renumber(element, *renamed);
         });
}

bool SetElementValue(XMLZvDoc& document, DOMNode& element, std::string_view text,
                     ElementValue kind) {
  const DOMNode::NodeType type =
      kind == ElementValue::kCData ? DOMNode::CDATA_SECTION_NODE : DOMNode::TEXT_NODE;
  // Child elements and texts of the other kind stay, and the new value goes behind them: setting
  // the text of <a>x<b/>y</a> to "z" gives <a><b/>z</a>.
  for (DOMNode* node = element.getFirstChild(); node;) {
    // Fetched first, because RemoveNode releases the node and its sibling link with it.
    DOMNode* next = node->getNextSibling();
    if (node->getNodeType() == type) document.RemoveNode(node);
    node = next;
  }
  if (text.empty()) return true;
  const std::u16string value = StorableXmlText(XmlText(text));
  DOMDocument& owner = *document.GetDocument();
  return Try([&] {
    if (kind == ElementValue::kCData)
      AppendCData(owner, element, value);
    else
      element.appendChild(owner.createTextNode(value.c_str()));
  });
}

}  // namespace zv
