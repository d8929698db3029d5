// The text of a method that calls an operation of a web service.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "xml/wsdl/wsdl_model.h"

namespace zv {

struct ProxyParameter {
  WSDL_ArgumentInfo argument;
  bool isOutput = false;
};

struct ProxyMethod {
  std::string name;
  std::string description;  // the address that the service's description has
  std::string address, soapAction, nameSpace, operation;
  bool isDocument = false;
  std::string element;  // that a document consists of
  std::string prefix;   // of variables that take several results
  std::vector<ProxyParameter> parameters;
};

// In the program's character set, with a return behind each line. The inputs are its parameters in
// their order; a single output is its result, several are left in variables: "proxy_ret1".
std::string GenerateProxy(const ProxyMethod& method);

// What the language can't have in a name becomes "_".
std::string NameOfProxy(std::string_view prefix, std::string_view operation);

}  // namespace zv
