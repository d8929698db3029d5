/*
 * Puts the requests of all groups into one array with the code as index, which is built at the
 * first search and only read afterwards.
 */
#include "server/requests.h"

#include <array>

namespace zv::server {
namespace {

using RequestTable = std::array<const Request*, kLastRequest + 1>;

RequestTable MakeTable() {
  RequestTable table{};
  // The array points into the groups' own tables, so these have to last as long as it does.
  for (const std::span<const Request> group :
       {InformationRequests(), LoginRequests(), ResourceRequests(), UserRequests(),
        RecordRequests(), SelectionRequests(), QueryRequests(), SetRequests(),
        TransactionRequests(), ArrayRequests(), RelationRequests(), IndexRequests(),
        ClientRequests()})
    for (const Request& request : group) table[size_t(request.code)] = &request;
  return table;
}

}  // namespace

const Request* FindRequest(int16_t code) {
  static const RequestTable table = MakeTable();
  return code >= 0 && size_t(code) < table.size() ? table[size_t(code)] : nullptr;
}

}  // namespace zv::server
