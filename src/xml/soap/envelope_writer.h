// The envelopes of SOAP requests.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "xml/soap/soap_types.h"

namespace zv {

struct SoapParameter {
  std::string name;
  uint8_t type = 0;      // a ZvType
  std::string typeName;  // in place of that of XML Schema
  bool isArray = false;
  std::vector<std::string> texts;  // as XML Schema writes them; a BLOB is its bytes
};

// What is asked of a service. Texts are in the program's character set.
struct SoapRequest {
  std::string method, nameSpace;
  int32_t mode = 0;                  // see SoapClient
  int32_t version = 0;               // 0: SOAP 1.1; 1: 1.2; others: 1.2 with the arrays of 1.1
  std::vector<std::string> headers;  // references to XML documents
  std::vector<SoapParameter> parameters;
};

// In UTF-8. `hasTypes` false: a parameter has a type that XML Schema doesn't know.
std::string BuildSoapEnvelope(const SoapRequest& request, bool& hasTypes);

}  // namespace zv
