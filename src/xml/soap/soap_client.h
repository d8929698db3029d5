// Calls of web services: parameters are given one by one, then the call is made, then its results
// are read. Each process has a client of its own.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "toolbox/core/run_state.h"
#include "xml/http/http_client.h"
#include "xml/soap/envelope_reader.h"
#include "xml/soap/envelope_writer.h"

namespace zv {

enum SoapErrorCode : int16_t {
  kSoapFaultError = 9910,
  kSoapReplyError = 9911,
  kSoapStatusError = 9912,
  kSoapTransportError = 9913,
  kSoapArgumentError = 9914,
};
enum SoapMessage : int16_t {  // items of the list of messages
  kNoArrayInParameter = 1,
  kValueNotConverted = 2,
  kNoSuchResult = 3,
  kWrongSoapName = 4,
  kServiceNotReached = 5,
  kServiceHasMoved = 6,
  kUnexpectedReply = 7,
  kServiceFault = 8,
  kUnreadableReply = 9,
  kUnknownServer = 10,
  kNoSoapType = 11,
};

class SoapClient {
 public:
  // Modes: 1 and 3 take the parameters as XML of the caller's own, 2 and 3 keep the body of the
  // reply as XML in place of results.

  int32_t timeout = 120;  // seconds
  int32_t version = 0;    // see SoapRequest

  void AddParameter(SoapParameter parameter) { fParameters.push_back(std::move(parameter)); }
  void DropParameters() { fParameters.clear(); }
  void AddHeaderElement(std::string text) { fHeaders.push_back(std::move(text)); }
  // For the next call alone.
  void SetAuthentication(std::string_view user, std::string_view password);

  // False: it failed, which has been reported.
  bool Call(std::string_view address, std::string_view action, std::string_view method,
            std::string_view nameSpace, int32_t mode);

  // The first one without a name. Null: there is none. Good until the next call.
  const SoapPart* FindResult(std::string_view name) const;
  void ClearResults();
  bool GivesBody() const { return fMode >= 2; }
  const std::string& GetBody() const { return fBody; }  // in UTF-8
  bool HasFault() const { return fFault != SoapFault::kNone || !fFaultText.empty(); }

  std::string GetInfo(int32_t what) const;
  void ResetError();
  void SetError(SoapErrorCode code, SoapMessage message, std::string_view text = {});
  void NoteFault();  // again: it has been reported

 private:
  bool TakeReply(const HTTP& reply);
  bool TakeEnvelope(const HTTP& reply);

  std::vector<SoapParameter> fParameters;
  std::vector<std::string> fHeaders;
  std::string fUser, fPassword;
  std::unique_ptr<HTTP> fExchange;  // the one that goes on

  int32_t fMode = 0, fStatus = 0;
  std::vector<SoapPart> fResults;
  SoapFault fFault = SoapFault::kNone;
  std::string fFaultText, fBody;
  int32_t fError = 0;
  std::string fMessage;
};
inline PerRun<SoapClient> gSoapClient;

}  // namespace zv
