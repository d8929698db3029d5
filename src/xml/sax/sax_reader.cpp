/*
 * Turns the parser of Xerces, which pushes its events, into a reader from which methods pull them
 * one by one. Next drives Parser in small steps; its callbacks append to fEvents, and Next stops
 * as soon as the first event there is whole. Take then hands the content over. Errors gather
 * beside the events in fProblems and fHasFailed, and an exception ends the parsing, though events
 * that wait are still given out. Readers keeps one reader for each file number from the first
 * GetSaxReader to EndSaxReader.
 */
#include "xml/sax/sax_reader.h"

#include <sys/stat.h>

#include <filesystem>
#include <map>
#include <xercesc/framework/LocalFileInputSource.hpp>
#include <xercesc/framework/XMLAttr.hpp>
#include <xercesc/framework/XMLDocumentHandler.hpp>
#include <xercesc/framework/XMLElementDecl.hpp>
#include <xercesc/framework/XMLPScanToken.hpp>
#include <xercesc/parsers/SAXParser.hpp>
#include <xercesc/sax/HandlerBase.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/XMLEntityResolver.hpp>

#include "platform/files/catalog.h"
#include "platform/files/forks.h"

namespace zv {
namespace {

// So much of a text is collected before it is handed out.
constexpr size_t kLongText = 1 << 20;

// A file that can't be examined counts as empty for the policy.
size_t SizeOf(const std::string& path) {
  struct stat info;
  return stat(path.c_str(), &info) == 0 ? static_cast<size_t>(info.st_size) : 0;
}

// Null leaves the target as it is. Add has cleared the texts before, so a part that is missing
// reads as empty.
void Put(const XMLCh* text, std::u16string& into) {
  if (text) into = text;
}

}  // namespace

// Slots from fEnd on hold old events, whose strings keep their memory when cleared. A new slot may
// move the whole vector: references to earlier events end with this call.
SaxEvent& SaxEventQueue::Add(SaxEventKind kind) {
  if (fEnd == fEvents.size()) fEvents.emplace_back();
  SaxEvent& event = fEvents[fEnd++];
  event.kind = kind;
  for (std::u16string& text : event.texts) text.clear();
  event.attributes.clear();
  event.isReturned = false;
  return event;
}

void SaxEventQueue::RemoveFirst() {
  // Slots are used again from the front once the queue runs empty: with fFirst 0 and fEnd 2, the
  // first call gives 1 and 2, the second 0 and 0. The queue mustn't be empty before.
  if (++fFirst == fEnd) fFirst = fEnd = 0;
}

// Receives the callbacks of the library and makes events of them. It writes straight into the
// policy, events and problems of its owner, which therefore has to outlive it.
class XMLZvSaxReader::Parser final : public xercesc::HandlerBase,
                                     public xercesc::XMLDocumentHandler {
 public:
  Parser(XMLZvSaxReader& owner, const std::string& path)
      : fOwner(owner),
        fParts(NewPartsResolver({std::filesystem::path(path).parent_path().string()})),
        fSource(VText(path, kUtf8CharSet).GetCPointer()),
        fParser(nullptr, owner.fPolicy->Memory()) {
    fParser.setValidationScheme(xercesc::SAXParser::Val_Never);
    fParser.setLoadExternalDTD(false);
    fParser.setSecurityManager(owner.fPolicy->Expansions());
    fParser.setXMLEntityResolver(fParts.get());
    fParser.setErrorHandler(this);
    // Unlike the plain document handler, this interface also reports the XML declaration and
    // comments, and tells CDATA from text.
    fParser.installAdvDocHandler(this);
  }

  // parseFirst reads the prolog and fills the token that parseNext needs, so it comes first and
  // just once. False: nothing is left to parse.
  bool ParseStep() {
    return std::exchange(fHasBegun, true) ? fParser.parseNext(fToken)
                                          : fParser.parseFirst(fSource, fToken);
  }

  void warning(const xercesc::SAXParseException& error) override {
    Note(error, XmlProblem::kWarning);
  }
  void error(const xercesc::SAXParseException& error) override { Note(error, XmlProblem::kError); }
  void fatalError(const xercesc::SAXParseException& error) override {
    Note(error, XmlProblem::kFatal);
  }

  void XMLDecl(const XMLCh* const version, const XMLCh* const encoding,
               const XMLCh* const standalone, const XMLCh* const) override {
    // The library gives the version first, the event has the encoding first. The fourth argument,
    // the encoding really in use, is dropped.
    Add(SaxEventKind::kDeclaration, encoding, version, standalone);
  }
  void docComment(const XMLCh* const text) override { Add(SaxEventKind::kComment, text); }
  void docPI(const XMLCh* const target, const XMLCh* const data) override {
    Add(SaxEventKind::kInstruction, target, data);
  }
  void docCharacters(const XMLCh* const characters, const XMLSize_t length,
                     const bool isCData) override {
    fOwner.fPolicy->AddText(length);
    // A piece joins the text that is last in the queue. After a comment or a tag the last event is
    // another one, and the text starts anew; CDATA isn't joined to anything.
    const bool continues =
        !isCData && !Events().IsEmpty() && Events().Last().kind == SaxEventKind::kText;
    SaxEvent& event =
        continues ? Events().Last() : Add(isCData ? SaxEventKind::kCData : SaxEventKind::kText);
    event.texts[0].append(characters, length);
  }
  void ignorableWhitespace(const XMLCh* const, const XMLSize_t, const bool) override {}

  void startElement(const xercesc::XMLElementDecl& declaration, const unsigned int,
                    const XMLCh* const, const xercesc::RefVectorOf<xercesc::XMLAttr>& attributes,
                    const XMLSize_t count, const bool isEmpty, const bool) override {
    // Depth and attributes are counted before anything is copied into an event.
    fOwner.fPolicy->EnterElement();
    for (XMLSize_t i = 0; i < count; ++i)
      fOwner.fPolicy->AddText(std::char_traits<XMLCh>::length(attributes.elementAt(i)->getValue()));
    SaxEvent& event = AddElement(SaxEventKind::kStartElement, declaration);
    for (XMLSize_t i = 0; i < count; ++i) {
      const xercesc::XMLAttr& attribute = *attributes.elementAt(i);
      auto& [name, value] = event.attributes.emplace_back();
      // Attributes keep their prefix within the name, while AddElement stores prefix and local
      // name of an element apart.
      Put(attribute.getQName(), name);
      Put(attribute.getValue(), value);
    }
    if (!isEmpty) return;
    // No endElement call follows for <a/>, so its end is added here, and it gives the same two
    // events as <a></a>. The reference `event` may be stale after that.
    fOwner.fPolicy->LeaveElement();
    AddElement(SaxEventKind::kEndElement, declaration);
  }
  void endElement(const xercesc::XMLElementDecl& declaration, const unsigned int, const bool,
                  const XMLCh* const) override {
    fOwner.fPolicy->LeaveElement();
    AddElement(SaxEventKind::kEndElement, declaration);
  }
  void endDocument() override { Add(SaxEventKind::kEndDocument); }
  void resetDocument() override {}
  void startDocument() override {}
  void startEntityReference(const xercesc::XMLEntityDecl&) override {}
  void endEntityReference(const xercesc::XMLEntityDecl&) override {}

 private:
  SaxEventQueue& Events() { return fOwner.fEvents; }
  SaxEvent& Add(SaxEventKind kind, const XMLCh* first = nullptr, const XMLCh* second = nullptr,
                const XMLCh* third = nullptr) {
    SaxEvent& event = Events().Add(kind);
    Put(first, event.texts[0]);
    Put(second, event.texts[1]);
    Put(third, event.texts[2]);
    return event;
  }
  SaxEvent& AddElement(SaxEventKind kind, const xercesc::XMLElementDecl& declaration) {
    const xercesc::QName& name = *declaration.getElementName();
    return Add(kind, name.getLocalPart(), name.getPrefix());
  }

  void Note(const xercesc::SAXParseException& error, XmlProblem::Severity severity) {
    fOwner.fProblems.push_back({.severity = severity,
                                .message = VText(std::u16string_view(error.getMessage())),
                                .line = static_cast<int32_t>(error.getLineNumber()),
                                .column = static_cast<int32_t>(error.getColumnNumber())});
  }

  // The order matters: fParser points to fParts and has to be destroyed before it.
  XMLZvSaxReader& fOwner;
  const std::unique_ptr<xercesc::XMLEntityResolver> fParts;
  const xercesc::LocalFileInputSource fSource;
  xercesc::SAXParser fParser;
  xercesc::XMLPScanToken fToken;
  bool fHasBegun = false;
};

// Parser's constructor uses fPolicy, so that is made first; the queue and the problems don't exist
// yet at that time.
XMLZvSaxReader::XMLZvSaxReader(const std::string& path)
    : fPolicy(std::make_unique<ParserPolicy>(SizeOf(path))),
      fParser(std::make_unique<Parser>(*this, path)) {}

// Here and not in the header, because unique_ptr needs the complete Parser to delete it.
XMLZvSaxReader::~XMLZvSaxReader() = default;

// Parts of a text come one by one, and are one event.
bool XMLZvSaxReader::NeedsMore() const {
  if (fEvents.IsEmpty()) return true;
  // A text alone in the queue may still grow. In "ab<b>" the "ab" is held back until the start of
  // b waits behind it. At 1,048,576 UTF-16 units it goes out unfinished, and the rest follows as a
  // further text event.
  return fEvents.Count() == 1 && fEvents.First().kind == SaxEventKind::kText &&
         fEvents.First().texts[0].size() < kLongText;
}

// What the last call returned is dropped first, unless Take has removed it. One step of the parser
// may bring no event or several, hence the loop; an event that waits behind a finished text is
// returned by the next call without parsing.
SaxEventKind XMLZvSaxReader::Next() {
  while (!fEvents.IsEmpty() && fEvents.First().isReturned) fEvents.RemoveFirst();
  while (!fHasEnded && NeedsMore()) fHasEnded = !ParseStep();
  if (fEvents.IsEmpty()) return SaxEventKind::kEndDocument;
  fEvents.First().isReturned = true;
  return fEvents.First().kind;
}

// Searches what is queued and doesn't parse, so Next has to come before it. When nothing fits, the
// queue is empty afterwards.
bool XMLZvSaxReader::Take(SaxEventKind kind, SaxEvent& event) {
  for (; !fEvents.IsEmpty(); fEvents.RemoveFirst()) {
    SaxEvent& first = fEvents.First();
    const bool isWanted = first.kind == kind || (first.kind == SaxEventKind::kEndElement &&
                                                 kind == SaxEventKind::kStartElement);
    if (!isWanted) continue;
    // The slot gets the caller's old strings in exchange, whose memory Add can use again.
    std::swap(event, first);
    fEvents.RemoveFirst();
    return true;
  }
  return false;
}

// Exceptions of the parser stop here. False makes Next set fHasEnded, so the parser isn't called
// again after a failure. Limits and lack of memory become a problem; other exceptions of the
// library just set fHasFailed.
bool XMLZvSaxReader::ParseStep() {
  try {
    return fParser->ParseStep();
  } catch (const BeyondParserLimits&) {
    fProblems.push_back({.severity = XmlProblem::kFatal, .isBeyondLimits = true});
  } catch (const xercesc::OutOfMemoryException&) {
    fProblems.push_back({.severity = XmlProblem::kFatal, .isBeyondLimits = true});
  } catch (const xercesc::XMLException&) {
    fHasFailed = true;
  } catch (const xercesc::SAXException&) {
    fHasFailed = true;
  }
  return false;
}

namespace {

std::map<int16_t, std::unique_ptr<XMLZvSaxReader>>& Readers() {
  static std::map<int16_t, std::unique_ptr<XMLZvSaxReader>> readers;
  return readers;
}

}  // namespace

XMLZvSaxReader* GetSaxReader(int16_t file) {
  const auto found = Readers().find(file);
  if (found != Readers().end()) return found->second.get();
  FSRef item;
  std::string path;
  // Nothing is stored on failure, so a later call tries again.
  if (GetForkInfo(file, &item, nullptr, nullptr) != 0 || FSRefMakePath(item, &path) != 0)
    return nullptr;
  return (Readers()[file] = std::make_unique<XMLZvSaxReader>(path)).get();
}

// Pointers from GetSaxReader end here. A reader left behind would answer for the next file that
// gets the same number.
void EndSaxReader(int16_t file) { Readers().erase(file); }

}  // namespace zv
