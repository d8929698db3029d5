/*
 * Expands ZV_REQUESTS into a switch that gives each request number its name.
 */
#include "net/link/request_names.h"

namespace zv {

const char* RequestName(int16_t request) {
  switch (request) {
#define ZV_REQUEST(code, name) \
  case code: return #name;
    ZV_REQUESTS(ZV_REQUEST)
#undef ZV_REQUEST
    default: return "";
  }
}

}  // namespace zv
