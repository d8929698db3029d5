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

size_t SizeOf(const std::string& path) {
  struct stat info;
  return stat(path.c_str(), &info) == 0 ? static_cast<size_t>(info.st_size) : 0;
}

std::u16string TextOf(const XMLCh* text) { return text ? text : u""; }

}  // namespace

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
    fParser.installAdvDocHandler(this);
  }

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
    Add({SaxEventKind::kDeclaration, {TextOf(encoding), TextOf(version), TextOf(standalone)}});
  }
  void docComment(const XMLCh* const text) override {
    Add({SaxEventKind::kComment, {TextOf(text)}});
  }
  void docPI(const XMLCh* const target, const XMLCh* const data) override {
    Add({SaxEventKind::kInstruction, {TextOf(target), TextOf(data)}});
  }
  void docCharacters(const XMLCh* const characters, const XMLSize_t length,
                     const bool isCData) override {
    fOwner.fPolicy->AddText(length);
    const std::u16string_view text(characters, length);
    if (!isCData && !Events().empty() && Events().back().kind == SaxEventKind::kText) {
      Events().back().texts[0] += text;
    } else {
      Add({isCData ? SaxEventKind::kCData : SaxEventKind::kText, {std::u16string(text)}});
    }
  }
  void ignorableWhitespace(const XMLCh* const, const XMLSize_t, const bool) override {}

  void startElement(const xercesc::XMLElementDecl& declaration, const unsigned int,
                    const XMLCh* const, const xercesc::RefVectorOf<xercesc::XMLAttr>& attributes,
                    const XMLSize_t count, const bool isEmpty, const bool) override {
    fOwner.fPolicy->EnterElement();
    SaxEvent event = Element(SaxEventKind::kStartElement, declaration);
    for (XMLSize_t i = 0; i < count; ++i) {
      const xercesc::XMLAttr& attribute = *attributes.elementAt(i);
      event.attributes.emplace_back(TextOf(attribute.getQName()), TextOf(attribute.getValue()));
      fOwner.fPolicy->AddText(event.attributes.back().second.size());
    }
    Add(std::move(event));
    if (!isEmpty) return;
    fOwner.fPolicy->LeaveElement();
    Add(Element(SaxEventKind::kEndElement, declaration));
  }
  void endElement(const xercesc::XMLElementDecl& declaration, const unsigned int, const bool,
                  const XMLCh* const) override {
    fOwner.fPolicy->LeaveElement();
    Add(Element(SaxEventKind::kEndElement, declaration));
  }
  void endDocument() override { Add({SaxEventKind::kEndDocument}); }
  void resetDocument() override {}
  void startDocument() override {}
  void startEntityReference(const xercesc::XMLEntityDecl&) override {}
  void endEntityReference(const xercesc::XMLEntityDecl&) override {}

 private:
  std::deque<SaxEvent>& Events() { return fOwner.fEvents; }
  void Add(SaxEvent event) { Events().push_back(std::move(event)); }

  static SaxEvent Element(SaxEventKind kind, const xercesc::XMLElementDecl& declaration) {
    const xercesc::QName& name = *declaration.getElementName();
    return {kind, {TextOf(name.getLocalPart()), TextOf(name.getPrefix())}};
  }

  void Note(const xercesc::SAXParseException& error, XmlProblem::Severity severity) {
    fOwner.fProblems.push_back({.severity = severity,
                                .message = VText(std::u16string_view(error.getMessage())),
                                .line = static_cast<int32_t>(error.getLineNumber()),
                                .column = static_cast<int32_t>(error.getColumnNumber())});
  }

  XMLZvSaxReader& fOwner;
  const std::unique_ptr<xercesc::XMLEntityResolver> fParts;
  const xercesc::LocalFileInputSource fSource;
  xercesc::SAXParser fParser;
  xercesc::XMLPScanToken fToken;
  bool fHasBegun = false;
};

XMLZvSaxReader::XMLZvSaxReader(const std::string& path)
    : fPolicy(std::make_unique<ParserPolicy>(SizeOf(path))),
      fParser(std::make_unique<Parser>(*this, path)) {}

XMLZvSaxReader::~XMLZvSaxReader() = default;

// Parts of a text come one by one, and are one event.
bool XMLZvSaxReader::NeedsMore() const {
  if (fEvents.empty()) return true;
  return fEvents.size() == 1 && fEvents[0].kind == SaxEventKind::kText &&
         fEvents[0].texts[0].size() < kLongText;
}

SaxEventKind XMLZvSaxReader::Next() {
  while (!fEvents.empty() && fEvents.front().isReturned) fEvents.pop_front();
  while (!fHasEnded && NeedsMore()) fHasEnded = !ParseStep();
  if (fEvents.empty()) return SaxEventKind::kEndDocument;
  fEvents.front().isReturned = true;
  return fEvents.front().kind;
}

bool XMLZvSaxReader::Take(SaxEventKind kind, SaxEvent& event) {
  while (!fEvents.empty()) {
    event = std::move(fEvents.front());
    fEvents.pop_front();
    if (event.kind == kind ||
        (event.kind == SaxEventKind::kEndElement && kind == SaxEventKind::kStartElement))
      return true;
  }
  return false;
}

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
  if (GetForkInfo(file, &item, nullptr, nullptr) != 0 || FSRefMakePath(item, &path) != 0)
    return nullptr;
  return (Readers()[file] = std::make_unique<XMLZvSaxReader>(path)).get();
}

void EndSaxReader(int16_t file) { Readers().erase(file); }

}  // namespace zv
