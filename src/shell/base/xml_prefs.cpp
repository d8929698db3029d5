/*
 * Keeps an XML document as a DOM tree and reads or writes its values, lists and records by slash
 * paths. Reading walks the tree with Find, which changes nothing; writing walks it with
 * FindOrMake, which adds what the path lacks and makes the document itself if there is none. Lists
 * go through GetString and SetString, while records look up the elements of their fields
 * themselves. A document is made here, parsed or attached, and ReleaseDocument lets go of each
 * kind in its own way. Serialize turns the tree into bytes, with which the file class replaces its
 * whole file.
 */
#include "shell/base/xml_prefs.h"

#include <xercesc/dom/DOM.hpp>
#include <xercesc/framework/MemBufFormatTarget.hpp>
#include <xercesc/util/XMLUni.hpp>

#include <algorithm>
#include <charconv>

#include "platform/files/whole_file.h"
#include "shell/base/dom_parser.h"
#include "toolbox/system/files/file.h"

namespace zv {
namespace {

using xercesc::DOMDocument;
using xercesc::DOMElement;
using xercesc::DOMNode;

// Each byte becomes one UTF-16 unit, which is right only for ASCII.
std::u16string Wide(std::string_view ascii) { return {ascii.begin(), ascii.end()}; }
std::u16string Numbered(std::string_view name, int32_t number) {
  return Wide(std::string(name) + std::to_string(number));
}
std::u16string Indexed(const VString& name, size_t index) {
  return std::u16string(std::u16string_view(UniView(name))) +
         Wide("[" + std::to_string(index) + "]");
}

// The "LS" feature asks for an implementation that can also make serializers and outputs, which
// Serialize needs.
xercesc::DOMImplementation& Implementation() {
  return *xercesc::DOMImplementationRegistry::getDOMImplementation(u"LS");
}

bool IsText(const DOMNode* node) {
  return node && (node->getNodeType() == DOMNode::TEXT_NODE ||
                  node->getNodeType() == DOMNode::CDATA_SECTION_NODE);
}

DOMNode* SkipComments(DOMNode* node) {
  while (node && node->getNodeType() == DOMNode::COMMENT_NODE) node = node->getNextSibling();
  return node;
}

// By the local name, unless the name in the path has a prefix.
bool HasName(const DOMElement& element, std::u16string_view name) {
  // The library gives no local name to elements made by createElement, as AppendChild does for
  // names with a prefix; their whole tag name is compared instead. So "b" matches a parsed "a:b"
  // by its local name, and "a:b" matches by the tag name.
  const XMLCh* local = element.getLocalName();
  return name == (local && name.find(u':') == name.npos ? local : element.getTagName());
}

// "Name[3]"; without an index, the first one.
struct WantedChild {
  explicit WantedChild(std::u16string_view component) : name(component) {
    const size_t bracket = component.find(u'[');
    if (bracket == component.npos) return;
    name = component.substr(0, bracket);
    // The text handed over still has its brackets: "[3]" for "Name[3]".
    index = VText(component.substr(bracket)).GetLong();
  }
  // A view into the component, whose characters must outlive this object.
  std::u16string_view name;
  int32_t index = 1;
};

struct FoundChild {
  DOMElement* element = nullptr;
  int32_t count = 0;  // of those with the name, up to the one that was found
};

// Without a match, the count is that of all children with the name, from which FindOrMakeChild
// works out how many are lacking. An index below 1 matches none.
FoundChild FindChild(const DOMNode& parent, const WantedChild& wanted) {
  int32_t count = 0;
  for (DOMNode* node = parent.getFirstChild(); node; node = node->getNextSibling()) {
    auto* element = dynamic_cast<DOMElement*>(node);
    if (element && HasName(*element, wanted.name) && ++count == wanted.index)
      return {element, count};
  }
  return {nullptr, count};
}

// In the namespace of its parent, unless the name has a prefix. Null: the library refuses the name.
DOMElement* AppendChild(DOMNode& parent, std::u16string_view name) {
  DOMDocument* document = parent.getOwnerDocument();
  if (!document) return nullptr;  // the parent is one, and has its element
  const std::u16string fullName(name);
  try {
    // The namespace has to be handed on explicitly, since an element made without it would be
    // written as standing outside its parent's.
    DOMElement* child = name.find(u':') == name.npos
                            ? document->createElementNS(parent.getNamespaceURI(), fullName.c_str())
                            : document->createElement(fullName.c_str());
    parent.appendChild(child);
    return child;
  } catch (const xercesc::DOMException&) {
    return nullptr;
  }
}

// Fills the gap before the wanted index with empty elements. For "Item[4]" where two exist, the
// count is 2, the loop adds the third, and the last line adds the fourth. With `appendNew`, an
// element that was found only sets the count, and the new one goes behind all other children.
DOMElement* FindOrMakeChild(DOMNode& parent, std::u16string_view component, bool appendNew) {
  const WantedChild wanted(component);
  const FoundChild found = FindChild(parent, wanted);
  if (found.element && !appendNew) return found.element;
  for (int32_t count = found.count; count < wanted.index - 1; ++count) {
    if (!AppendChild(parent, wanted.name)) return nullptr;
  }
  return AppendChild(parent, wanted.name);
}

void SetText(DOMElement& element, const VString& text) {
  DOMNode* value =
      element.getOwnerDocument()->createTextNode(StorableXmlText(UniView(text)).c_str());
  // A comment in front of the value, such as SetComment leaves, stays where it is.
  DOMNode* first = SkipComments(element.getFirstChild());
  if (!first) {
    element.appendChild(value);
    return;
  }
  // Text may be split over several text and CDATA nodes, as in "a<![CDATA[b]]>c". The first is
  // replaced and those right behind it go too, or the remains of the old value would follow the
  // new one. Nodes taken out of the tree are released one by one, since otherwise they last as
  // long as the document.
  element.replaceChild(value, first)->release();
  while (IsText(value->getNextSibling())) element.removeChild(value->getNextSibling())->release();
}

bool IsBlank(const DOMNode& text) {
  return std::u16string_view(text.getNodeValue()).find_first_not_of(u" \t\r\n") ==
         std::u16string_view::npos;
}

// Takes out what only lays out the source, so that writing can lay it out anew.
void RemoveLayout(DOMElement& parent) {
  // Without child elements, blanks are the value itself, as in "<a>  </a>", and must stay.
  if (!parent.getFirstElementChild()) return;
  for (DOMNode* node = parent.getFirstChild(); node;) {
    // Taken before the node may be released.
    DOMNode* next = node->getNextSibling();
    if (auto* element = dynamic_cast<DOMElement*>(node)) {
      RemoveLayout(*element);
    } else if (IsText(node) && IsBlank(*node)) {
      parent.removeChild(node)->release();
    }
    node = next;
  }
}

// The items are elements named "Item1", "Item2" and so on, not "Item[1]". With a count of 3 but no
// "Item3", the answer is false and the list holds the first two. A count of 0 or less gives an
// empty list and true.
template <class Append>
bool ReadList(const VXmlPrefs& prefs, const VXmlNodePath& path, VArrayValue& list, Append append) {
  list.SetCount(0);
  int32_t count;
  if (!prefs.GetLong(path / u"ItemsCount", count)) return false;
  for (int32_t i = 1; i <= count; ++i) {
    VText text;
    if (!prefs.GetString(path / Numbered("Item", i), text)) return false;
    append(text);
  }
  return true;
}

// The count comes first and decides what ReadList sees: when two items are written over three,
// "Item3" stays in the document but is no longer read.
template <class Format>
bool WriteList(VXmlPrefs& prefs, const VXmlNodePath& path, const VArrayValue& list, Format format) {
  if (!prefs.SetLong(path / u"ItemsCount", list.GetCount())) return false;
  for (int32_t i = 1; i <= list.GetCount(); ++i) {
    VText text;
    format(i, text);
    if (!prefs.SetString(path / Numbered("Item", i), text)) return false;
  }
  return true;
}

std::string DiskPathOf(const VFile& file) {
  VText path;
  file.GetPosixPath(path);
  return std::string(std::string_view(ByteView(path, kUtf8CharSet)));
}

// The place is added to either message, as in "... [line: 3, column: 14]".
VText ProblemText(const XmlProblem& problem) {
  VText text(problem.message);
  if (problem.isBeyondLimits) text.FromCString("The document is too deep or too large.");
  text.AppendCString(" [line: ");
  text.AppendLong(problem.line);
  text.AppendCString(", column: ");
  text.AppendLong(problem.column);
  text.AppendCString("]");
  return text;
}

}  // namespace

std::u16string StorableXmlText(std::u16string_view text) {
  std::u16string storable(text);
  // XML 1.0 allows no control characters below 0x20 but tab, line feed and carriage return, and
  // neither U+FFFE nor U+FFFF. Surrogate pairs lie below that and pass unchanged.
  std::erase_if(storable, [](UniChar c) {
    return (c < 0x20 && c != u'\t' && c != u'\n' && c != u'\r') || c >= 0xFFFE;
  });
  return storable;
}

VXmlNodePath::VXmlNodePath(const char* path) : fRest(Wide(path)) {}
VXmlNodePath::VXmlNodePath(const VString& path) : fRest(std::u16string_view(UniView(path))) {}

// Puts exactly one slash between the two when the path ends with one or none: "/A" and "/A/" both
// give "/A/B".
VXmlNodePath VXmlNodePath::operator/(std::u16string_view name) const {
  std::u16string longer = fRest;
  if (!longer.ends_with(u'/')) longer += u'/';
  return VXmlNodePath(longer.append(name));
}

// Uses up the path from the front: "/A/B" gives "A" and leaves "B", then gives "B" and leaves
// nothing. The slash behind a name goes with it, so that IsAtEnd is true as soon as the last name
// has been taken.
bool VXmlNodePath::NextComponent(std::u16string& name) {
  if (fRest.starts_with(u'/')) fRest.erase(0, 1);
  if (fRest.empty()) return false;
  const size_t slash = fRest.find(u'/');
  name = fRest.substr(0, slash);
  fRest.erase(0, slash == fRest.npos ? slash : slash + 1);
  return true;
}

VXmlPrefs::VXmlPrefs(std::string_view namespacePath) {
  if (!namespacePath.empty()) fNamespace = u"http://zvclient" + Wide(namespacePath);
  StartXmlLibrary();
}

VXmlPrefs::~VXmlPrefs() { ReleaseDocument(); }

// Works on a copy, since taking components uses the path up. The first name is compared with the
// root as it stands, so an index such as "Root[1]" doesn't match there.
DOMElement* VXmlPrefs::Find(const VXmlNodePath& path) const {
  VXmlNodePath rest = path;
  std::u16string name;
  if (!fDocument || !rest.NextComponent(name)) return nullptr;
  DOMElement* element = fDocument->getDocumentElement();
  if (!element || !HasName(*element, name)) return nullptr;
  while (element && rest.NextComponent(name))
    element = FindChild(*element, WantedChild(name)).element;
  return element;
}

// For "/A/B" without a document, A becomes the root of a new one and B its child. If the library
// refuses a later name, the elements made before it stay.
DOMElement* VXmlPrefs::FindOrMake(VXmlNodePath path) {
  std::u16string name;
  if (!path.NextComponent(name)) return nullptr;
  DOMElement* element = fDocument ? fDocument->getDocumentElement() : MakeDocument(name);
  if (!element || !HasName(*element, name)) return nullptr;
  while (element && path.NextComponent(name)) element = FindOrMakeChild(*element, name, false);
  return element;
}

DOMElement* VXmlPrefs::MakeDocument(const std::u16string& rootName) {
  try {
    fDocument = Implementation().createDocument(fNamespace.empty() ? nullptr : fNamespace.c_str(),
                                                rootName.c_str(), nullptr);
    // Set only once the document exists, because ReleaseDocument calls it through the pointer
    // whenever this is true.
    fOwnsDocument = true;
    return fDocument->getDocumentElement();
  } catch (const xercesc::DOMException&) {
    return nullptr;
  }
}

// An element that is empty or begins with a child element is still there: the answer is true and
// the text empty.
bool VXmlPrefs::GetString(const VXmlNodePath& path, VString& text) const {
  text.Empty();
  const DOMElement* element = Find(path);
  if (!element) return false;
  const DOMNode* value = SkipComments(element->getFirstChild());
  if (IsText(value)) text.SetUniChars(value->getNodeValue());
  return true;
}

// The answer tells a stored "false" from text that is neither, since the value is false for both.
// SetBoolean writes "True" and "False", so reading them back relies on a comparison that ignores
// case.
bool VXmlPrefs::GetBoolean(const VXmlNodePath& path, bool& value) const {
  value = false;
  VText text;
  if (!GetString(path, text)) return false;
  value = text.CompareNoWildcard(VText("true")) == 0;
  return value || text.CompareNoWildcard(VText("false")) == 0;
}

// The answer tells only whether the element is there, not whether its text is a number.
bool VXmlPrefs::GetLong(const VXmlNodePath& path, int32_t& value) const {
  VText text;
  const bool isThere = GetString(path, text);
  value = text.GetLong();
  return isThere;
}

bool VXmlPrefs::SetString(const VXmlNodePath& path, const VString& text) {
  DOMElement* element = FindOrMake(path);
  if (element) SetText(*element, text);
  return element != nullptr;
}

bool VXmlPrefs::SetBoolean(const VXmlNodePath& path, bool value) {
  return SetString(path, VText(value ? "True" : "False"));
}

bool VXmlPrefs::SetLong(const VXmlNodePath& path, int32_t value) {
  return SetString(path, VText(std::to_string(value)));
}

bool VXmlPrefs::SetTimeValue(const VXmlNodePath& path, const VHour& time) {
  VText text;
  time.ToISOText(text);
  return SetString(path, text);
}

bool VXmlPrefs::GetStringList(const VXmlNodePath& path, VArrayString& list) const {
  return ReadList(*this, path, list, [&](const VText& text) { list.AppendString(text); });
}

bool VXmlPrefs::GetLongList(const VXmlNodePath& path, VArrayLong& list) const {
  return ReadList(*this, path, list, [&](const VText& text) { list.AppendLong(text.GetLong()); });
}

// Reads a whole list, as GetTime does, with each item in the ISO form that SetDate writes.
bool VXmlPrefs::GetDate(const VXmlNodePath& path, VArrayDate& list) const {
  return ReadList(*this, path, list, [&](const VText& text) {
    VDate date;
    date.FromISOText(text);
    list.AppendDate(date.GetDatum());
  });
}

bool VXmlPrefs::GetTime(const VXmlNodePath& path, VArrayHour& list) const {
  return ReadList(*this, path, list, [&](const VText& text) {
    VHour time;
    time.FromISOText(text);
    list.AppendTime(time.GetDatum());
  });
}

bool VXmlPrefs::SetStringList(const VXmlNodePath& path, const VArrayString& list) {
  return WriteList(*this, path, list,
                   [&](int32_t i, VText& text) { list.GetString(text, nullptr, i); });
}

bool VXmlPrefs::SetLongList(const VXmlNodePath& path, const VArrayLong& list) {
  return WriteList(*this, path, list,
                   [&](int32_t i, VText& text) { text.FromLong(list.GetLong(i)); });
}

bool VXmlPrefs::SetDate(const VXmlNodePath& path, const VArrayDate& list) {
  return WriteList(*this, path, list,
                   [&](int32_t i, VText& text) { VDate(list.GetDate(i)).ToISOText(text); });
}

bool VXmlPrefs::SetTime(const VXmlNodePath& path, const VArrayHour& list) {
  return WriteList(*this, path, list,
                   [&](int32_t i, VText& text) { VHour(list.GetTime(i)).ToISOText(text); });
}

// True if at least one field took a value. Fields whose element is missing or has no text are not
// touched, so a record that is used again keeps its earlier values there.
bool VXmlPrefs::ReadComplexNode(const VXmlNodePath& path, VXmlComplexNode& record) const {
  const DOMElement* element = Find(path);
  bool hasAny = false;
  for (int32_t field = 1; element && field <= record.GetFieldCount(); ++field) {
    VText name;
    record.GetFieldName(field, name);
    const DOMElement* child = FindChild(*element, WantedChild(UniView(name))).element;
    const DOMNode* value = child ? SkipComments(child->getFirstChild()) : nullptr;
    if (!IsText(value)) continue;
    hasAny |= record.SetFieldValue(field, VText(std::u16string_view(value->getNodeValue())));
  }
  return hasAny;
}

// Asks for "Name[1]", "Name[2]" and so on, with the index always one above the number of records
// so far. The first element that is missing, or that fills no field, ends the list. Each record is
// a new one from the prototype, so nothing carries over between them.
bool VXmlPrefs::ReadComplexNodes(const VXmlNodePath& path, const VXmlComplexNode& prototype,
                                 XmlRecords& records) const {
  records.clear();
  while (true) {
    auto record = prototype.NewNode();
    const VXmlNodePath next = path / Indexed(prototype.GetElementName(), records.size() + 1);
    if (!record || !ReadComplexNode(next, *record)) return !records.empty();
    records.push_back(std::move(record));
  }
}

// The answer speaks for the record's own element: a field whose name the library refuses is passed
// over, and the others are still written.
bool VXmlPrefs::WriteComplexNode(const VXmlNodePath& path, const VXmlComplexNode& record) {
  DOMElement* element = FindOrMake(path);
  if (!element) return false;
  for (int32_t field = 1; field <= record.GetFieldCount(); ++field) {
    VText name, value;
    record.GetFieldName(field, name);
    record.GetFieldValue(field, value);
    if (DOMElement* child = FindOrMakeChild(*element, UniView(name), false)) SetText(*child, value);
  }
  return true;
}

// Vector positions start at 0 and path indexes at 1. Elements beyond the last record stay as they
// are.
void VXmlPrefs::WriteComplexNodes(const VXmlNodePath& path, const XmlRecords& records) {
  for (size_t i = 0; i < records.size(); ++i)
    WriteComplexNode(path / Indexed(records[i]->GetElementName(), i + 1), *records[i]);
}

bool VXmlPrefs::SetComment(const VXmlNodePath& path, const VString& text) {
  DOMElement* element = FindOrMake(path);
  if (!element) return false;
  for (DOMNode* node = element->getFirstChild(); node;) {
    DOMNode* next = node->getNextSibling();
    if (node->getNodeType() == DOMNode::COMMENT_NODE) element->removeChild(node)->release();
    node = next;
  }
  // With no first child the reference node is null, and the DOM then appends the comment.
  element->insertBefore(fDocument->createComment(StorableXmlText(UniView(text)).c_str()),
                        element->getFirstChild());
  return true;
}

// The first name of a path stands for `start` itself: from A, "A/B" leads to its child B. Only a
// single name with `appendNew` is taken as a new child of `start`; "/B" has a slash and isn't one.
// In longer paths `appendNew` counts only together with `create`, and only for the last name, so
// "A/B/C" uses an existing B and adds a new C.
DOMNode* VXmlPrefs::SelectNodes(DOMNode* start, const VXmlNodePath& path, bool create,
                                bool appendNew) {
  if (!fDocument) return start;
  if (!start) start = fDocument->getDocumentElement();
  VXmlNodePath rest = path;
  std::u16string name;
  if (!start || !rest.NextComponent(name)) return start;
  if (appendNew && path.IsSingleName()) return FindOrMakeChild(*start, name, true);

  auto* element = dynamic_cast<DOMElement*>(start);
  if (!element || !HasName(*element, name)) return nullptr;
  while (element && rest.NextComponent(name)) {
    element = create ? FindOrMakeChild(*element, name, appendNew && rest.IsAtEnd())
                     : FindChild(*element, WantedChild(name)).element;
  }
  return element;
}

bool VXmlPrefs::Parse(std::string_view bytes) {
  ReleaseDocument();
  if (bytes.empty()) return true;
  bool hasFailed = false;
  // Warnings leave their text but don't fail the document; once something worse has come, the
  // failure stays. The handler refers to a local variable while the parser lives on in fParser, so
  // this parser must not parse again after the call.
  fParser = std::make_unique<DomParser>(DomParser::Settings(), [&](const XmlProblem& problem) {
    fErrorText = ProblemText(problem);
    hasFailed = hasFailed || problem.severity != XmlProblem::kWarning;
    return !hasFailed;
  });
  DOMDocument* document = fParser->Parse({bytes});
  if (hasFailed || !document || !document->getDocumentElement()) return false;
  fDocument = document;
  RemoveLayout(*fDocument->getDocumentElement());
  return true;
}

// The document is never released from here, as fOwnsDocument stays false. One without a root
// element is attached all the same, though the answer is false.
bool VXmlPrefs::AttachDocument(DOMDocument* document) {
  ReleaseDocument();
  fDocument = document;
  return !document || document->getDocumentElement();
}

// A document made by MakeDocument is released here, a parsed one goes with its parser, and an
// attached one is merely forgotten. Calling it again does nothing.
void VXmlPrefs::ReleaseDocument() {
  if (fOwnsDocument) fDocument->release();
  fOwnsDocument = false;
  fDocument = nullptr;
  fParser.reset();
}

void VXmlPrefs::Serialize(bool prettyPrint, const DOMNode* node, const VString& encoding) {
  fBytes.clear();
  if (!fDocument) return;
  xercesc::DOMLSSerializer* serializer = Implementation().createLSSerializer();
  xercesc::DOMConfiguration& settings = *serializer->getDomConfig();
  settings.setParameter(xercesc::XMLUni::fgDOMWRTFormatPrettyPrint, prettyPrint);
  settings.setParameter(xercesc::XMLUni::fgDOMWRTBOM, true);
  serializer->setNewLine(u"\r\n");

  xercesc::MemBufFormatTarget target;
  xercesc::DOMLSOutput* output = Implementation().createLSOutput();
  output->setEncoding(encoding.IsEmpty() ? u"UTF-8" : VText(encoding).GetCPointer());
  output->setByteStream(&target);
  // The root element stands for the whole document, so that the XML declaration and whatever lies
  // outside the root are written too.
  const bool isWhole = !node || node == fDocument->getDocumentElement();
  if (serializer->write(isWhole ? fDocument : node, output))
    fBytes.assign(reinterpret_cast<const char*>(target.getRawBuffer()), target.getLen());
  output->release();
  serializer->release();
}

bool VXmlPrefsFile::Load() {
  std::string bytes;
  // A missing file leaves the bytes empty, which Parse takes as an empty document. When reading
  // fails, Parse isn't called and the document in memory stays as it was.
  fMaySave = (!fFile.Exists() || ReadWholeFile(DiskPathOf(fFile), &bytes) == 0) && Parse(bytes);
  return fMaySave;
}

bool VXmlPrefsFile::Save() {
  // Keeps a file that couldn't be read or parsed from being replaced by what is in memory. Without
  // any Load, saving is allowed.
  if (!fMaySave) return false;
  Serialize(true);
  if (!fFile.Exists()) {  // with its type, which its next versions keep
    if (fFile.Create() != 0) return false;
    fFile.Close();
  }
  return ReplaceWholeFile(DiskPathOf(fFile), GetBytes()) == 0;
}

}  // namespace zv
