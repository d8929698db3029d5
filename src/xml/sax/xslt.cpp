/*
 * Each input first passes the program's own parser in Prepare, which yields bytes without a
 * document type or else a problem. Once both have passed, Transform hands them to Xalan, together
 * with the kept parameters and a resolver for the parts that the style sheet asks for. Problems
 * that Xalan reports to a listener, returns or throws all end in SetError, which keeps the first.
 * So ResetError has to come before a command whose own problem is wanted.
 */
#include "xml/sax/xslt.h"

#include <sstream>
#include <streambuf>
#include <xalanc/XSLT/ProblemListener.hpp>
#include <xalanc/XSLT/XSLTInputSource.hpp>
#include <xalanc/XSLT/XSLTResultTarget.hpp>
#include <xalanc/XalanTransformer/XalanTransformer.hpp>
#include <xercesc/dom/DOM.hpp>
#include <xercesc/sax/HandlerBase.hpp>
#include <xercesc/sax/InputSource.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/XMLEntityResolver.hpp>
#include <xercesc/util/XMLResourceIdentifier.hpp>

#include "shell/base/xml_prefs.h"
#include "xml/dom/xml_text.h"
#include "xml/sax/sax_pass.h"

namespace zv {
namespace {

// For one transformation. Style sheets that call themselves for ever end here.
constexpr size_t kMemory = size_t{512} << 20;

// The static runs its initialiser once, even if several threads arrive together. The XML library
// goes first, because Xalan is built on Xerces.
void StartXsltEngines() {
  static const bool isStarted = [] {
    StartXmlLibrary();
    xalanc::XalanTransformer::initialize();
    return true;
  }();
  (void)isStarted;
}

// The base class ignores the other events, so a pass with this handler only checks the document
// and notes whether it has a type.
class TypeNoticer final : public xercesc::DefaultHandler {
 public:
  void startDTD(const XMLCh* const, const XMLCh* const, const XMLCh* const) override {
    hasType = true;
  }
  bool hasType = false;
};

// removeChild hands the node back to the caller, hence the release. The document is only lent to
// the serializer: its bytes are copied out first, then it is detached again.
std::string WithoutType(xercesc::DOMDocument& document) {
  if (xercesc::DOMDocumentType* type = document.getDoctype()) document.removeChild(type)->release();
  VXmlPrefs tree;
  tree.AttachDocument(&document);
  tree.Serialize(false);
  std::string bytes(tree.GetBytes());
  tree.AttachDocument(nullptr);
  return bytes;
}

// Reads straight from the string's memory, without a copy. The string must outlive the buffer and
// stay unchanged; at its end the base class reports the end of the stream.
class BytesBuffer final : public std::streambuf {
 public:
  explicit BytesBuffer(std::string& bytes) {
    setg(bytes.data(), bytes.data(), bytes.data() + bytes.size());
  }
};

// What a style sheet imports, includes and asks for with document(). One that came from a file may
// read files, all others nothing, and nobody the network.
class PartsForStyleSheet final : public xercesc::EntityResolver {
 public:
  explicit PartsForStyleSheet(const std::string& path)
      : fPath(VText(path, kUtf8CharSet).GetView()),
        fParts(NewPartsResolver(path.empty() ? std::vector<std::string>()
                                             : std::vector<std::string>{"/"})) {}
  // This interface passes two ids only, while the program's resolver wants a full identifier. The
  // path of the style sheet is added as the base for relative names.
  xercesc::InputSource* resolveEntity(const XMLCh* const publicId,
                                      const XMLCh* const systemId) override {
    xercesc::XMLResourceIdentifier part(xercesc::XMLResourceIdentifier::ExternalEntity, systemId,
                                        nullptr, publicId, fPath.c_str());
    return fParts->resolveEntity(&part);
  }

 private:
  const std::u16string fPath;
  const std::unique_ptr<xercesc::XMLEntityResolver> fParts;
};

// Both kinds of problems that the library tells of.
class Problems final : public xercesc::HandlerBase, public xalanc::ProblemListener {
 public:
  explicit Problems(XSLTCommands& owner) : fOwner(owner) {}

  // Errors that a parser could recover from count as failures too. Warnings stay with the base
  // class, which ignores them.
  void error(const xercesc::SAXParseException& error) override { fatalError(error); }
  void fatalError(const xercesc::SAXParseException& error) override {
    fOwner.SetError(ProgramText(error.getMessage()));
  }

  void setPrintWriter(xalanc::PrintWriter*) override {}
  void problem(eSource, eClassification classification, const xalanc::XalanDOMString& message,
               const xalanc::Locator* place, const xalanc::XalanNode*) override {
    Note(classification, message, place ? place->getLineNumber() : 0,
         place ? place->getColumnNumber() : 0);
  }
  void problem(eSource, eClassification classification, const xalanc::XalanDOMString& message,
               const xalanc::XalanNode*) override {
    Note(classification, message, 0, 0);
  }
  void problem(eSource, eClassification classification, const xalanc::XalanNode*,
               const xalanc::ElemTemplateElement*, const xalanc::XalanDOMString& message,
               const xalanc::XalanDOMChar*, xalanc::XalanFileLoc line,
               xalanc::XalanFileLoc column) override {
    Note(classification, message, line, column);
  }

 private:
  void Note(eClassification classification, const xalanc::XalanDOMString& message,
            xalanc::XalanFileLoc line, xalanc::XalanFileLoc column) {
    const auto number = [](xalanc::XalanFileLoc location) {  // the greatest ones: not known
      return location > INT32_MAX ? 0 : static_cast<int32_t>(location);
    };
    if (classification == eERROR)
      fOwner.SetError(ProgramText(message.c_str()), number(line), number(column));
  }

  XSLTCommands& fOwner;
};

std::string AddressOfFile(const std::string& path) {
  std::string address = path.empty() ? "" : "file://";
  for (const char c : path) {
    if (c == ' ' || c == '%' || c == '#' || c == '?') {
      constexpr char kDigits[] = "0123456789ABCDEF";
      address += {'%', kDigits[c >> 4 & 15], kDigits[c & 15]};
    } else {
      address += c;
    }
  }
  return address;
}

}  // namespace

// One failure can be told twice, first by a listener with its line and then by the transformer
// without it. Keeping the first keeps the place.
void XSLTCommands::SetError(std::string text, int32_t line, int32_t column) {
  if (!fProblem.isSet) fProblem = {true, std::move(text), line, column};
}

// The library reads with a parser that takes no limits. So ours goes first, and a document type,
// which could make it grow, never gets there.
bool XSLTCommands::Prepare(const XmlBytes& document, std::string& bytes) {
  // This pass finds malformed input and notes a document type. Without either, the bytes go on
  // unchanged and no tree is built.
  TypeNoticer noticer;
  std::optional<XmlProblem> problem = RunSaxPass({document.bytes, document.path}, noticer);
  if (!problem && !noticer.hasType) {
    bytes = document.bytes;
    return true;
  }
  if (!problem) {
    DomParser::Settings settings;
    if (!document.folder.empty()) settings.folders.push_back(document.folder);
    // Returning false at the first real problem stops the parser; warnings let it go on.
    DomParser parser(std::move(settings), [&](const XmlProblem& found) {
      if (found.severity != XmlProblem::kWarning) problem = found;
      return !problem;
    });
    if (xercesc::DOMDocument* tree = parser.Parse({document.bytes, document.path});
        tree && !problem)
      bytes = WithoutType(*tree);
  }
  if (problem) {
    SetError(std::string(FormatParserErrorText(*problem).View()), problem->line, problem->column);
  }
  return !problem;
}

std::string XSLTCommands::Transform(const XmlBytes& source, const XmlBytes& styleSheet) {
  StartXsltEngines();
  std::string sourceBytes, sheetBytes;
  if (!Prepare(source, sourceBytes) || !Prepare(styleSheet, sheetBytes)) return {};

  // The policy, the handlers, the buffers and the streams are declared before the transformer,
  // which uses them through pointers and references. So they are still there when it is destroyed.
  ParserPolicy policy(0, {.addedText = kMemory / 6});
  Problems problems(*this);
  PartsForStyleSheet parts(styleSheet.path);
  BytesBuffer sourceBuffer(sourceBytes), sheetBuffer(sheetBytes);
  std::istream sourceStream(&sourceBuffer), sheetStream(&sheetBuffer);
  std::ostringstream result;
  try {
    xalanc::XalanTransformer transformer(*policy.Memory());
    transformer.setErrorHandler(&problems);
    transformer.setProblemListener(&problems);
    transformer.setEntityResolver(&parts);
    // Values are expressions: 'red' in quotes is a text, while red without them selects elements
    // of that name. The parameters aren't cleared here, so they hold for later transformations
    // too.
    for (const auto& [name, value] : fParameters)
      transformer.setStylesheetParam(name.c_str(), value.c_str());
    xalanc::XSLTInputSource sourceInput(sourceStream), sheetInput(sheetStream);
    // A stream has no address of its own. These ids give Xalan the base from which relative
    // references are resolved.
    sourceInput.setSystemId(VText(AddressOfFile(source.path), kUtf8CharSet).GetCPointer());
    sheetInput.setSystemId(VText(AddressOfFile(styleSheet.path), kUtf8CharSet).GetCPointer());
    // Zero means success. Otherwise the last error is offered to SetError, which drops it if a
    // listener has already told of one.
    if (transformer.transform(sourceInput, sheetInput, xalanc::XSLTResultTarget(result)) == 0)
      return result.str();
    SetError(ProgramText(VText(std::string(transformer.getLastError()), kUtf8CharSet).GetView()));
  } catch (const xercesc::OutOfMemoryException&) {
    // This exception derives neither from XMLException nor from std::exception, so it needs a
    // clause of its own.
    SetError("The style sheet needs too much memory.");
  } catch (const xercesc::XMLException& error) {
    SetError(ProgramText(error.getMessage()));
  } catch (const xercesc::SAXException& error) {
    SetError(ProgramText(error.getMessage()));
  } catch (const std::exception& error) {
    SetError(error.what());
  }
  // A successful transformation can give an empty text too; GetProblem tells the two apart.
  return {};
}

}  // namespace zv
