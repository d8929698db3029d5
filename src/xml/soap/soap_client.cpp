#include "xml/soap/soap_client.h"

#include <xercesc/dom/DOM.hpp>

#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "shell/base/dom_parser.h"
#include "shell/base/xml_prefs.h"
#include "xml/dom/dom_read.h"
#include "xml/dom/element_path.h"
#include "zvnet.h"

namespace zv {
namespace {

// What the body of an envelope holds, as a document of its own; empty: nothing.
std::string ExtractBodyXml(const std::string& envelope) {
  DomParser parser(
      {}, [](const XmlProblem& problem) { return problem.severity == XmlProblem::kWarning; });
  xercesc::DOMDocument* document = parser.Parse({envelope});
  const xercesc::DOMNodeList* bodies =
      document ? document->getElementsByTagNameNS(u"*", u"Body") : nullptr;
  xercesc::DOMNode* body = bodies ? bodies->item(0) : nullptr;
  xercesc::DOMNode* first = body ? ElementFrom(body->getFirstChild()) : nullptr;
  if (!first) return {};
  VXmlPrefs tree;
  tree.AttachDocument(document);
  tree.Serialize(false, ElementFrom(first->getNextSibling()) ? body : first);
  std::string bytes(tree.GetBytes());
  tree.AttachDocument(nullptr);
  return bytes;
}

}  // namespace

void SoapClient::SetAuthentication(std::string_view user, std::string_view password) {
  fUser = user;
  fPassword = user.empty() ? std::string_view() : password;
}

void SoapClient::ResetError() {
  SetOK(true);
  fError = 0;
  fMessage.clear();
}

void SoapClient::SetError(SoapErrorCode code, SoapMessage message, std::string_view text) {
  SetOK(false);
  fError = code;
  const OwnedHandle whole(NewHandle(0));
  ReportSoapError(message, code, text, whole.get());
  if (whole) fMessage.assign(*whole, static_cast<size_t>(GetHandleSize(whole.get())));
}

void SoapClient::NoteFault() {
  SetOK(false);
  fError = kSoapFaultError;
}

void SoapClient::ClearResults() {
  fFault = SoapFault::kNone;
  fFaultText.clear();
  fResults.clear();
}

const SoapPart* SoapClient::FindResult(std::string_view name) const {
  for (const SoapPart& result : fResults)
    if (name.empty() || EqualIgnoringCase(result.name, name)) return &result;
  return nullptr;
}

std::string SoapClient::GetInfo(int32_t what) const {
  constexpr std::string_view kFaults[] = {"",
                                          "Version Mismatch",
                                          "Must Understand",
                                          "Client Fault",
                                          "Server Fault",
                                          "Unknown Encoding"};
  const bool isFault = fError == kSoapFaultError;
  switch (what) {
    case 0: return std::to_string(fError);
    case 1: return isFault ? fFaultText : fMessage;
    case 2: return std::to_string(fStatus);
    case 3: return std::string(isFault ? kFaults[static_cast<size_t>(fFault)] : "");
    default: return {};
  }
}

bool SoapClient::Call(std::string_view address, std::string_view action, std::string_view method,
                      std::string_view nameSpace, int32_t mode) {
  fMode = mode >= 1 && mode <= 3 ? mode : 0;
  fStatus = 0;
  ResetError();
  ClearResults();
  fBody.clear();
  const SoapRequest request{.method = std::string(method),
                            .nameSpace = std::string(nameSpace),
                            .mode = fMode,
                            .version = version,
                            .headers = std::exchange(fHeaders, {}),
                            .parameters = std::exchange(fParameters, {})};
  const std::string user = std::exchange(fUser, {}), password = std::exchange(fPassword, {});
  if (!IsXmlNameString(method)) {
    SetError(kSoapArgumentError, kWrongSoapName, method);
    return false;
  }
  const std::optional<HttpAddress> place = ParseHttpAddress(address);
  if (!place) {
    SetError(kSoapTransportError, kUnknownServer, address);
    return false;
  }
  bool hasTypes;
  std::string envelope = BuildSoapEnvelope(request, hasTypes);
  if (!hasTypes) SetError(kSoapArgumentError, kNoSoapType);

  fExchange = std::make_unique<HTTP>(*place);
  const std::string quotedAction = "\"" + std::string(action) + "\"";
  if (version == 0) {
    fExchange->AddHeader("Content-Type", "text/xml; charset=utf-8");
    fExchange->AddHeader("SoapAction", quotedAction);
  } else {
    fExchange->AddHeader("Content-Type", std::string("application/soap+xml") +
                                             (action.empty() ? "" : "; action=" + quotedAction));
  }
  if (!user.empty()) fExchange->SetBasicAuthorization(user, password);
  fExchange->SetTimeout(timeout);
  const int32_t result = fExchange->Post(std::move(envelope));
  const std::unique_ptr<HTTP> reply = std::move(fExchange);
  if (result == 0) return TakeReply(*reply);
  SetError(kSoapTransportError, result == kZvNetNoSuchAddress ? kUnknownServer : kServiceNotReached,
           place->host);
  return false;
}

bool SoapClient::TakeReply(const HTTP& reply) {
  fStatus = reply.GetStatusCode();
  const std::string* location = reply.GetHeaderValue("Location");
  const bool isFine = fStatus / 100 == 2;
  if (isFine && reply.GetBody().empty()) return true;
  if ((fStatus == 200 || fStatus == 500) && !reply.GetBody().empty()) return TakeEnvelope(reply);
  if (fStatus / 100 == 3 && location)
    SetError(kSoapStatusError, kServiceHasMoved, *location);
  else
    SetError(kSoapStatusError, kUnexpectedReply, reply.GetStatusLine());
  return false;
}

bool SoapClient::TakeEnvelope(const HTTP& reply) {
  SoapEnvelope envelope = SoapParseEnvelope(reply.GetBody());
  if (GivesBody()) fBody = ExtractBodyXml(reply.GetBody());
  if (fStatus == 500 || envelope.hasFault) {
    if (envelope.problem != SoapEnvelope::kNone || !envelope.hasFault ||
        envelope.faultText.empty()) {
      SetError(kSoapStatusError, kUnexpectedReply, reply.GetBody());
      return false;
    }
    fFault = envelope.fault;
    fFaultText = envelope.faultText;
    SetError(kSoapFaultError, kServiceFault, fFaultText);
    return false;
  }
  const bool isUnreadable = envelope.problem == SoapEnvelope::kMalformed ||
                            (envelope.problem == SoapEnvelope::kUnsupported && !GivesBody());
  if (isUnreadable) {
    SetError(kSoapReplyError, kUnreadableReply, envelope.message);
    return false;
  }
  if (!GivesBody()) fResults = std::move(envelope.parts);
  return true;
}

}  // namespace zv
