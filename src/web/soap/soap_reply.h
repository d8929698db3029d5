// The envelopes that answer other programs.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "web/soap/soap_call.h"

namespace zv {

// In the document style every element belongs to the namespace of the method; else each tells its
// type, and arrays stand behind the method's element.
enum class SoapStyle : bool { kRpc, kDocument };

std::string SoapResponse(const SoapCall& call, const std::vector<SoapOutput>& outputs,
                         SoapStyle style);
std::string SoapFaultReply(SoapVersion version, SoapFault fault, std::string_view text);

// The items of an array, numbered or in the method's namespace.
std::string WriteArrayItems(const std::vector<std::string>& texts, SoapStyle style);

}  // namespace zv
