/*
 * Reads from resources what a client was built for: a name that marks it as built for one server,
 * that server's network name, and a build number. A missing resource reads as an empty text or
 * zero.
 */
#include "net/link/built_client.h"

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

constexpr int16_t kClientName = 100, kServerName = 101, kBuildResource = 10;

PStr<255> ResourceText(int16_t id) {
  const Handle text = GetString(id);
  if (!text) return {};
  return ByteReader(*text, static_cast<size_t>(GetHandleSize(text))).PString();
}

}  // namespace

bool IsBuiltClient() { return !ResourceText(kClientName).IsEmpty(); }

PStr<255> BuiltServerName() { return ResourceText(kServerName); }

int32_t BuildNumber() {
  const Handle number = GetResource("ZvZv"_4, kBuildResource);
  return number ? ByteReader(*number, static_cast<size_t>(GetHandleSize(number))).S32() : 0;
}

}  // namespace zv
