// The description by which other programs find the services of the open database.
#pragma once

#include <cstdint>
#include <string>

#include "web/soap/soap_reply.h"

namespace zv {

struct WsdlService {
  std::string name, nameSpace;  // in the program's character set
  std::string host;             // as the visitor calls this machine
  int32_t port = 80;
  bool isSecure = false;
};
std::string WriteWsdl(const WsdlService& service, SoapStyle style);
// Of the methods given.
std::string WriteWsdl(const WsdlService& service, SoapStyle style,
                      const std::vector<ProcInfoCell>& methods, const std::string& errors);

}  // namespace zv
