// Reads SOAP envelopes, those of requests and those of replies: the element of the method, its
// parts as a flat list of single values and arrays, or a fault.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "toolbox/core/typed_value.h"
#include "xml/soap/soap_types.h"

namespace zv {

// Texts are in the program's character set.

struct SoapPart {
  std::string name;
  uint8_t type = 0;  // a ZvType; 0: the message doesn't say
  bool isArray = false;
  std::string text;
  std::vector<std::string> items;
  bool isWhole = true;  // false: the program's set lacks some of its characters
};

enum class SoapFault : int32_t {
  kNone = 0,
  kVersionMismatch = 1,
  kMustUnderstand = 2,
  kClient = 3,
  kServer = 4,
  kEncoding = 5,
};

struct SoapEnvelope {
  SoapVersion version = SoapVersion::k11;
  std::string method, nameSpace;  // empty: the body is empty
  std::vector<SoapPart> parts;

  SoapFault fault = SoapFault::kNone;
  bool hasFault = false;
  std::string faultText;

  enum Problem : uint8_t { kNone, kMalformed, kUnsupported } problem = kNone;
  std::string message;  // about the problem
};

// Never fails: what there is, and what was wrong.
SoapEnvelope SoapParseEnvelope(std::string_view bytes);

}  // namespace zv
