// What the web server has done, for who may see it.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

// "/ZvSTATS", "/ZvHTMLSTATS", which lists only pages with tags, and "/ZvCACHECLEAR".
int32_t WebSendStatistics(std::string_view path);

}  // namespace zv
