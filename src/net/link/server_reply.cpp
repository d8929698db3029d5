/*
 * Views the body in place, without copying; no body gives nothing.
 */
#include "net/link/server_reply.h"

namespace zv {

std::string_view ServerReply::Bytes() const {
  if (!fBody) return {};
  return {*fBody, static_cast<size_t>(GetHandleSize(fBody.get()))};
}

}  // namespace zv
