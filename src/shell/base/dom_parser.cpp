/*
 * Parses XML into a DOM tree with Xerces while a ParserPolicy counts levels, text and memory.
 * Parse() makes a policy for the one document, then a Parser that takes its memory from that
 * policy and serves the library as error handler and entity handler. Callbacks for elements and
 * text count first and then go on to DOMLSParserImpl, which builds the tree. Problems that the
 * library reports reach fHandler through handleError(); exceptions that end the parse are turned
 * by Parse() into a fatal problem and a null document.
 */
#include "shell/base/dom_parser.h"

#include <xercesc/dom/DOM.hpp>
#include <xercesc/framework/Wrapper4InputSource.hpp>
#include <xercesc/framework/XMLAttr.hpp>
#include <xercesc/internal/XMLScanner.hpp>
#include <xercesc/parsers/DOMLSParserImpl.hpp>
#include <xercesc/sax/Locator.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/XMLEntityResolver.hpp>
#include <xercesc/util/XMLResourceIdentifier.hpp>

namespace zv {

// The library's parser, which tells the policy what it reads.
class DomParser::Parser final : public xercesc::DOMLSParserImpl, public xercesc::DOMErrorHandler {
 public:
  explicit Parser(DomParser& owner)
      : DOMLSParserImpl(nullptr, owner.fPolicy->Memory()),
        fOwner(owner),
        fParts(NewPartsResolver(owner.fSettings.folders)) {
    const Settings& settings = owner.fSettings;
    setParameter(xercesc::XMLUni::fgDOMNamespaces, true);
    setParameter(xercesc::XMLUni::fgDOMEntities, settings.keepsEntities);
    // Together with the next setting this lets a validation error end the parse, as a fatal one
    // does.
    setParameter(xercesc::XMLUni::fgXercesValidationErrorAsFatal, true);
    setParameter(xercesc::XMLUni::fgXercesContinueAfterFatalError, false);
    setParameter(xercesc::XMLUni::fgDOMValidate, settings.validates);
    if (!settings.validates) setParameter(xercesc::XMLUni::fgXercesLoadExternalDTD, false);
    setParameter(xercesc::XMLUni::fgXercesSecurityManager, owner.fPolicy->Expansions());
    setParameter(xercesc::XMLUni::fgDOMErrorHandler, static_cast<DOMErrorHandler*>(this));
    getScanner()->setEntityHandler(this);  // else it opens files by itself
  }

  bool handleError(const xercesc::DOMError& error) override {
    XmlProblem problem;
    // The library's severities begin at 1 for a warning, ours at 0: its fatal error, 3, becomes 2,
    // which is kFatal.
    problem.severity = static_cast<XmlProblem::Severity>(
        std::max(error.getSeverity() - xercesc::DOMError::DOM_SEVERITY_WARNING, 0));
    problem.message.SetUniChars(error.getMessage());
    if (const xercesc::DOMLocator* place = error.getLocation()) {
      problem.line = static_cast<int32_t>(place->getLineNumber());
      problem.column = static_cast<int32_t>(place->getColumnNumber());
    }
    return fOwner.fHandler(problem);
  }

  // Gives the place that Count() kept. Line and column stay 0 when the memory ran out, since that
  // exception isn't caught in Count().
  void ReportBeyondLimits() {
    XmlProblem problem{.severity = XmlProblem::kFatal, .isBeyondLimits = true};
    problem.line = fLine;
    problem.column = fColumn;
    fOwner.fHandler(problem);
  }

  void startElement(const xercesc::XMLElementDecl& declaration, const unsigned int uri,
                    const XMLCh* const prefix,
                    const xercesc::RefVectorOf<xercesc::XMLAttr>& attributes, const XMLSize_t count,
                    const bool isEmpty, const bool isRoot) override {
    // Counted before the library builds the element, so that nothing more is added to the tree
    // once a limit is passed. Values of attributes count as text because entities are expanded in
    // them too.
    Count([&] {
      fOwner.fPolicy->EnterElement();
      if (isEmpty) fOwner.fPolicy->LeaveElement();
      // The scanner uses its vector again for other elements, so it may hold more entries than
      // this element has; count is what matters.
      for (XMLSize_t i = 0; i < count; ++i)
        fOwner.fPolicy->AddText(
            std::char_traits<XMLCh>::length(attributes.elementAt(i)->getValue()));
    });
    DOMLSParserImpl::startElement(declaration, uri, prefix, attributes, count, isEmpty, isRoot);
  }
  void endElement(const xercesc::XMLElementDecl& declaration, const unsigned int uri,
                  const bool isRoot, const XMLCh* const prefix) override {
    fOwner.fPolicy->LeaveElement();
    DOMLSParserImpl::endElement(declaration, uri, isRoot, prefix);
  }
  void docCharacters(const XMLCh* const characters, const XMLSize_t length,
                     const bool isCData) override {
    // The text of an entity arrives here at each use, so a short document that unfolds into a long
    // one is measured by what it yields.
    Count([&] { fOwner.fPolicy->AddText(length); });
    DOMLSParserImpl::docCharacters(characters, length, isCData);
  }

  void doctypeDecl(const xercesc::DTDElementDecl& declaration, const XMLCh* const publicId,
                   const XMLCh* const systemId, const bool hasInternal,
                   const bool hasExternal) override {
    // Kept for resolveEntity(), which knows the request for the document type by it. Null when the
    // document names no external one.
    if (systemId) fTypeId = systemId;
    DOMLSParserImpl::doctypeDecl(declaration, publicId, systemId, hasInternal, hasExternal);
  }
  xercesc::InputSource* resolveEntity(xercesc::XMLResourceIdentifier* part) override {
    const std::optional<XmlInput>& type = fOwner.fSettings.documentType;
    // The given type answers the first request with this id. Clearing fTypeId sends a later
    // request with the same id to the folders, like that for any other part.
    if (type && part->getSystemId() && fTypeId == part->getSystemId()) {
      fTypeId.clear();
      return NewInputSource(*type);
    }
    return fParts->resolveEntity(part);
  }

 private:
  template <class Work>
  void Count(Work work) {
    // The place is read here, while the scanner still stands at it. Parse() sees the exception
    // only after the scan has been left.
    try {
      work();
    } catch (const BeyondParserLimits&) {
      const xercesc::Locator* place = getScanner()->getLocator();
      fLine = static_cast<int32_t>(place->getLineNumber());
      fColumn = static_cast<int32_t>(place->getColumnNumber());
      throw;
    }
  }

  DomParser& fOwner;
  const std::unique_ptr<xercesc::XMLEntityResolver> fParts;
  std::u16string fTypeId;  // of the document type that is still to be asked for
  int32_t fLine = 0, fColumn = 0;
};

DomParser::DomParser(Settings settings, ProblemHandler handler)
    : fSettings(std::move(settings)), fHandler(std::move(handler)) {}

// Defined here because Parser is complete only in this file. fParser is declared after fPolicy and
// so goes first, while the memory it gives back still has its owner.
DomParser::~DomParser() = default;

xercesc::DOMDocument* DomParser::Parse(const XmlInput& input) {
  // Must come before the Parser, whose constructor already asks the policy for its memory and its
  // expansion limit.
  fPolicy = std::make_unique<ParserPolicy>(input.bytes.size(), fSettings.limits);
  const auto fail = [this](const XMLCh* message) {
    fHandler({.severity = XmlProblem::kFatal, .message = VText(std::u16string_view(message))});
  };
  try {
    fParser = std::make_unique<Parser>(*this);
    // The wrapper owns the source, but the source only points to the bytes of the input, which
    // have to stay until the parse is over.
    const xercesc::Wrapper4InputSource source(NewInputSource(input));
    xercesc::DOMDocument* document = fParser->parse(&source);
    // The tree keeps using the policy's memory after the parse. Without this, later changes to it
    // would run into the limit meant for reading.
    fPolicy->LiftMemoryLimit();
    return document;
  } catch (const BeyondParserLimits&) {
    // What was read so far isn't returned, but it stays allocated until this DomParser goes.
    fParser->ReportBeyondLimits();
  } catch (const xercesc::OutOfMemoryException&) {
    // This exception isn't an XMLException in Xerces, so it needs a clause of its own.
    fParser->ReportBeyondLimits();
  } catch (const xercesc::XMLException& error) {
    fail(error.getMessage());
  } catch (const xercesc::DOMException& error) {
    fail(error.getMessage());
  }
  return nullptr;
}

}  // namespace zv
