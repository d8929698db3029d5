// What a web service of others offers, as its description (WSDL 1.1) tells. Only SOAP over HTTP is
// understood. Texts are in the program's character set.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace zv {

struct WSDL_ArgumentInfo {
  std::string name;  // of a field in a document: the path to it, "/Add/a"
  std::string type;  // "int", "ArrayOfInt"; empty: the language has none like it

  // Of fields alone. The namespace of each element on the path, and which of them may occur more
  // than once, from 0; -1: none.
  std::vector<std::string> nameSpaces;
  int32_t listStep = -1;
};

enum WsdlOperationKind : int32_t {
  kRpcOperation = 0,  // 1 to 3: with inputs, outputs or both that the language has no type for
  kDocumentOperation = 4,
};

// An operation that can be called through a port of a service.
struct WSDL_OperationInfo {
  std::string name, documentation;
  std::string location, soapAction, nameSpace;
  int32_t kind = kRpcOperation;
  std::string element;  // that a document's body consists of
  std::vector<WSDL_ArgumentInfo> inputs, outputs;

  bool IsDocument() const { return kind == kDocumentOperation; }
};

struct WSDL_Service {
  std::string name, documentation;
  std::vector<WSDL_OperationInfo> operations;  // once for each port that offers them
};

struct WSDL_Definition {
  enum State : int32_t { kAnalysed = 0, kNoDocument = 1, kNoDefinitions = 2 };
  State state = kNoDocument;
  std::vector<WSDL_Service> services;

  // The first of this name. Null: there is none.
  const WSDL_OperationInfo* FindOperation(std::string_view service,
                                          std::string_view operation) const;
};

}  // namespace zv
