// Descriptions of web services, from servers and files.
#pragma once

#include <string>

#include "platform/files/file_types.h"

namespace zv {

struct FetchedDescription {
  std::string bytes;
  std::string problem;  // why there are none
  bool isLost = false;  // nobody answered, or there is no such file
};
// "http://…", "file://…". Redirections are told, not followed.
FetchedDescription FetchDescription(
    const std::string& address, void (*hasReceived)() = [] {});

std::string AddressOfFile(const FSSpec& file);

}  // namespace zv
