// Errors in methods that run where nobody looks, as for visitors of the web.
#pragma once

#include <string>

#include "toolbox/core/pstring.h"

namespace zv {

struct UnseenError {
  PStr<255> method;
  std::string line;
  PStr<255> text;  // what is wrong
};

struct UnseenErrors {
  void (*Note)(const UnseenError& error) = [](const UnseenError&) {};
};
inline constinit UnseenErrors gUnseenErrors;

}  // namespace zv
