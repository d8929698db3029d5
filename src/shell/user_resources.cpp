/*
 * Files each pseudo resource under its type and the current user's id, so that users of one
 * database keep separate ones.
 */
#include "shell/user_resources.h"

#include "data/pseudores/pseudo_res_manager.h"
#include "platform/base/bytes.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// Without a login it is the designer's.
int16_t IdOfUserResources() {
  const int16_t user = GetCurrentUserId();
  return user != 0 ? user : int16_t{1};
}

}  // namespace

Handle GetUserPseudoResource(ResType type) { return GetPseudoResource(type, IdOfUserResources()); }

bool SaveUserRectResource(ResType type, const Rect& bounds) {
  ByteWriter bytes;
  // Four 16-bit values make eight bytes; the cast keeps the bits of negative edges, so -1 is
  // written as 0xFFFF.
  for (const int16_t edge : {bounds.top, bounds.left, bounds.bottom, bounds.right})
    bytes.U16(static_cast<uint16_t>(edge));
  return PutPseudoResource(bytes.View(), type, IdOfUserResources());
}

}  // namespace zv
