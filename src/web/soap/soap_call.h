// The run of a method that another program has called as a web service.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "toolbox/core/processes.h"
#include "web/server/web_context.h"
#include "xml/soap/envelope_reader.h"
#include "xml/wsdl/published_methods.h"

namespace zv {

struct SoapOutput {
  std::string name;  // in the program's character set
  uint8_t type = 0;  // a ZvType
  uint8_t declaredType = 0;
  bool isResult = false;
  bool isArray = false;
  std::vector<std::string> texts;  // as XML Schema writes them; a BLOB is its bytes
};

// It belongs to the process, which can end while the method runs.
struct SoapCall {
  SoapEnvelope envelope;
  ProcInfoCell method;
  SoapFault fault = SoapFault::kNone;  // that the method wants to answer
  std::string faultText;
};
// Null: the running process serves no such call.
inline PerProcess<std::unique_ptr<SoapCall>> gSoapCall;

struct SoapCallOutcome {
  enum Kind : uint8_t { kDone, kFailed, kNotAllowed, kUnfitArgument } kind = kDone;
  std::string error;
  std::vector<SoapOutput> outputs;
};
SoapCallOutcome RunSoapCall();

// With its quotation marks. Empty: the request names none.
std::string SoapActionOf(const VWebContext& request);

}  // namespace zv
