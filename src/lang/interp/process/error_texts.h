// The numbered lists that messages about errors are taken from.
#pragma once

#include <cstdint>

namespace zv {

enum ErrorTextList : int16_t {
  kRuntimeErrorTexts = 29,  // by code
  kServerErrorTexts = 35,   // of codes from 0 down, by their amount
  kOdbcErrorTexts = 49,     // from code 9901 on
  kErrorCodeTexts = 90,
  kErrorMessages = 91,
  kErrorDetails = 92,  // words before a file, a table and the like
  kErrorMessagesWithText = 93,
  kSoapErrorTexts = 94,
  kExpectedTexts = 142,  // what stands around the names of tokens
  kTokenNames = 143,
  kRecordAccessTexts = 144,
  kCompiledTitles = 158,
  kCompiledMessages = 159,
  kCompiledPlaces = 164,  // words before the name and the line of a compiled method
  kNetworkErrorTexts = 196,
};

}  // namespace zv
