// Files that the server keeps beside the structure, known by a name and two numbers, as a rule
// their type and creator.
#pragma once

#include <cstdint>
#include <string_view>

#include "net/link/request_link.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct ServerFile {
  PStr<255> name;
  uint32_t type = 0, creator = 0;
};

ServerReply ReadServerFile(const ServerFile& file);
int16_t WriteServerFile(const ServerFile& file, std::string_view data);  // 0 or an error
bool ServerFileExists(const ServerFile& file);

}  // namespace zv
