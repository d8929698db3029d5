#include "web/soap/soap_call.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/method_call.h"
#include "lang/values/array_value.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/outside_text.h"
#include "web/handlers/method_urls.h"
#include "web/pages/tag_values.h"
#include "xml/soap/base64.h"
#include "xml/soap/xsd_values.h"

namespace zv {
namespace {

VariableRef ProcessVariable(std::string_view name) {
  return {.name = PView(name), .scope = kProcessScope};
}

// None: the text doesn't fit the type.
std::optional<OwnedValue> NewValue(const std::string& text, uint8_t type) {
  if (type != kZvBlob) return NewXsdValue(TextFromOutside(text), type);
  const auto bytes = DecodeBase64(text);
  return bytes ? NewXsdValue(BytesFromOutside(*bytes), type) : std::nullopt;
}

std::optional<OwnedValue> ValueOf(const SoapPart& part, uint8_t declaredType) {
  if (!IsArrayType(declaredType)) {
    return NewValue(part.text, declaredType == kZvUndefined ? part.type : declaredType);
  }
  OwnedValue value;
  MakeEmptyArray(value, declaredType);
  for (const std::string& item : part.items) {
    const std::optional<OwnedValue> element = NewValue(item, ArrayElementType(declaredType));
    if (!element) return std::nullopt;
    AppendValueToArray(value, *element);
  }
  return value;
}

// Whoever sends a text wants all of it stored. Empty: it can be.
std::string ProblemOf(const SoapPart& part, uint8_t declaredType) {
  const bool isBlob = declaredType == kZvBlob || (!declaredType && part.type == kZvBlob);
  const auto isTooLong = [&](const std::string& text) {
    return !isBlob && text.size() > size_t{kMaxTextLength};
  };
  if (isTooLong(part.text) || std::ranges::any_of(part.items, isTooLong))
    return part.name + " is longer than " + std::to_string(kMaxTextLength) + " characters.";
  if (part.isArray && declaredType != kZvUndefined && !IsArrayType(declaredType))
    return part.name + " is one value, not a list.";
  return part.isWhole ? "" : part.name + " has characters that this database can't store.";
}

std::string ProblemOfArguments(const SoapCall& call) {
  for (const SoapPart& part : call.envelope.parts)
    if (const PublishedArgument* argument = call.method.FindInputArgument(part.name))
      if (std::string problem = ProblemOf(part, argument->type); !problem.empty()) return problem;
  return {};
}

// What the method doesn't take is left out. Answers what is wrong; empty: nothing.
std::string PassArguments(const SoapCall& call, MethodParameters& parameters) {
  for (const SoapPart& part : call.envelope.parts) {
    const PublishedArgument* argument = call.method.FindInputArgument(part.name);
    if (!argument) continue;
    std::optional<OwnedValue> value = ValueOf(part, argument->type);
    if (!value) return part.name + " isn't a value of its type.";
    if (argument->number >= 0) {
      parameters.slots[static_cast<size_t>(argument->number)] = *std::move(value);
    } else {
      VariableRef variable = ProcessVariable(argument->VariableText());
      SetParameterValueOfRef(variable, *std::move(value));
    }
  }
  return {};
}

SoapOutput OutputOf(const PublishedArgument& argument, const TypedValue& value) {
  SoapOutput output{.name = argument.PublishedName(),
                    .type = value.type == kZvUndefined ? uint8_t{kZvAlpha} : value.type,
                    .declaredType = argument.type,
                    .isResult = argument.number == 0,
                    .isArray = IsArrayValueType(value.type)};
  if (output.name.empty()) output.name = "res1";
  if (!output.isArray) output.texts.push_back(FormatXsdValue(value));
  for (int32_t i = 1; output.isArray && i <= GetArraySize(value); ++i)
    output.texts.push_back(FormatXsdArrayElement(value, i));
  return output;
}

SoapOutput OutputOfVariable(const PublishedArgument& argument, VariableRef variable) {
  TypedValue value;
  GetParameterValueOfRef(variable, value);
  SoapOutput output = OutputOf(argument, value);
  ResetValueForRef(variable, value);
  return output;
}

// A result can point at the variable that holds it.
SoapOutput ResultOf(const PublishedArgument& argument, const TypedValue& result) {
  const ZvPointer* pointer =
      result.type == kZvPointer && result.pointer ? HPtr<ZvPointer>(result.pointer) : nullptr;
  if (!pointer || !pointer->isVariable) return OutputOf(argument, result);
  return OutputOfVariable(
      argument,
      {.name = PView(pointer->name), .element = pointer->element, .scope = pointer->scope});
}

}  // namespace

SoapCallOutcome RunSoapCall() {
  const SoapCall& call = **gSoapCall;
  if (!AuthenticateForMethod()) return {.kind = SoapCallOutcome::kNotAllowed};
  if (!MayRunFromWeb(call.method.method))
    return {.kind = SoapCallOutcome::kFailed, .error = TextOf(kUserHasNoAccessText)};

  if (std::string problem = ProblemOfArguments(call); !problem.empty())
    return {.kind = SoapCallOutcome::kUnfitArgument, .error = std::move(problem)};
  WebRunCompilerWebMethod();
  MethodParameters parameters;
  parameters.slots.resize(static_cast<size_t>(call.method.HighestInputNumber()) + 1);
  if (std::string problem = PassArguments(call, parameters); !problem.empty())
    return {.kind = SoapCallOutcome::kUnfitArgument, .error = std::move(problem)};
  StatementContext context;
  context.parameters = parameters.slots;
  RunProjectMethod(call.method.method, context);
  if (std::string error = TakeLanguageError(); !error.empty())
    return {.kind = SoapCallOutcome::kFailed, .error = std::move(error)};

  SoapCallOutcome outcome;
  for (const PublishedArgument& argument : call.method.arguments) {
    if (!argument.isOutput) continue;
    outcome.outputs.push_back(
        argument.number == 0
            ? ResultOf(argument, parameters.slots[0])
            : OutputOfVariable(argument, ProcessVariable(argument.VariableText())));
  }
  return outcome;
}

// SOAP 1.2 has it beside the type: "application/soap+xml; action="service#method"".
std::string SoapActionOf(const VWebContext& request) {
  constexpr std::string_view kParameter = "action=";
  std::string action = request.GetHeaderValue("SOAPAction");
  if (!action.empty()) return action;
  const std::string type = request.GetHeaderValue("Content-Type");
  const size_t start = type.find(kParameter);
  if (start != type.npos) action = type.substr(start + kParameter.size());
  return action.substr(0, action.find(';'));
}

}  // namespace zv
