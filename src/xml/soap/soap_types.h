// What SOAP messages and descriptions of services share: names of types and elements, and the
// frames of envelopes.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace zv {

enum class SoapVersion : int32_t { k11 = 0, k12 = 1 };

inline constexpr std::string_view kSoapEnvelope11 = "http://schemas.xmlsoap.org/soap/envelope/";
inline constexpr std::string_view kSoapEncoding11 = "http://schemas.xmlsoap.org/soap/encoding/";
inline constexpr std::string_view kSoapEnvelope12 = "http://www.w3.org/2003/05/soap-envelope";
inline constexpr std::string_view kSoapEncoding12 = "http://www.w3.org/2003/05/soap-encoding";
inline constexpr std::string_view kSoapRpc12 = "http://www.w3.org/2003/05/soap-rpc";
inline constexpr std::string_view kXmlSchema = "http://www.w3.org/2001/XMLSchema";
inline constexpr std::string_view kXmlSchemaInstance = "http://www.w3.org/2001/XMLSchema-instance";

std::string_view SoapEnvelopeNamespace(SoapVersion version);
std::string_view SoapEncodingNamespace(SoapVersion version);

// Types are ZvTypes. Modes are those of calls, see soap_client.h. Empty: XML Schema has no such
// type.
std::string_view XmlTypeName(uint8_t type, int32_t mode);
// "xsd:int" is a longint, or an array of them.
uint8_t XsdTypeToLanguageType(std::string_view name, bool isArray);
bool IsArrayValueType(uint8_t type);  // that messages can hold
uint8_t ArrayElementType(uint8_t arrayType);

// For texts and attributes, in UTF-8 out of the program's character set.
std::string EscapedForXml(std::string_view text);

// Up to the body, which the caller ends with kSoapEnd. 1.2 allows no encoding on the envelope: it
// belongs on the element of the method.
std::string SoapPrologue(SoapVersion version);
std::string EncodingOfMethod(SoapVersion version);  // an attribute, with a blank before it
inline constexpr std::string_view kSoapBody = "<SOAP-ENV:Body>\n";
inline constexpr std::string_view kSoapEnd = "</SOAP-ENV:Body>\n</SOAP-ENV:Envelope>";

}  // namespace zv
