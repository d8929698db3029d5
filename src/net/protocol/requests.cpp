/*
 * Builds a table at compile time from request_list.inc, with each row at the index of its code, so
 * that a lookup is one array access after a range check.
 */
#include "net/protocol/requests.h"

#include <array>
#include <cstddef>
#include <iterator>

namespace zv {
namespace {

using RequestRows = std::array<RequestRow, kLastRequest + 1>;

constexpr RequestRows MakeRows() {
  // Codes that the list leaves out keep this empty row.
  RequestRows rows;
#define REQUEST(code, name, body, reply, shape, effect) \
  rows[code] = {#name, body, reply, RequestShape::k##shape, RequestEffect::k##effect};
#include "net/protocol/request_list.inc"
#undef REQUEST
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
