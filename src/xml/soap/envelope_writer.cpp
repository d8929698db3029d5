/*
 * Builds the whole request as one UTF-8 text: prologue, optional header, body and end. The body
 * either takes the parameters as ready XML or wraps them, with their types, in an element named
 * after the method. Header elements, and parameters in the first form, can be references to open
 * XML documents, which are exported in place.
 */
#include "xml/soap/envelope_writer.h"

#include <optional>

#include "lang/values/value_ops.h"
#include "xml/dom/dom_output.h"
#include "xml/dom/xml_text.h"
#include "xml/soap/base64.h"

namespace zv {
namespace {

// An envelope has one declaration, its own.
std::string WithoutDeclaration(std::string xml) {
  const size_t start = xml.find("<?xml"), end = xml.find('>', start);
  return start == xml.npos || end == xml.npos ? xml : xml.substr(end + 1);
}

// None: the text refers to no open document.
std::optional<std::string> ReferencedDocument(const std::string& text) {
  // References have exactly 16 characters. A plain text of that length gets as far as the lookup
  // and is told apart there, by finding no document.
  if (text.size() != 16) return std::nullopt;
  XMLZvDoc* document = gXmlDocuments.Find(ReadElementReference(text).document);
  if (!document) return std::nullopt;
  // The document becomes part of an envelope in UTF-8, so it has to be exported in that encoding.
  document->encoding.FromCString("utf-8");
  return WithoutDeclaration(ExportXMLToBytes(*document, nullptr).value_or(""));
}

std::string Header(const std::vector<std::string>& elements) {
  if (elements.empty()) return {};
  std::string text = "<SOAP-ENV:Header>\n";
  // An element that refers to no open document adds nothing.
  for (const std::string& element : elements) text += ReferencedDocument(element).value_or("");
  return text + "</SOAP-ENV:Header>\n";
}

// The values are XML already and go in without escaping; names and types aren't used. Arrays, and
// parameters without a value, are left out.
std::string LiteralParameters(const std::vector<SoapParameter>& parameters) {
  std::string text;
  for (const SoapParameter& parameter : parameters) {
    if (parameter.isArray || parameter.texts.empty()) continue;
    const std::string& value = parameter.texts[0];
    const std::optional<std::string> document = ReferencedDocument(value);
    text += document ? *document : WithoutDeclaration(Utf8OfProgramText(value));
  }
  return text;
}

// A single value needs at least one text, since the first is read unchecked; an array may be
// empty. A type name given by the caller goes before the one derived from the type.
std::string Parameter(const SoapParameter& parameter, int32_t version) {
  const std::string name = EscapedForXml(parameter.name);
  const std::string type =
      "xsd:" + (parameter.typeName.empty() ? std::string(XmlTypeName(parameter.type, 1))
                                           : EscapedForXml(parameter.typeName));
  if (!parameter.isArray) {
    const std::string& value = parameter.texts[0];
    return "<" + name + " xsi:type=\"" + type + "\">" +
           (parameter.type == kZvBlob ? EncodeBase64(value) : EscapedForXml(value)) + "</" + name +
           ">\n";
  }
  const std::string count = std::to_string(parameter.texts.size());
  std::string text = "<" + name;
  // Three items of xsd:int give itemType="xsd:int" arraySize="3" in version 1, and
  // arrayType="xsd:int[3]" in the others.
  text += version == 1
              ? " SOAP-ENC:itemType=\"" + type + "\" SOAP-ENC:arraySize=\"" + count + "\">\n"
              : " SOAP-ENC:arrayType=\"" + type + "[" + count + "]\">\n";
  for (size_t i = 0; i < parameter.texts.size(); ++i) {
    // Version 0 numbers its items from zero, item0, item1 and so on; the others call each one
    // "item".
    const std::string item = version == 0 ? "item" + std::to_string(i) : "item";
    text += "\t<" + item + ">" + EscapedForXml(parameter.texts[i]) + "</" + item + ">\n";
  }
  return text + "</" + name + ">\n";
}

}  // namespace

std::string BuildSoapEnvelope(const SoapRequest& request, bool& hasTypes) {
  const SoapVersion version = request.version == 0 ? SoapVersion::k11 : SoapVersion::k12;
  std::string text = SoapPrologue(version) + Header(request.headers) + std::string(kSoapBody);
  hasTypes = true;
  // The lowest bit of the mode chooses the body without a method element. No types are written
  // there, so hasTypes stays true.
  if (request.mode & 1) {
    text += LiteralParameters(request.parameters);
  } else {
    const std::string method = "mns:" + EscapedForXml(request.method);
    text += "<" + method + " xmlns:mns=\"" + EscapedForXml(request.nameSpace) + "\"" +
            EncodingOfMethod(version) + ">\n";
    for (const SoapParameter& parameter : request.parameters) {
      // One unknown type is enough, and later parameters can't undo it. The envelope is still
      // built to its end; the caller decides whether to use it.
      hasTypes =
          hasTypes && !(parameter.typeName.empty() && XmlTypeName(parameter.type, 1).empty());
      text += Parameter(parameter, request.version);
    }
    text += "</" + method + ">\n";
  }
  return text + std::string(kSoapEnd);
}

}  // namespace zv
