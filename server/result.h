#pragma once

#include "net/protocol/result_codes.h"

namespace zv::server {

using Result = ServerResult::Code;
using enum ServerResult::Code;

}  // namespace zv::server
