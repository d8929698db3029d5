#pragma once

// The requests that are served, by subject. Each group stands in a source file of its own.

#include "server/request.h"

namespace zv::server {

std::span<const Request> InformationRequests();
std::span<const Request> ResourceRequests();
std::span<const Request> LoginRequests();
std::span<const Request> UserRequests();
std::span<const Request> RecordRequests();
std::span<const Request> SelectionRequests();
std::span<const Request> QueryRequests();
std::span<const Request> SetRequests();
std::span<const Request> TransactionRequests();
std::span<const Request> ArrayRequests();
std::span<const Request> RelationRequests();
std::span<const Request> IndexRequests();
std::span<const Request> ClientRequests();

}  // namespace zv::server
