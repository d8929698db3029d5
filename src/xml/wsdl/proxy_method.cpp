#include "xml/wsdl/proxy_method.h"

#include <algorithm>
#include <set>

#include "lang/tokens/token_stream.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"
#include "xml/wsdl/code_generator.h"

namespace zv {
namespace {

enum Command : int16_t {
  kNumberToText = 10,
  kSubtext = 12,
  kClearVariable = 89,
  kTimeToText = 180,
  kInsertArrayElements = 227,
  kArraySize = 274,
  kDeclareText = 284,
  kDeclareString = 293,
  kDeclarePointer = 301,
  kDeclareBlob = 604,
  kParseXmlBlob = 720,
  kCloseXmlDocument = 722,
  kGetElementValue = 731,
  kAddSoapParameter = 777,
  kCallWebService = 778,
  kGetSoapResult = 779,
  kCreateXmlDocument = 861,
  kFindElementByPath = 864,
  kCreateElementByPath = 865,
  kSetElementValue = 868,
  kEncodeBase64 = 895,
  kDecodeBase64 = 896,
};

struct TypeRule {
  std::string_view type;
  int16_t declaration;
  bool isArray = false;
};
constexpr TypeRule kTypes[] = {
    {"boolean", 305},
    {"int", 283},
    {"time", 306},
    {"float", 285},
    {"double", 285},
    {"date", 307},
    {"base64Binary", 604},
    {"AsXML", 604},
    {"ArrayOfBoolean", 223, true},
    {"ArrayOfInt", 221, true},
    {"ArrayOfTime", 221, true},
    {"ArrayOfFloat", 219, true},
    {"ArrayOfDate", 224, true},
    {"ArrayOfString", 222, true},
};
TypeRule RuleOf(std::string_view type) {
  const TypeRule* rule = std::ranges::find(kTypes, type, &TypeRule::type);
  return rule == std::end(kTypes) ? TypeRule{"string", kDeclareText} : *rule;
}

struct Input {
  const WSDL_ArgumentInfo& argument;
  TypeRule type;
  std::string variable;  // "$1"
};
struct Output {
  const WSDL_ArgumentInfo& argument;
  TypeRule type;
  std::string target;
};

// The steps of a field's path, as an expression; the one that repeats has the index $i.
std::string PathExpression(const WSDL_ArgumentInfo& field, const std::vector<std::string>& steps,
                           size_t count) {
  std::string path, rest;
  for (size_t i = 0; i < count; ++i) {
    rest += "/" + steps[i];
    if (static_cast<int32_t>(i) != field.listStep) continue;
    path = CodeGenerator::Literal(rest + "[") + "+" + CodeGenerator::Call(kNumberToText, {"$i"});
    rest = "]";
  }
  return path.empty() ? CodeGenerator::Literal(rest) : path + "+" + CodeGenerator::Literal(rest);
}

std::vector<std::string> StepsOf(std::string_view path) {
  std::vector<std::string> steps;
  while (!path.empty()) {
    if (path[0] == '/') path.remove_prefix(1);
    const size_t end = std::min(path.find('/'), path.size());
    steps.emplace_back(path.substr(0, end));
    path.remove_prefix(end);
  }
  return steps;
}

std::string WithoutPassword(std::string address) {
  const size_t host = address.find("://");
  if (host == address.npos) return address;
  const size_t end = address.find_first_of("/?#", host + 3), at = address.rfind('@', end);
  if (at != address.npos && at > host) address.erase(host + 3, at - host - 2);
  return address;
}

class ProxyWriter {
 public:
  explicit ProxyWriter(const ProxyMethod& method) : fMethod(method) {
    const auto outputs = std::ranges::count(method.parameters, true, &ProxyParameter::isOutput);
    for (const ProxyParameter& parameter : method.parameters) {
      const TypeRule type = RuleOf(parameter.argument.type);
      if (!parameter.isOutput) {
        fInputs.push_back({parameter.argument, type, "$" + std::to_string(fInputs.size() + 1)});
      } else {
        const bool isResult = outputs == 1 && !type.isArray;
        fOutputs.push_back(
            {parameter.argument, type,
             isResult ? "$0" : method.prefix + "ret" + std::to_string(fOutputs.size() + 1)});
      }
    }
  }

  std::string Write() {
    Header();
    Declarations();
    if (fMethod.isDocument)
      DocumentInputs();
    else
      for (const Input& input : fInputs)
        fCode.AppendCall(kAddSoapParameter, {CodeGenerator::Literal(input.argument.name),
                                             input.variable + (input.type.isArray ? "->" : "")});
    fCode.AppendLine();
    fCode.AppendCall(kCallWebService,
                     {CodeGenerator::Literal(fMethod.address), Action(),
                      CodeGenerator::Literal(fMethod.operation),
                      CodeGenerator::Literal(fMethod.nameSpace), std::to_string(Mode())});
    if (HasRoot()) fCode.AppendAssignment("$called", "OK");  // closing the document sets it
    fCode.AppendLine();
    if (!fOutputs.empty()) {
      fCode.AppendKeyword(kIf, "OK=1");
      if (fMethod.isDocument)
        DocumentOutputs();
      else
        Results();
      fCode.AppendKeyword(kEndIf);
    }
    if (HasRoot()) {
      fCode.AppendCall(kCloseXmlDocument, {"$root"});
      fCode.AppendAssignment("OK", "$called");
    }
    if (HasArrayResult()) fCode.AppendAssignment("$0", "->" + fOutputs[0].target);
    return fCode.Text();
  }

 private:
  bool HasArrayResult() const { return fOutputs.size() == 1 && fOutputs[0].type.isArray; }
  bool HasRoot() const { return fMethod.isDocument && !fMethod.element.empty(); }

  // A long one has a line of its own.
  std::string Action() {
    const std::string action = CodeGenerator::Literal(fMethod.soapAction);
    if (fMethod.soapAction.size() <= 79) return action;
    fCode.AppendAssignment("$soapAction", action);
    return "$soapAction";
  }

  // Of the call: 1 and 3 take XML, 2 and 3 give it.
  int Mode() const {
    if (fMethod.isDocument) return 3;
    const auto isXml = [](const auto& value) { return value.argument.type == "AsXML"; };
    return std::ranges::any_of(fInputs, isXml) + 2 * std::ranges::any_of(fOutputs, isXml);
  }

  void Header() {
    fCode.AppendComment("");
    fCode.AppendComment(fMethod.name);
    if (!fMethod.description.empty()) fCode.AppendComment(WithoutPassword(fMethod.description));
    fCode.AppendComment("");
    fCode.AppendComment(TextOf(kProxyCommentText));
    fCode.AppendComment(std::string(64, '-'));
    fCode.AppendLine();
  }

  void Declarations() {
    for (const Input& input : fInputs)
      fCode.AppendCall(input.type.isArray ? int16_t{kDeclarePointer} : input.type.declaration,
                       {input.variable});
    if (HasArrayResult()) fCode.AppendCall(kDeclarePointer, {"$0"});
    for (const Output& output : fOutputs) {
      if (output.type.isArray)
        fCode.AppendCall(output.type.declaration, {output.target, "0"});
      else
        DeclareEmpty(output);
    }
    fCode.AppendLine();
  }

  // An answer may leave it out, and what an earlier call has brought would stay.
  void DeclareEmpty(const Output& output) {
    if (output.target[0] != '$') fCode.AppendCall(kClearVariable, {output.target});
    fCode.AppendCall(output.type.declaration, {output.target});
  }

  void DocumentInputs() {
    if (!HasRoot()) return;
    fCode.AppendCall(kDeclareString, {"16", "$root", "$subelem"});
    fCode.AppendAssignment(
        "$root",
        CodeGenerator::Call(kCreateXmlDocument, {CodeGenerator::Literal(fMethod.element),
                                                 CodeGenerator::Literal(fMethod.nameSpace)}));
    for (const Input& input : fInputs) DocumentInput(input);
    fCode.AppendCall(kAddSoapParameter, {"\"XMLIn\"", "$root"});
  }

  // Makes what of the path isn't there yet. Each element says its namespace, as it would have that
  // of the one around it.
  void DocumentInput(const Input& input) {
    const WSDL_ArgumentInfo& field = input.argument;
    const std::vector<std::string> steps = StepsOf(field.name);
    const bool isList = input.type.isArray;
    bool isOpen = false;
    std::string path;
    for (size_t i = 0; i < steps.size(); ++i) {
      path += "/" + steps[i];
      const bool isLast = i + 1 == steps.size();
      if (isList && !isOpen && (static_cast<int32_t>(i) == field.listStep || isLast)) {
        fCode.AppendKeyword(kFor,
                            "$i;1;" + CodeGenerator::Call(kArraySize, {input.variable + "->"}));
        isOpen = true;
      }
      if ((i == 0 && steps.size() > 1) || (!fMade.insert(path).second && !isLast)) continue;
      const std::string place = PathExpression(field, steps, i + 1);
      const std::string outer =
          i > 0 && i <= field.nameSpaces.size() ? field.nameSpaces[i - 1] : "";
      const bool isOther = i > 0 && i < field.nameSpaces.size() && field.nameSpaces[i] != outer;
      fCode.AppendAssignment(
          "$subelem", isOther ? CodeGenerator::Call(kCreateElementByPath,
                                                    {"$root", place, "\"xmlns\"",
                                                     CodeGenerator::Literal(field.nameSpaces[i])})
                              : CodeGenerator::Call(kCreateElementByPath, {"$root", place}));
    }
    SetValue(input, isList ? input.variable + "->{$i}" : input.variable);
    if (isOpen) fCode.AppendKeyword(kEndFor);
  }

  // As schemas want it.
  void SetValue(const Input& input, std::string value) {
    const std::string_view type = input.type.type;
    if (type == "date" || type == "ArrayOfDate")
      value = CodeGenerator::Call(kSubtext,
                                  {CodeGenerator::Call(kNumberToText, {value, "8"}), "1", "10"});
    else if (type == "time" || type == "ArrayOfTime")
      value = CodeGenerator::Call(kTimeToText, {value});
    else if (type == "base64Binary")
      fCode.AppendCall(kEncodeBase64, {value});
    fCode.AppendCall(kSetElementValue, {"$subelem", value});
  }

  void DocumentOutputs() {
    fCode.AppendCall(kDeclareBlob, {"$blob"});
    fCode.AppendCall(kDeclareString, {"16", "$resroot", "$ressubelem"});
    fCode.AppendCall(kGetSoapResult, {"$blob", "\"XMLOut\"", "*"});
    fCode.AppendAssignment("$resroot", CodeGenerator::Call(kParseXmlBlob, {"$blob"}));
    for (const Output& output : fOutputs) {
      fCode.AppendLine();
      if (output.type.isArray)
        ReadList(output);
      else
        ReadField(output, output.target);
    }
    fCode.AppendLine();
    fCode.AppendCall(kCloseXmlDocument, {"$resroot"});
  }

  void FindField(const WSDL_ArgumentInfo& field, size_t stepCount) {
    fCode.AppendAssignment(
        "$ressubelem",
        CodeGenerator::Call(kFindElementByPath,
                            {"$resroot", PathExpression(field, StepsOf(field.name), stepCount)}));
  }
  // Services leave out what has no value.
  void ReadField(const Output& output, std::string_view target) {
    FindField(output.argument, StepsOf(output.argument.name).size());
    fCode.AppendKeyword(kIf, "OK=1");
    fCode.AppendCall(kGetElementValue, {"$ressubelem", target});
    if (output.type.type == "base64Binary") fCode.AppendCall(kDecodeBase64, {target});
    fCode.AppendKeyword(kEndIf);
  }
  void ReadList(const Output& output) {
    WSDL_ArgumentInfo field = output.argument;
    if (field.listStep < 0) field.listStep = static_cast<int32_t>(StepsOf(field.name).size()) - 1;
    const auto stepCount = static_cast<size_t>(field.listStep) + 1;
    fCode.AppendAssignment("$i", "1");
    FindField(field, stepCount);
    fCode.AppendKeyword(kWhile, "OK=1");
    fCode.AppendCall(kInsertArrayElements, {output.target, "$i"});
    ReadField({field, output.type, output.target}, output.target + "{$i}");
    fCode.AppendAssignment("$i", "$i+1");
    FindField(field, stepCount);
    fCode.AppendKeyword(kEndWhile);
  }

  void Results() {
    for (const Output& output : fOutputs) {
      const std::string name = CodeGenerator::Literal(output.argument.name);
      if (&output != &fOutputs.back())
        fCode.AppendCall(kGetSoapResult, {output.target, name});
      else
        fCode.AppendLine(CodeGenerator::Call(kGetSoapResult, {output.target, name, "*"}) + "  ` " +
                         TextOf(kLastParameterText));
    }
  }

  const ProxyMethod& fMethod;
  std::vector<Input> fInputs;
  std::vector<Output> fOutputs;
  std::set<std::string> fMade;  // elements of the document
  CodeGenerator fCode;
};

}  // namespace

std::string GenerateProxy(const ProxyMethod& method) { return ProxyWriter(method).Write(); }

std::string NameOfProxy(std::string_view prefix, std::string_view operation) {
  std::string name = std::string(prefix) + std::string(operation);
  std::ranges::replace_if(
      name,
      [](char c) {
        const auto code = static_cast<uint8_t>(c);
        return code < 0x80 && !isalnum(code) && c != '_' && c != ' ';
      },
      '_');
  return name.substr(0, 30);
}

}  // namespace zv
