#include "xml/soap/soap_types.h"

#include "toolbox/core/handle_buffer.h"
#include "toolbox/core/typed_value.h"
#include "xml/dom/xml_text.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr uint8_t kOldText = 12;

struct TypeOfName {
  std::string_view part;
  uint8_t single, array;
};
// The first that a name contains: "dateTime" is a time, "unsignedInt" a longint.
constexpr TypeOfName kTypesOfNames[] = {
    {"boolean", kZvBoolean, kZvBooleanArray}, {"int", kZvLongint, kZvLongintArray},
    {"time", kZvTime, kZvLongintArray},       {"float", kZvReal, kZvRealArray},
    {"double", kZvReal, kZvRealArray},        {"date", kZvDate, kZvDateArray},
    {"string", kZvText, kZvTextArray},        {"base64binary", kZvBlob, kZvText},
};

std::string Lower(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
  return lower;
}

}  // namespace

std::string_view SoapEnvelopeNamespace(SoapVersion version) {
  return version == SoapVersion::k12 ? kSoapEnvelope12 : kSoapEnvelope11;
}
std::string_view SoapEncodingNamespace(SoapVersion version) {
  return version == SoapVersion::k12 ? kSoapEncoding12 : kSoapEncoding11;
}

std::string_view XmlTypeName(uint8_t type, int32_t mode) {
  switch (type) {
    case kZvReal:
    case kZvRealArray: return "float";
    case kZvDate:
    case kZvDateArray: return "date";
    case kZvBoolean:
    case kZvBooleanArray: return "boolean";
    case kZvInteger:
    case kZvLongint:
    case kZvIntegerArray:
    case kZvLongintArray:
    case kZvInteger64: return "int";
    case kZvTime:
    case kZvTimeArray: return "time";
    case kZvBlob: return mode == 2 ? "string" : "base64Binary";
    case kZvAlpha:
    case kZvText:
    case kZvUndefined:
    case kOldText:
    case kZvTextArray:
    case kZvStringArray:
    case kZvString: return "string";
    default: return mode == 0 ? "string" : "";
  }
}

uint8_t XsdTypeToLanguageType(std::string_view name, bool isArray) {
  const std::string local = Lower(name.substr(name.find(':') + 1));
  for (const TypeOfName& type : kTypesOfNames)
    if (local.find(type.part) != local.npos) return isArray ? type.array : type.single;
  return kZvText;
}

bool IsArrayValueType(uint8_t type) {
  return (type >= kZvRealArray && type <= kZvTextArray) || type == kZvStringArray ||
         type == kZvBooleanArray;
}

uint8_t ArrayElementType(uint8_t arrayType) {
  switch (arrayType) {
    case kZvRealArray: return kZvReal;
    case kZvIntegerArray:
    case kZvLongintArray: return kZvLongint;
    case kZvDateArray: return kZvDate;
    case kZvStringArray: return kZvAlpha;
    case kZvBooleanArray: return kZvBoolean;
    default: return kZvText;
  }
}

std::string EscapedForXml(std::string_view text) {
  HBuf buffer;
  HBufInit(buffer, false);
  HBufAppendEscaped(buffer, text);
  return Utf8OfProgramText({HBufLockedData(buffer), static_cast<size_t>(HBufLength(buffer))});
}

std::string SoapPrologue(SoapVersion version) {
  std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n<SOAP-ENV:Envelope";
  if (version == SoapVersion::k11)
    text += " SOAP-ENV:encodingStyle=\"" + std::string(kSoapEncoding11) + "\"";
  const auto declare = [&](const char* prefix, std::string_view uri) {
    text += std::string(" xmlns:") + prefix + "=\"" + std::string(uri) + "\"";
  };
  declare("SOAP-ENV", SoapEnvelopeNamespace(version));
  declare("SOAP-ENC", SoapEncodingNamespace(version));
  declare("xsd", kXmlSchema);
  declare("xsi", kXmlSchemaInstance);
  return text + ">\n";
}

std::string EncodingOfMethod(SoapVersion version) {
  if (version == SoapVersion::k11) return {};
  return " SOAP-ENV:encodingStyle=\"" + std::string(kSoapEncoding12) + "\"";
}

}  // namespace zv
