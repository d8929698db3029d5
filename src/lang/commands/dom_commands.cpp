/*
 * Lets methods parse, walk, change and export XML documents. A method holds a node as a text that
 * refers to a document number and a node number; PlaceOf looks both up anew for each command, and
 * IsThere reports a place that is gone. Nodes and texts go back through SetResultNode and
 * StoreText, while StoreNothing empties the variables when there is nothing to tell. Other methods
 * can close a document while a dialog or an error is shown, so results are stored before errors
 * are reported, and no node or document may be used afterwards without looking it up again.
 */
#include "lang/commands/dom_commands.h"

#include <xercesc/dom/DOM.hpp>

#include "lang/commands/argument_text.h"
#include "lang/commands/xml_arguments.h"
#include "lang/interp/process/document_choice.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "platform/files/whole_file.h"
#include "resources/lang/dom_commands.h"
#include "toolbox/system/files/file.h"
#include "xml/dom/dom_edit.h"
#include "xml/dom/dom_output.h"
#include "xml/dom/dom_parse.h"
#include "xml/dom/dom_read.h"
#include "xml/dom/element_path.h"
#include "xml/dom/xml_manager.h"
#include "xml/dom/xml_text.h"

namespace zv {
namespace {

using xercesc::DOMElement;
using xercesc::DOMNode;

constexpr size_t kLongestName = 255;
constexpr OSType kXmlDocuments = "XML1"_4;

// A view into the given text, not a copy: a temporary passed here has to live until the view has
// been used, as it does within a single call.
std::string_view Short(const std::string& text) {
  return std::string_view(text).substr(0, kLongestName);
}

// What the first argument refers to.
struct Place {
  ElementReference reference;
  XMLZvDoc* document = nullptr;  // null: it isn't open
  // Null if the document is closed or has no node of this number.
  DOMNode* node = nullptr;
};

// Nothing is reported here, so that each command can decide which missing part is an error.
Place PlaceOf(const CommandParams& params) {
  Place place{ReadElementReference(ArgText(params, 1))};
  place.document = gXmlDocuments.Find(place.reference.document);
  if (place.document) place.node = place.document->FindNode(place.reference.node);
  return place;
}

// False: there is no such node, which has been reported.
bool IsThere(const Place& place, XmlError closed = kNoDocumentError) {
  // A reference with node number 0 is never blamed on a closed document; it gets the error for a
  // missing node below. Only one of the two is reported.
  if (place.reference.node != 0 && !place.document) {
    FailXml(closed);
    return false;
  }
  if (!place.node) FailXml(kNoNodeError);
  return place.node != nullptr;
}

void SetResultNode(CommandParams& params, const Place& place, DOMNode* node) {
  // Without a node the number is 0, but the reference still names the document. That differs from
  // the empty reference, which names neither.
  const uint32_t number = place.document && node ? place.document->NumberOf(node) : 0;
  SetResultText(params, WriteElementReference({place.reference.document, number}));
}

void StoreText(const CommandParams& params, int n, const std::string& text) {
  // Methods may leave out trailing variables; what wasn't passed is skipped.
  if (HasArg(params, n)) SetArgumentFromText(params, n, ContentForMethod(text));
}

// In the arguments from n on. Those of attributes are arrays.
void StoreNothing(const CommandParams& params, int n, int attributes = INT16_MAX) {
  // By default no argument number reaches the limit, so all are emptied as texts. With n = 4 and
  // attributes = 5, argument 4 becomes an empty text and those from 5 on become empty arrays.
  for (; HasArg(params, n); ++n) {
    if (n >= attributes)
      BeginResultTextArray(params, n);
    else
      EmptyTextArgument(params, n);
  }
}

// Reading ----------------------------------------------------------------------------------------

void SetParsed(CommandParams& params, ParsedDocument parsed) {
  ElementReference root;
  // A document can come together with a problem. The method then gets a usable reference although
  // OK is false.
  if (parsed.document) root = gXmlDocuments.Add(std::move(parsed.document));
  SetResultText(params, WriteElementReference(root));
  SetOK(!parsed.problem);
  // Told last, when the result and OK are already in place.
  if (parsed.problem) FailXmlReading(kParserProblemError, FormatParserErrorText(*parsed.problem));
}

// Answers with an empty reference and reports no error.
void Refuse(CommandParams& params) {
  SetResultText(params, WriteElementReference({}));
  SetOK(false);
}

void ParseDocument(CommandParams& params) {
  XmlLocation location;
  // The dialog appears only for an empty path. If the user cancels, the location stays empty and
  // the command is refused below.
  if (const std::string_view path = ArgText(params, 1); !path.empty()) {
    location = ConvertPathForParser(path);
  } else if (const auto chosen =
                 SelectDocumentToOpen({.kind = kXmlDocuments, .attachToWindow = true})) {
    location = ConvertPathForParser(chosen->path.View());
  }
  if (location.path.empty() && location.address.empty()) return Refuse(params);
  SetParsed(params, ParseXMLDocument({.source = ReadXmlLocation(location),
                                      .validates = ArgBoolean(params, 2),
                                      .documentType = std::string(ArgText(params, 3))}));
}

void ParseBlob(CommandParams& params) {
  const TypedValue& source = ArgValue(params, 1);
  const bool isText = source.type == kZvText;
  // Texts and blobs without data are refused, and so are values of any other type.
  const bool hasBytes = isText ? source.text.characters != nullptr
                               : source.type == kZvBlob && source.bytes.data != nullptr;
  if (!hasBytes) return Refuse(params);
  const std::string bytes = ValueToText(source);
  // A text is in the program's character set and becomes UTF-8 first; the bytes of a blob go to
  // the parser as they are.
  SetParsed(params, ParseXMLDocument({.source = {isText ? Utf8OfProgramText(bytes) : bytes},
                                      .isText = isText,
                                      .validates = ArgBoolean(params, 2),
                                      .documentType = std::string(ArgText(params, 3))}));
}

void GetLastProblem(CommandParams& params) {
  const Place place = PlaceOf(params);
  // A reference that names no document leaves the variables untouched.
  if (place.reference.document == 0) return;
  const std::optional<XmlProblem> problem =
      place.document ? place.document->GetProblem() : std::nullopt;
  // Without a problem, or with a closed document, the variables receive an empty problem, so
  // nothing from an earlier call is left in them.
  const XmlProblem told = problem.value_or(XmlProblem());
  if (HasArg(params, 2)) {
    PStr<255> message;
    told.message.ToPString(message);
    SetVariableArgumentString(params, 2, message.View());
  }
  if (HasArg(params, 3)) SetArgumentLongint(params, 3, told.line);
  if (HasArg(params, 4)) SetArgumentLongint(params, 4, told.column);
}

void GetDocumentInfo(CommandParams& params) {
  const XMLZvDoc* document = PlaceOf(params).document;
  const int32_t selector = ArgLongint(params, 2);
  // The range has to be checked before the selector serves as an index into the six texts.
  if (!document || selector < 1 || selector > 6) return SetResultText(params, {});
  const VText* texts[] = {&document->publicId, &document->systemId, &document->typeName,
                          &document->encoding, &document->version,  &document->uri};
  // Selectors count from 1: 4 reads texts[3], the encoding. The order of the array is therefore
  // what methods depend on and must not change.
  SetResultText(params, Short(ProgramText(texts[selector - 1]->GetView())));
}

void CloseDocument(CommandParams& params) {
  const Place place = PlaceOf(params);
  if (!place.document) return FailXml(kNoDocumentError);
  // Any reference into the document will do, since only its document number counts. References
  // still held by methods find nothing from now on.
  gXmlDocuments.Close(place.reference.document);
  SetOK(true);
}

// Name and text of the node that was reached, empty for none.
void AnswerNode(CommandParams& params, const Place& place, DOMNode* node) {
  SetResultNode(params, place, node);
  // If there was no node to start from, OK stays as the caller has left it; Parent depends on
  // this.
  if (place.node) SetOK(node != nullptr);
  StoreText(params, 2, node ? std::string(Short(NameOfNode(*node))) : std::string());
  // Asked here as well as in StoreText, so that the text isn't collected when nobody wants it.
  if (HasArg(params, 3)) StoreText(params, 3, node ? CollectNodeText(*node).text : std::string());
}

// The step is a template argument, so each direction becomes a plain handler that can be
// registered. Next runs only on a node that exists.
template <DOMNode* (*Next)(DOMNode&)>
void Move(CommandParams& params) {
  const Place place = PlaceOf(params);
  AnswerNode(params, place, IsThere(place) ? Next(*place.node) : nullptr);
}

// In the DOM a neighbour may also be a text, a comment or null, so each step passes through
// ElementFrom, or ElementBackFrom when it goes backwards.
DOMNode* FirstChild(DOMNode& node) { return ElementFrom(node.getFirstChild()); }
DOMNode* LastChild(DOMNode& node) { return ElementBackFrom(node.getLastChild()); }
DOMNode* NextSibling(DOMNode& node) { return ElementFrom(node.getNextSibling()); }
DOMNode* PreviousSibling(DOMNode& node) { return ElementBackFrom(node.getPreviousSibling()); }

// Of whatever kind. A closed document is no error here.
void Parent(CommandParams& params) {
  const Place place = PlaceOf(params);
  // IsThere doesn't fit, as it would report the closed document. Here node number 0 or a missing
  // node in an open document is an error, while a closed document only sets OK to false.
  if (place.reference.node == 0 || (place.document && !place.node))
    FailXml(kNoNodeError);
  else if (!place.document)
    SetOK(false);
  // The parent of the root element is the document node, not null, so the step up from the root
  // still succeeds.
  AnswerNode(params, place, place.node ? place.node->getParentNode() : nullptr);
}

void ChildByName(CommandParams& params) {
  const Place place = PlaceOf(params);
  const int32_t index = ArgLongint(params, 3);
  int32_t count = 0;
  DOMElement* child = nullptr;
  if (IsThere(place)) {
    if (index >= 1)
      child = FindChildNamed(*place.node, Short(std::string(ArgText(params, 2))), index, count);
    // The count tells the two errors apart. Index 3 with two children of that name is a wrong
    // index, with none it is a wrong name; an index below 1 is wrong without any search.
    if (!child) FailXml(index >= 1 && count == 0 ? kNoChildOfNameError : kChildIndexError);
  }
  SetResultNode(params, place, child);
  // Argument 4 is the text, and from 5 on come the arrays of the attributes.
  if (!child) return StoreNothing(params, 4, 5);
  SetOK(true);
  if (HasArg(params, 4)) StoreText(params, 4, CollectNodeText(*child).text);
  StoreNameValueArrays(params, 5, GetXMLAttributeLists(*child));
}

void CountChildren(CommandParams& params) {
  const Place place = PlaceOf(params);
  int32_t count = 0;
  if (IsThere(place)) {
    // No child has this index, so the search passes all of them and leaves their number in count.
    // The child itself isn't needed.
    FindChildNamed(*place.node, ArgText(params, 2), INT32_MAX, count);
    SetOK(true);
  }
  SetResultLongint(params, count);
}

void CountAttributes(CommandParams& params) {
  const Place place = PlaceOf(params);
  const xercesc::DOMNamedNodeMap* attributes =
      IsThere(place) ? place.node->getAttributes() : nullptr;
  // A node that can't have attributes gives null for them, which counts as 0 and is still a
  // success.
  if (place.node) SetOK(true);
  SetResultLongint(params, attributes ? static_cast<int32_t>(attributes->getLength()) : 0);
}

void AnswerAttribute(CommandParams& params, const DOMNode* attribute, int textArgument,
                     XmlError missing) {
  if (!attribute) {
    // Starts at 3 for both callers, which also clears the name that AttributeByIndex would have
    // stored there.
    StoreNothing(params, 3);
    return FailXml(missing);
  }
  if (HasArg(params, textArgument))
    StoreText(params, textArgument, CollectNodeText(*attribute).text);
  SetOK(true);
}

void AttributeByName(CommandParams& params) {
  const Place place = PlaceOf(params);
  const xercesc::DOMNamedNodeMap* attributes =
      IsThere(place) ? place.node->getAttributes() : nullptr;
  if (!attributes) return StoreNothing(params, 3);
  // Kept in a variable because getNamedItem gets only a pointer to its characters.
  const std::u16string name = XmlText(ArgText(params, 2));
  AnswerAttribute(params, attributes->getNamedItem(name.c_str()), 3, kNoAttributeError);
}

void AttributeByIndex(CommandParams& params) {
  const Place place = PlaceOf(params);
  const xercesc::DOMNamedNodeMap* attributes =
      IsThere(place) ? place.node->getAttributes() : nullptr;
  if (!attributes) return StoreNothing(params, 3);
  // Methods count from 1, the DOM from 0: index 1 asks for item 0. An index past the end needs no
  // check, since item answers null for it, but 0 or less would turn into a huge unsigned number.
  const int32_t index = ArgLongint(params, 2);
  const DOMNode* attribute =
      index >= 1 ? attributes->item(static_cast<XMLSize_t>(index - 1)) : nullptr;
  // The name goes into argument 3 and the text into argument 4, while AttributeByName has its text
  // in 3.
  if (attribute) StoreText(params, 3, std::string(Short(NameOfNode(*attribute))));
  AnswerAttribute(params, attribute, 4, kAttributeIndexError);
}

void ElementName(CommandParams& params) {
  const Place place = PlaceOf(params);
  if (!IsThere(place)) return StoreNothing(params, 2);
  StoreText(params, 2, std::string(Short(NameOfNode(*place.node))));
  SetOK(true);
}

void ElementValueAndCData(CommandParams& params) {
  const Place place = PlaceOf(params);
  if (!IsThere(place)) return StoreNothing(params, 2);
  const NodeTexts texts = CollectNodeText(*place.node);
  StoreText(params, 2, texts.text);
  StoreText(params, 3, texts.cData);
  SetOK(true);
}

void FindByPath(CommandParams& params) {
  Place place = PlaceOf(params);
  SetResultText(params, WriteElementReference({}));
  const std::string path = GetArgumentText(params, 2);
  // Node number 0 means a search from the document itself, for which SelectNodes gets null. A node
  // that is gone would be null too and would silently search there as well, so it has to be told
  // apart.
  const bool isLost = place.reference.node != 0 && !place.node;
  DOMNode* found = nullptr;
  if (!place.document) {
    FailXml(kNoDocumentError);
  } else if (!IsValidElementPath(path)) {
    FailXml(kElementNameError);
  } else {
    if (!isLost) found = place.document->SelectNodes(place.node, path, false, false);
    // A valid path that leads nowhere only sets OK to false; errors are for closed documents and
    // malformed paths.
    SetOK(found != nullptr);
  }
  if (!found) return StoreNothing(params, 3, 4);
  SetResultNode(params, place, found);
  if (HasArg(params, 3)) StoreText(params, 3, CollectNodeText(*found).text);
  StoreNameValueArrays(params, 4, GetXMLAttributeLists(*found));
}

// Changing ---------------------------------------------------------------------------------------

// Pairs of a name and a text, from argument n on. What is wrong is told last: others can close the
// document while it is shown.
void SetXMLAttributePairs(const CommandParams& params, DOMNode& element, int n) {
  // The flags remember what went wrong until all pairs are done. An empty name is skipped and the
  // pairs behind it still count, but a name without a text or an attribute that is refused ends
  // the loop. Pairs set before that stay set.
  bool hasNames = true, hasTexts = true, areValid = true;
  for (; areValid && HasArg(params, n); n += 2) {
    hasTexts = HasArg(params, n + 1);
    if (!hasTexts) break;
    const uint8_t type = ArgValue(params, n).type;
    // A name of any other type is passed over together with its text.
    if (type != kZvText && type != kZvString) continue;
    const std::string_view name = ArgText(params, n);
    if (name.empty())
      hasNames = false;
    else
      areValid = SetXMLAttribute(element, name, GetArgumentText(params, n + 1));
  }
  SetOK(areValid);
  if (!hasNames) FailXml(kNoAttributeNameError);
  if (!hasTexts) FailXml(kMissingArgumentError, RunningStatementText(params));
}

void CreateDocument(CommandParams& params) {
  SetResultText(params, WriteElementReference({}));
  const std::string name = GetArgumentText(params, 1);
  if (!IsXmlNameString(name)) return FailXml(kElementNameError);
  std::unique_ptr<XMLZvDoc> document =
      CreateXMLDocument(name, GetArgumentText(params, 2), gXmlDeclaration->encoding);
  SetOK(document != nullptr);
  if (!document) return;
  // Taken before the document moves into gXmlDocuments. Only the ownership moves, so the root
  // stays where it is and the reference remains valid.
  DOMNode& root = *document->GetDocument()->getDocumentElement();
  SetResultText(params, WriteElementReference(gXmlDocuments.Add(std::move(document))));
  SetXMLAttributePairs(params, root, 3);
}

void SetDeclaration(CommandParams& params) {
  XMLZvDoc* document = PlaceOf(params).document;
  if (!document) return FailXml(kNoDocumentToWriteError);
  const VText encoding(PView(GetArgumentText(params, 2)));
  const bool isKnown = IsSupportedEncoding(encoding);
  // An unknown encoding keeps the old one, yet the other settings are still applied. Its error is
  // told at the very end, when the document is no longer needed.
  if (isKnown) document->encoding = encoding;
  if (HasArg(params, 3)) document->GetDocument()->setXmlStandalone(ArgBoolean(params, 3));
  if (HasArg(params, 4)) document->indents = ArgBoolean(params, 4);
  SetOK(true);
  if (!isKnown) FailXml(kEncodingError);
}

// None: the user cancelled. The variable DOCUMENT names it.
std::optional<std::string> FileToWrite(std::string_view path, const std::string& name) {
  // Such a path is a POSIX path already and is used without asking the user. Others go through the
  // chooser and are turned into one below.
  if (path.starts_with('/')) {
    SetDocumentVariable(path);
    return ConvertPathForParser(path).path;
  }
  const std::optional<ChosenDocument> file =
      SelectDocumentToSave({.path = path, .defaultName = name, .type = kXmlDocuments});
  if (!file) return std::nullopt;
  VText hostPath;
  VFile(file->file).GetPosixPath(hostPath);
  return std::string(std::string_view(ByteView(hostPath, kUtf8CharSet)));
}

void ExportToFile(CommandParams& params) {
  Place place = PlaceOf(params);
  if (!place.document) return FailXml(kNoDocumentToWriteError);
  const std::string path = GetArgumentText(params, 2);
  const DOMNode* root = place.document->GetDocument()->getDocumentElement();
  // The root's name is offered for the file: a root "invoice" gives "invoice.xml".
  const std::optional<std::string> file = FileToWrite(path, root ? NameOfNode(*root) + ".xml" : "");
  // With an empty path no file means that the user cancelled, which is no error. With a path given
  // it is one.
  if (!file) return path.empty() ? SetOK(false) : FailXml(kNoXmlFile, path);
  place = PlaceOf(params);  // others ran while the user chose
  if (!place.document) return FailXml(kNoDocumentToWriteError);
  // The whole document is written in memory before the file is touched, so a failed export leaves
  // an existing file as it was.
  const std::optional<std::string> bytes = ExportXMLToBytes(*place.document, place.node);
  if (!bytes) return SetOK(false);
  if (file->empty() || ReplaceWholeFile(*file, *bytes) != 0) return FailXml(kNoXmlFile, path);
  SetOK(true);
}

void ExportToVariable(CommandParams& params) {
  constexpr size_t kLongestText = 32000;
  const Place place = PlaceOf(params);
  if (!place.document) {
    StoreNothing(params, 2);
    return FailXml(kNoDocumentToWriteError);
  }
  // The type of the variable decides the form: a blob gets bytes, anything else gets text.
  const bool isBlob = GetArgumentType(params, 2) == kZvBlob;
  const std::optional<std::string> written =
      isBlob ? ExportXMLToBytes(*place.document, place.node)
             : ExportXMLToText(*place.document, place.node, gXmlDeclaration->encoding);
  // The limit is for texts only. A longer one sets OK to false, whereas a blob may have any size.
  SetOK(written && (isBlob || written->size() <= kLongestText));
  written ? SetArgumentFromText(params, 2, *written) : EmptyTextArgument(params, 2);
}

void CreateElement(CommandParams& params) {
  const Place place = PlaceOf(params);
  if (!IsThere(place, kNoDocumentToWriteError)) return;
  const std::string path = GetArgumentText(params, 2);
  if (!IsValidElementPath(path)) return FailXml(kElementNameError);
  DOMNode* element = CreateElementByPath(*place.document, place.node, path);
  SetOK(element != nullptr);
  if (!element) return SetResultText(params, WriteElementReference({}));
  SetResultNode(params, place, element);
  // This sets OK anew, so a refused attribute makes it false although the element exists and its
  // reference has been returned.
  SetXMLAttributePairs(params, *element, 3);
}

void SetAttributes(CommandParams& params) {
  const Place place = PlaceOf(params);
  if (IsThere(place)) SetXMLAttributePairs(params, *place.node, 2);
}

void Rename(CommandParams& params) {
  const Place place = PlaceOf(params);
  if (IsThere(place))
    SetOK(RenameElement(*place.document, *place.node, GetArgumentText(params, 2)));
}

void SetValue(CommandParams& params) {
  const bool isCData = HasStar(params, params.Count());
  // A star at the end is not a value. With a reference, a path, a value and a star, 4 - 1 = 3 is
  // the value and argument 2 is the path; with a reference and a value alone, the value is
  // argument 2 and goes to the node itself.
  const int valueArgument = params.Count() - isCData;
  const Place place = PlaceOf(params);
  if (!place.document) return FailXml(kNoDocumentError);
  DOMNode* target = place.node;
  if (valueArgument > 2) {
    const std::string path = GetArgumentText(params, 2);
    if (!IsValidElementPath(path)) return FailXml(kElementNameError);
    // As in FindByPath, a node that is gone must not turn into a search from the document.
    const bool isLost = place.reference.node != 0 && !target;
    target = isLost ? nullptr : place.document->SelectNodes(target, path, true, false);
  }
  if (!target) return FailXml(kNoNodeError);
  SetOK(SetElementValue(*place.document, *target, GetArgumentText(params, valueArgument),
                        isCData ? ElementValue::kCData : ElementValue::kText));
}

void Remove(CommandParams& params) {
  const Place place = PlaceOf(params);
  if (!IsThere(place)) return;
  // Goes through the document, which also keeps the numbers of its nodes, rather than straight to
  // the DOM.
  place.document->RemoveNode(place.node);
  SetOK(true);
}

}  // namespace

// The four steps between elements are instances of Move, so another direction needs only a
// function from node to node and a line here.
void InstallDomCommands() {
  RegisterCommand(kParseXMLDocumentCommand, ParseDocument);
  RegisterCommand(kParseXMLBLOBCommand, ParseBlob);
  RegisterCommand(kGetLastParseErrorCommand, GetLastProblem);
  RegisterCommand(kXMLDocumentInfoCommand, GetDocumentInfo);
  RegisterCommand(kCloseXMLDocumentCommand, CloseDocument);
  RegisterCommand(kFirstChildElementCommand, Move<FirstChild>);
  RegisterCommand(kNextSiblingElementCommand, Move<NextSibling>);
  RegisterCommand(kPreviousSiblingElementCommand, Move<PreviousSibling>);
  RegisterCommand(kLastChildElementCommand, Move<LastChild>);
  RegisterCommand(kParentElementCommand, Parent);
  RegisterCommand(kChildElementByNameCommand, ChildByName);
  RegisterCommand(kCountChildElementsCommand, CountChildren);
  RegisterCommand(kCountElementAttributesCommand, CountAttributes);
  RegisterCommand(kGetAttributeByNameCommand, AttributeByName);
  RegisterCommand(kGetAttributeByIndexCommand, AttributeByIndex);
  RegisterCommand(kGetElementNameCommand, ElementName);
  RegisterCommand(kGetElementValueCommand, ElementValueAndCData);
  RegisterCommand(kFindElementByPathCommand, FindByPath);
  RegisterCommand(kCreateXMLDocumentCommand, CreateDocument);
  RegisterCommand(kSetDocumentDeclarationCommand, SetDeclaration);
  RegisterCommand(kExportXMLToFileCommand, ExportToFile);
  RegisterCommand(kExportXMLToVariableCommand, ExportToVariable);
  RegisterCommand(kCreateElementByPathCommand, CreateElement);
  RegisterCommand(kSetElementAttributesCommand, SetAttributes);
  RegisterCommand(kRenameElementCommand, Rename);
  RegisterCommand(kSetElementValueCommand, SetValue);
  RegisterCommand(kRemoveElementCommand, Remove);
}

}  // namespace zv
