/*
 * Takes a document through a SAX2 reader of Xerces in one go and turns whatever stops it into one
 * XmlProblem. CountingReader sits between scanner and handler: it tells the ParserPolicy of depth
 * and text first, then lets the base class pass the event on. Fatal errors that the parser reports
 * end up in FirstError, while refusals by the handler, exceeded limits and lack of memory arrive
 * as exceptions.
 */
#include "xml/sax/sax_pass.h"

#include <xercesc/framework/XMLAttr.hpp>
#include <xercesc/framework/XMLDocumentHandler.hpp>
#include <xercesc/parsers/SAX2XMLReaderImpl.hpp>
#include <xercesc/sax/InputSource.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/XMLEntityResolver.hpp>

namespace zv {
namespace {

// Tells the policy what is read, before the handler hears of it.
class CountingReader final : public xercesc::SAX2XMLReaderImpl {
 public:
  explicit CountingReader(ParserPolicy& policy)
      : SAX2XMLReaderImpl(policy.Memory()), fPolicy(policy) {}

  void startElement(const xercesc::XMLElementDecl& declaration, const unsigned int uri,
                    const XMLCh* const prefix,
                    const xercesc::RefVectorOf<xercesc::XMLAttr>& attributes, const XMLSize_t count,
                    const bool isEmpty, const bool isRoot) override {
    fPolicy.EnterElement();
    // The scanner makes no endElement call for an element like <a/>, so it is left here. Otherwise
    // the counted depth would grow with each of them.
    if (isEmpty) fPolicy.LeaveElement();
    // Values of attributes don't come through docCharacters, so their length is added here.
    for (XMLSize_t i = 0; i < count; ++i)
      fPolicy.AddText(std::char_traits<XMLCh>::length(attributes.elementAt(i)->getValue()));
    SAX2XMLReaderImpl::startElement(declaration, uri, prefix, attributes, count, isEmpty, isRoot);
  }
  void endElement(const xercesc::XMLElementDecl& declaration, const unsigned int uri,
                  const bool isRoot, const XMLCh* const prefix) override {
    fPolicy.LeaveElement();
    SAX2XMLReaderImpl::endElement(declaration, uri, isRoot, prefix);
  }
  void docCharacters(const XMLCh* const characters, const XMLSize_t length,
                     const bool isCData) override {
    fPolicy.AddText(length);
    SAX2XMLReaderImpl::docCharacters(characters, length, isCData);
  }

  // Handlers are to hear of those, too, that declare nothing.
  void doctypeDecl(const xercesc::DTDElementDecl& declaration, const XMLCh* const publicId,
                   const XMLCh* const systemId, const bool, const bool hasExternal) override {
    // The fourth argument claims an internal subset. For <!DOCTYPE a>, which has neither an
    // internal nor an external one, the base class would otherwise not call startDTD.
    SAX2XMLReaderImpl::doctypeDecl(declaration, publicId, systemId, true, hasExternal);
  }

 private:
  ParserPolicy& fPolicy;
};

// Keeps the first fatal error, with its place, and lets warnings and lesser errors pass, as these
// don't keep a document from being read.
class FirstError final : public xercesc::ErrorHandler {
 public:
  void warning(const xercesc::SAXParseException&) override {}
  void error(const xercesc::SAXParseException&) override {}
  void fatalError(const xercesc::SAXParseException& error) override {
    if (problem) return;
    problem = {.severity = XmlProblem::kFatal,
               .message = VText(std::u16string_view(error.getMessage())),
               .line = static_cast<int32_t>(error.getLineNumber()),
               .column = static_cast<int32_t>(error.getColumnNumber())};
  }
  void resetErrors() override {}

  std::optional<XmlProblem> problem;
};

// For exceptions that carry a message but no place; line and column keep their defaults.
XmlProblem Failure(const XMLCh* message) {
  return {.severity = XmlProblem::kFatal, .message = VText(std::u16string_view(message))};
}

}  // namespace

std::optional<XmlProblem> RunSaxPass(const XmlInput& input, xercesc::DefaultHandler& handler) {
  // Policy, resolver, source and errors are made before the reader and so outlive it. It takes its
  // memory from the policy and holds plain pointers to the others.
  ParserPolicy policy(input.bytes.size());
  const std::unique_ptr<xercesc::XMLEntityResolver> nothing = NewPartsResolver({});
  const std::unique_ptr<xercesc::InputSource> source(NewInputSource(input));
  FirstError errors;
  try {
    CountingReader reader(policy);
    reader.setFeature(xercesc::XMLUni::fgSAX2CoreNameSpaces, true);
    // With this feature xmlns attributes are reported among the attributes, too.
    reader.setFeature(xercesc::XMLUni::fgSAX2CoreNameSpacePrefixes, true);
    reader.setFeature(xercesc::XMLUni::fgSAX2CoreValidation, false);
    reader.setFeature(xercesc::XMLUni::fgXercesSchema, false);
    reader.setFeature(xercesc::XMLUni::fgXercesLoadExternalDTD, false);
    reader.setProperty(xercesc::XMLUni::fgXercesSecurityManager, policy.Expansions());
    reader.setXMLEntityResolver(nothing.get());
    // The handler is an ErrorHandler as well, but isn't installed as one: its own error methods
    // aren't called.
    reader.setErrorHandler(&errors);
    reader.setContentHandler(&handler);
    reader.setLexicalHandler(&handler);
    reader.parse(*source);
  } catch (const BeyondParserLimits&) {
    return XmlProblem{.severity = XmlProblem::kFatal, .isBeyondLimits = true};
  } catch (const xercesc::OutOfMemoryException&) {
    return XmlProblem{.severity = XmlProblem::kFatal, .isBeyondLimits = true};
  } catch (const xercesc::SAXException& error) {
    return Failure(error.getMessage());
  } catch (const xercesc::XMLException& error) {
    return Failure(error.getMessage());
  }
  return errors.problem;
}

}  // namespace zv
