#include "users/access/users_document.h"

#include <string>

#include "net/link/request_link.h"
#include "net/protocol/resource_order.h"
#include "net/protocol/resource_types.h"
#include "toolbox/core/password_scrambling.h"
#include "toolbox/system/archive/blob_container.h"
#include "users/access/security_token.h"
#include "users/access/user_tables.h"

namespace zv {
namespace {

constexpr int16_t kSecondTables = 1;
constexpr uint16_t kCurrentForm = 0xA0A0;

// Whether its counts say how long it is.
bool IsWhole(std::string_view scrambled) {
  std::string bytes(scrambled);
  ScramblePasswordBlock(bytes);
  constexpr size_t kOldUserSize = 96, kNameSize = 32;
  ByteReader block(bytes);
  const uint16_t first = block.U16();
  const int16_t users = first == kCurrentForm ? block.S16() : static_cast<int16_t>(first);
  const int16_t groups = block.S16();
  const size_t userSize = first == kCurrentForm ? sizeof(UserRecord) : kOldUserSize;
  if (groups < 0 || !block.Expect(users, userSize)) return false;
  block.Skip(static_cast<size_t>(users) * userSize);
  for (int16_t i = 0; i < groups && block.Ok(); ++i) {
    const int16_t count = block.S16();
    block.Skip(kNameSize);
    if (block.S16() != count) return false;
    block.Skip(sizeof(int16_t));
    if (!block.Expect(count, sizeof(int16_t))) return false;
    block.Skip(static_cast<size_t>(count) * sizeof(int16_t));
  }
  return block.Ok() && block.Left() == 0;
}

bool IsServerBigEndian() { return ServerByteOrder() == std::endian::big; }

}  // namespace

OwnedHandle SaveUsersAndGroups() {
  const be16 body(kSecondTables);
  OwnedHandle block = sendxrequest(req_getpaZv, BytesOf(body)).TakeBody();
  if (!block || IsServerBigEndian()) return block;
  const std::span<char> bytes(*block, static_cast<size_t>(GetHandleSize(block.get())));
  return SwapResourceData(kUsersType, bytes) == SwapResult::kSwapped ? std::move(block)
                                                                     : OwnedHandle();
}

bool HoldsUsers(std::string_view bytes) {
  OwnedHandle expanded;
  if (IsCompressedBlob(bytes)) {
    expanded = OwnedHandle(NewHandleOf(bytes.data(), bytes.size()));
    if (ExpandBlob(expanded.get()) > 0)
      bytes = {*expanded, static_cast<size_t>(GetHandleSize(expanded.get()))};
  }
  std::string mark(bytes.substr(0, sizeof kCurrentForm));
  ScramblePasswordBlock(mark);
  return ByteReader(mark).U16() == kCurrentForm && IsWhole(bytes);
}

int16_t LoadUsersAndGroups(std::string_view block) {
  constexpr int16_t kDamaged = -39;
  if (!IsWhole(block)) return kDamaged;
  std::string users(block);
  if (!IsServerBigEndian()) SwapResourceDataOut(kUsersType, users);
  ByteWriter body(ServerByteOrder());
  body.Bytes(users);
  body.U16(kSecondTables);
  {
    const UsersTurn turn;
    if (!turn.IsHeld()) return kUsersAreEditedError;
    if (const int16_t error = sendxrequest(req_putpaZv, body.View()).Error()) return error;
  }
  ReloadPasswordTable();
  return 0;
}

}  // namespace zv
