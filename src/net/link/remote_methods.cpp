#include "net/link/remote_methods.h"

#include "net/link/request_link.h"
#include "toolbox/core/handle_buffer.h"

namespace zv {
namespace {

struct ServerCall {
  PStr<31> method, process;
  be32 stackBytes, one{1};
  be16 parameterCount;  // -1: none
  uint8_t isUnique, filler = 0;
};
static_assert(sizeof(ServerCall) == 76);

struct ClientCall {
  PStr<31> method, client;
  uint8_t filler[68]{};
  be16 parameterCount;
};
static_assert(sizeof(ClientCall) == 134);

// The numbers of the head are turned around when it is sent, those of the values are not.
ServerReply Send(RequestCode request, std::string_view head,
                 std::span<const OwnedValue> parameters) {
  constexpr uint8_t kValueOfNoVariable = 3;
  const VariableRef none{.scope = kValueOfNoVariable};
  HBuf body;
  HBufInit(body, ServerByteOrder() != std::endian::big);
  HBufAppendText(body, head);
  for (const OwnedValue& parameter : parameters) HBufPutRecordHeader(body, none, &parameter);
  if (body.error != 0) return ServerReply(body.error);
  return sendxrequest(request, {HBufLockedData(body), static_cast<size_t>(HBufLength(body))});
}

}  // namespace

std::optional<std::vector<RegisteredClient>> GetRegisteredClients() {
  constexpr size_t kNameSize = 32;
  const ServerReply reply = sendxrequest(req_getregclients);
  if (reply.Error() != 0 || !reply.HasBody()) return {};
  std::vector<RegisteredClient> clients;
  ByteReader reader = reply.Reader(ServerByteOrder());
  for (int16_t left = reader.S16(); left > 0; --left) {
    const PStr<31> name(reader.PStringSlot(kNameSize));
    const int32_t waitingCalls = reader.S32();
    if (!reader.Ok()) break;
    clients.push_back({name, waitingCalls});
  }
  return clients;
}

int32_t ExecuteOnServer(const ServerMethod& method, std::span<const OwnedValue> parameters) {
  const auto count = static_cast<int16_t>(parameters.empty() ? -1 : std::ssize(parameters));
  const ServerCall call{.method = method.method,
                        .process = method.process,
                        .stackBytes = be32(method.stackBytes),
                        .parameterCount = be16(count),
                        .isUnique = method.isUnique};
  const ServerReply reply = Send(req_ExecOnServer, BytesOf(call), parameters);
  return reply.Error() == 0 && reply.HasBody() ? reply.Reader().S32() : 0;
}

int16_t ExecuteOnClient(PView client, PView method, std::span<const OwnedValue> parameters) {
  const ClientCall call{.method = PStr<31>(method),
                        .client = PStr<31>(client),
                        .parameterCount = be16(static_cast<int16_t>(parameters.size()))};
  return Send(req_execonclient, BytesOf(call), parameters).Error();
}

}  // namespace zv
