#include "web/soap/soap_reply.h"

#include <algorithm>

#include "xml/soap/base64.h"

namespace zv {
namespace {

std::string TextOf(const SoapOutput& output) {
  if (output.texts.empty()) return {};
  const bool isEncoded = output.type == kZvBlob && output.declaredType != kZvText;
  return isEncoded ? EncodeBase64(output.texts[0]) : EscapedForXml(output.texts[0]);
}

std::string Array(const SoapOutput& output, size_t number) {
  return "<SOAP-ENC:Array id=\"ref-" + std::to_string(number) +
         "\" SOAP-ENC:arrayType=\"xsd:" + std::string(XmlTypeName(output.type, 0)) + "[" +
         std::to_string(output.texts.size()) + "]\">" +
         WriteArrayItems(output.texts, SoapStyle::kRpc) + "</SOAP-ENC:Array>";
}

std::string_view CodeOf(SoapVersion version, SoapFault fault) {
  const bool is12 = version == SoapVersion::k12;
  switch (fault) {
    case SoapFault::kVersionMismatch: return "VersionMismatch";
    case SoapFault::kMustUnderstand: return "MustUnderstand";
    case SoapFault::kClient: return is12 ? "Sender" : "Client";
    default: return is12 ? "Receiver" : "Server";
  }
}

}  // namespace

std::string WriteArrayItems(const std::vector<std::string>& texts, SoapStyle style) {
  std::string items;
  for (size_t i = 0; i < texts.size(); ++i) {
    const std::string name =
        style == SoapStyle::kDocument ? "ns1:item" : "item" + std::to_string(i + 1);
    items += "<" + name + ">" + EscapedForXml(texts[i]) + "</" + name + ">\n";
  }
  return items;
}

std::string SoapResponse(const SoapCall& call, const std::vector<SoapOutput>& outputs,
                         SoapStyle style) {
  const SoapVersion version = call.envelope.version;
  const bool isDocument = style == SoapStyle::kDocument;
  const std::string element = "ns1:" + EscapedForXml(call.method.name) + "Response";
  std::string text = SoapPrologue(version) + std::string(kSoapBody) + "<" + element +
                     " xmlns:ns1=\"" + EscapedForXml(call.envelope.nameSpace) + "\"" +
                     (isDocument ? "" : EncodingOfMethod(version)) + ">\n";
  // 1.2 wants to be told which element is the result.
  const bool hasResult = std::ranges::any_of(outputs, &SoapOutput::isResult);
  bool tellsResult = !isDocument && version == SoapVersion::k12;
  std::string arrays;
  size_t arrayCount = 0;
  for (const SoapOutput& output : outputs) {
    const std::string name = (isDocument ? "ns1:" : "") + EscapedForXml(output.name);
    if (output.isArray && isDocument) {
      text += "\t<" + name + ">" + WriteArrayItems(output.texts, style) + "\t</" + name + ">";
    } else if (output.isArray) {
      text += "\t<" + name + " href=\"#ref-" + std::to_string(++arrayCount) + "\"/>";
      arrays += Array(output, arrayCount);
    } else {
      if (tellsResult && (output.isResult || !hasResult)) {
        text += "\t<rpc:result xmlns:rpc=\"" + std::string(kSoapRpc12) + "\">" + name +
                "</rpc:result>\n";
        tellsResult = false;
      }
      const std::string type =
          " xsi:type=\"xsd:" + std::string(XmlTypeName(output.type, output.declaredType)) + "\"";
      text += "\t<" + name + (isDocument ? "" : type) + ">" + TextOf(output) + "</" + name + ">\n";
    }
  }
  return text + "</" + element + ">\n" + arrays + std::string(kSoapEnd);
}

std::string SoapFaultReply(SoapVersion version, SoapFault fault, std::string_view message) {
  const std::string code = "SOAP-ENV:" + std::string(CodeOf(version, fault));
  const std::string text = EscapedForXml(message.empty() ? "Undefined error." : message);
  const std::string inner =
      version == SoapVersion::k12
          ? "\t\t<SOAP-ENV:Code>\n\t\t\t<SOAP-ENV:Value>" + code +
                "</SOAP-ENV:Value>\n\t\t</SOAP-ENV:Code>\n\t\t<SOAP-ENV:Reason>"
                "<SOAP-ENV:Text xml:lang=\"en\">" +
                text + "</SOAP-ENV:Text></SOAP-ENV:Reason>\n"
          : "\t\t<faultcode>" + code + "</faultcode>\n\t\t<faultstring>" + text +
                "</faultstring>\n";
  return SoapPrologue(version) + std::string(kSoapBody) + "\t<SOAP-ENV:Fault>\n" + inner +
         "\t</SOAP-ENV:Fault>\n" + std::string(kSoapEnd);
}

}  // namespace zv
