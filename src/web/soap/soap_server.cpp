#include "web/soap/soap_server.h"

#include "web/pages/page_links.h"
#include "web/server/url_handlers.h"
#include "web/server/web_process.h"
#include "web/server/web_settings.h"
#include "web/soap/soap_reply.h"
#include "web/soap/wsdl_writer.h"

namespace zv {
namespace {

constexpr std::string_view kXmlType = "text/xml; charset=utf-8";

// As other replies: who knows what the method has found without its server.
int32_t Send(int32_t status, std::string_view envelope) {
  if (!HasServer()) return kPageCutOff;
  CurrentWebContext()->reply.SetStatus(status);
  return SendPage({.contentType = kXmlType, .caching = WebCaching::kUntold, .body = envelope});
}

int32_t SendFault(SoapFault fault, std::string_view text) {
  const std::unique_ptr<SoapCall>& call = *gSoapCall;
  return Send(500, SoapFaultReply(call ? call->envelope.version : SoapVersion::k11, fault, text));
}

bool IsDocumentAddress(std::string_view path, std::string_view start) {
  return EqualIgnoringCase(path.substr(0, start.size()), start);
}

// Who has told his name and password is known, and may not.
int32_t RefuseVisitor() {
  const WebCredentials& credentials = CurrentWebContext()->Credentials();
  gWebProcess->needsAuthentication = false;
  if (!HasServer()) return kPageCutOff;
  return SendStatus(credentials.user.IsEmpty() || credentials.password.IsEmpty() ? 401 : 403);
}

// Documents for a method without arguments are empty: then only the action names it.
std::string MethodOfAction() {
  std::string action = SoapActionOf(*CurrentWebContext());
  std::erase(action, '"');
  const size_t mark = action.rfind('#');
  return mark == action.npos ? std::string() : action.substr(mark + 1);
}

int32_t Dispatch() {
  SoapCall& call = **gSoapCall;
  if (call.envelope.problem != SoapEnvelope::kNone) {
    call.envelope.version = SoapVersion::k11;
    return SendFault(SoapFault::kClient, call.envelope.message);
  }
  if (!gWebSettings.allowsSoap)
    return SendFault(SoapFault::kServer, "SOAP is not activated on this Server.");
  if (call.envelope.method.empty()) call.envelope.method = MethodOfAction();
  if (call.envelope.method.empty()) return SendFault(SoapFault::kClient, "Bad Request.");
  if (call.envelope.nameSpace.empty())  // the reply's prefix needs one
    call.envelope.nameSpace = gWebSettings.soapNamespace.View();
  std::optional<ProcInfoCell> method = FindPublishedMethod(call.envelope.method);
  if (!method)
    return SendFault(SoapFault::kClient, "No such function is published on this server.");
  call.method = std::move(*method);

  const SoapCallOutcome outcome = RunSoapCall();
  if (outcome.kind == SoapCallOutcome::kNotAllowed) return RefuseVisitor();
  if (outcome.kind == SoapCallOutcome::kUnfitArgument)
    return SendFault(SoapFault::kClient, outcome.error);
  // Also when the method has stopped itself behind it.
  if (call.fault != SoapFault::kNone) return SendFault(call.fault, call.faultText);
  if (outcome.kind == SoapCallOutcome::kFailed) return SendFault(SoapFault::kServer, outcome.error);
  const bool isDocument = IsDocumentAddress(CurrentWebContext()->Path(), "/ZvSOAP/DOC");
  return Send(200, SoapResponse(call, outcome.outputs,
                                isDocument ? SoapStyle::kDocument : SoapStyle::kRpc));
}

int32_t SoapServer_HandleRequest() {
  const std::string& body = CurrentWebContext()->body;
  if (body.empty()) return SendFault(SoapFault::kClient, "No XML was provided.");
  *gSoapCall = std::make_unique<SoapCall>(SoapParseEnvelope(body));
  const int32_t result = Dispatch();
  gSoapCall->reset();
  return result;
}

int32_t SoapServer_SendWsdl() {
  constexpr int32_t kNotFound = -43;
  if (!gWebSettings.allowsSoap) return kNotFound;
  VWebContext& request = *CurrentWebContext();
  const bool isDocument = IsDocumentAddress(request.Path(), "/ZvWSDL/DOC");
  // Encryption may end at a server in front of this one.
  const bool isSecure =
      IsSecureWebConnection() || HasHttpField(request.Fields(), "X-Forwarded-Proto", "https");
  const WsdlService service{.name = std::string(gWebSettings.soapServiceName.View()),
                            .nameSpace = std::string(gWebSettings.soapNamespace.View()),
                            .host = std::string(request.HostName()),
                            .port = gWebSettings.port,
                            .isSecure = isSecure};
  request.reply.SetField("Pragma", "no-cache", FieldUse::kReplace);
  return Send(200, WriteWsdl(service, isDocument ? SoapStyle::kDocument : SoapStyle::kRpc));
}

}  // namespace

void InstallSoapServer() {
  RegisterUrlHandler({"/ZvSOAP", HttpMethod::kPost, true, SoapServer_HandleRequest});
  RegisterUrlHandler({"/ZvWSDL", HttpMethod::kGet, true, SoapServer_SendWsdl});
}

}  // namespace zv
