#include "net/protocol/requests.h"

#include <array>
#include <cstddef>
#include <iterator>

namespace zv {
namespace {

using RequestRows = std::array<RequestRow, req_FinDeListeDesRequetes + 1>;

constexpr RequestRows MakeRows() {
  RequestRows rows;
#define ZV_REQUEST(code, name, body, reply, shape, effect) \
  rows[code] = {#name, body, reply, RequestShape::k##shape, RequestEffect::k##effect};
  ZV_REQUESTS(ZV_REQUEST)
#undef ZV_REQUEST
  return rows;
}
constexpr RequestRows kRows = MakeRows();

}  // namespace

const RequestRow& RowOfRequest(int16_t request) {
  static constexpr RequestRow kUnknown;
  return request >= 0 && request < std::ssize(kRows) ? kRows[static_cast<size_t>(request)]
                                                     : kUnknown;
}

}  // namespace zv
