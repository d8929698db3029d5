/*
 * Connects the language with web services, from both sides. As a caller, a method gathers
 * parameters in gSoapClient, makes the call, and then fetches results one by one; GetResult picks
 * between body, fault and named result and converts it to the type of the receiving variable. As a
 * service, a method reads the request or sets a fault through gSoapCall, and those commands do
 * nothing outside such a call.
 */
#include "lang/commands/soap_commands.h"

#include "lang/commands/argument_text.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "resources/lang/soap_commands.h"
#include "web/server/web_process.h"
#include "web/soap/soap_call.h"
#include "xml/dom/element_path.h"
#include "xml/soap/base64.h"
#include "xml/soap/soap_client.h"
#include "xml/soap/xsd_values.h"

namespace zv {
namespace {

void AddParameter(CommandParams& params) {
  // Errors of an earlier command are forgotten first, so what the client holds afterwards comes
  // from this one.
  gSoapClient->ResetError();
  const std::string_view name = ArgText(params, 1);
  // An empty name is let through; the check is for names that are given.
  if (!name.empty() && !IsXmlNameString(name)) {
    gSoapClient->SetError(kSoapArgumentError, kWrongSoapName, name);
    // Without an error method the parameters gathered so far are dropped, so they don't slip into
    // a later call. With one they stay, and the method can go on.
    if (!HasErrorMethod()) gSoapClient->DropParameters();
    return;
  }
  const OwnedValue value = GetArgumentValue(params, 2);
  SoapParameter parameter{.name = std::string(name),
                          .type = value.type,
                          .typeName = std::string(ArgText(params, 3)),
                          .isArray = IsArrayType(value.type)};
  // A single value gives exactly one text, an array one for each element, so isArray is what tells
  // an array of one element from a single value.
  if (!parameter.isArray) parameter.texts.push_back(FormatXsdValue(value));
  // Starts at 1, so element 0 is not sent: an array of size 3 gives the texts of elements 1, 2 and
  // 3. The test of isArray keeps single values out of the loop.
  for (int32_t i = 1; parameter.isArray && i <= GetArraySize(value); ++i)
    parameter.texts.push_back(FormatXsdArrayElement(value, i));
  gSoapClient->AddParameter(std::move(parameter));
}

void Call(CommandParams& params) {
  const std::string address(ArgText(params, 1)), action(ArgText(params, 2)),
      method(ArgText(params, 3)), nameSpace(ArgText(params, 4));
  SetOK(gSoapClient->Call(address, action, method, nameSpace, ArgLongint(params, 5)));
}

// Results ----------------------------------------------------------------------------------------

bool IsParameter(const CommandParams& params, int n) {
  // Arguments are counted from 1, the vector from 0.
  return params.args[n - 1].kind == Designation::kParameter;
}

// Whoever goes on would take an earlier call's result for this one's. Fields keep what they have,
// or the record would be stored without it.
void StoreNothing(const CommandParams& params) {
  // A variable without a type stays without one, so it can still take the type of a later result.
  const uint8_t type = GetArgumentType(params, 1);
  if (type == kZvUndefined || params.args[0].kind == Designation::kField) return;
  if (!IsArrayType(type)) return SetArgumentFromText(params, 1, "");
  if (TypedValue* array = ArgTarget(params, 1, TargetUse::kChange)) ResizeArrayValue(*array, 0);
}

void Fail(const CommandParams& params, SoapMessage message, std::string_view text = {}) {
  // The argument is emptied before the error is set, because other code may run while an error is
  // handled and could read the old value.
  StoreNothing(params);
  gSoapClient->SetError(kSoapArgumentError, message, text);
}

void StoreArray(const CommandParams& params, const SoapPart& result) {
  if (IsParameter(params, 1)) return Fail(params, kNoArrayInParameter);
  TypedValue* target = ArgTarget(params, 1, TargetUse::kChange);
  if (!target) return gSoapClient->SetError(kSoapArgumentError, kValueNotConverted);
  // An array keeps its own element type and the items are converted to it; any other variable
  // becomes an array of the result's type.
  const uint8_t type = IsArrayType(target->type) ? target->type : result.type;
  // An existing array is emptied first, as the items are appended. Otherwise the old value is
  // cleared before the new array takes its place.
  const bool isMade = IsArrayType(target->type)
                          ? ResizeArrayValue(*target, 0)
                          : (ClearValue(*target), MakeEmptyArray(*target, type));
  bool isStored = isMade;
  // Stops at the first item that can't be converted or appended. The elements before it stay in
  // the array, and the error tells that it is not complete.
  for (size_t i = 0; isStored && i < result.items.size(); ++i) {
    const auto value = NewXsdValue(result.items[i], ArrayElementType(result.type));
    isStored = value && AppendValueToArray(*target, *value);
  }
  if (!isStored) gSoapClient->SetError(kSoapArgumentError, kValueNotConverted);
}

// A variable without a type takes that of the result.
void StoreSingle(const CommandParams& params, const SoapPart& result) {
  std::string text = result.text;
  // Decided by the type of the result, not of the variable: Base64 is decoded even when the bytes
  // then go into a text.
  if (result.type == kZvBlob) {
    const std::optional<std::string> bytes = DecodeBase64(text);
    if (!bytes) return Fail(params, kValueNotConverted);
    text = *bytes;
  }
  uint8_t type = GetArgumentType(params, 1);
  if (type == kZvUndefined) type = result.type;
  // Bytes and texts are stored as they are. Other types are parsed from the text, and a text that
  // doesn't parse fails just like a value the argument won't take.
  if (type == kZvBlob)
    AssignBlobToArgument(params, 1, OwnedHandle(NewHandleOf(text.data(), text.size())));
  else if (type == kZvText || type == kZvString || type == kZvAlpha)
    SetVariableArgumentString(params, 1, text);
  else if (auto value = NewXsdValue(text, type);
           !value || !TrySetArgumentValue(params, 1, *std::move(value)))
    Fail(params, kValueNotConverted);
}

// Without one nothing is left of an earlier call's.
void StoreBody(const CommandParams& params) {
  // An empty body still overwrites the argument, and OK is then false.
  const std::string& body = gSoapClient->GetBody();
  SetArgumentFromText(params, 1, body);
  SetOK(!body.empty());
}

void GetResult(CommandParams& params) {
  const std::string name(ArgText(params, 2));
  // Asking without a name, or with a star as third argument, ends the fetching; otherwise the
  // results stay for further calls.
  const bool clears = name.empty() || HasStar(params, 3);
  gSoapClient->ResetError();
  // The order counts: a client that gives the body never looks for faults or named results, and a
  // fault hides any result.
  if (gSoapClient->GivesBody()) {
    StoreBody(params);
  } else if (gSoapClient->HasFault()) {
    StoreNothing(params);
    gSoapClient->NoteFault();
  } else if (const SoapPart* result = gSoapClient->FindResult(name)) {
    const SoapPart copy = *result;  // others run while an error is shown
    copy.isArray ? StoreArray(params, copy) : StoreSingle(params, copy);
  } else {
    Fail(params, kNoSuchResult, name);
  }
  // Comes last because the branches above still read the results, and it is reached after a
  // failure too.
  if (clears) gSoapClient->ClearResults();
}

void GetInfo(CommandParams& params) {
  SetResultText(params, gSoapClient->GetInfo(ArgLongint(params, 1)));
}

void SetAuthentication(CommandParams& params) {
  gSoapClient->SetAuthentication(ArgText(params, 1), ArgText(params, 2));
}

void SetOption(CommandParams& params) {
  enum Option : int32_t { kTimeout = 1, kHeaderElement = 2, kVersion = 3 };
  // The second argument is read as a number or as text depending on the option; an unknown option
  // changes nothing.
  switch (ArgLongint(params, 1)) {
    case kTimeout: gSoapClient->timeout = ArgLongint(params, 2); break;
    case kHeaderElement: gSoapClient->AddHeaderElement(GetArgumentText(params, 2)); break;
    case kVersion: gSoapClient->version = ArgLongint(params, 2); break;
    default: break;
  }
}

// In methods that are called as services ---------------------------------------------------------

void SetFault(CommandParams& params) {
  constexpr int32_t kFaultOfCaller = 1;
  SoapCall* call = gSoapCall->get();
  const uint8_t type = ArgValue(params, 2).type;
  // Outside a service call, or with something other than text as the second argument, an earlier
  // fault stays as it is.
  if (!call || (type != kZvText && type != kZvString)) return;
  // 1 blames the caller; every other number blames the server.
  call->fault = ArgLongint(params, 1) == kFaultOfCaller ? SoapFault::kClient : SoapFault::kServer;
  call->faultText = ArgText(params, 2);
}

void GetRequestInfo(CommandParams& params) {
  enum Selector : int32_t { kMethodName = 1, kNothing = 2, kAction = 3 };
  const SoapCall* call = gSoapCall->get();
  if (!call) return;
  std::string text;
  switch (ArgLongint(params, 1)) {
    case kMethodName: text = call->envelope.method; break;
    // Stores an empty text, unlike an unknown selector, which leaves the variable untouched.
    case kNothing: break;
    case kAction: text = SoapActionOf(*CurrentWebContext()); break;
    default: return;
  }
  // At most 255 bytes are handed over; longer texts are cut.
  SetVariableArgumentString(params, 2, text.substr(0, 255));
}

}  // namespace

void InstallSoapCommands() {
  // Who offers the method reads the declaration; running it does nothing.
  RegisterCommand(kDeclareSOAPArgumentCommand, [](CommandParams&) {});
  RegisterCommand(kSetSOAPFaultCommand, SetFault);
  RegisterCommand(kGetSOAPRequestInfoCommand, GetRequestInfo);

  RegisterCommand(kAddSOAPParameterCommand, AddParameter);
  RegisterCommand(kCallWebServiceCommand, Call);
  RegisterCommand(kGetSOAPResultCommand, GetResult);
  RegisterCommand(kSOAPInfoCommand, GetInfo);
  RegisterCommand(kSetSOAPAuthenticationCommand, SetAuthentication);
  RegisterCommand(kSetSOAPOptionCommand, SetOption);
}

}  // namespace zv
