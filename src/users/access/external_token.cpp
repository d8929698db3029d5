/*
 * Puts questions about a user to the server and keeps clear answers by user and number, so that
 * repeated tests cost no request until the answer grows old.
 */
#include "users/access/external_token.h"

#include "net/link/request_link.h"
#include "platform/base/clock.h"

namespace zv {
namespace {

constexpr uint32_t kVerdictLasts = 100 * 60 * kTicksPerSecond;
constexpr int16_t kFirstGroup = 15000;
constexpr int16_t kNo = -9991;  // what the server answers; any other error says nothing

BinTree<PassPrivilegeInfo> gVerdicts;

}  // namespace

bool VSecurityToken_External::BelongsToGroup(int16_t group) {
  if (group == 0 || IsDesigner()) return true;
  // Group 3 becomes 15003 and group -3 becomes -15003, which keeps groups apart from user numbers.
  return AskGroupVerdict(
      static_cast<int16_t>(group > 0 ? kFirstGroup + group : group - kFirstGroup));
}

bool VSecurityToken_External::AskGroupVerdict(int16_t number) {
  const std::pair<int16_t, int16_t> key{UserId(), number};
  const auto known = gVerdicts.find(key);
  // Unsigned subtraction stays right when the tick count wraps around.
  if (known != gVerdicts.end() && TickCount() - known->second.askedAt < kVerdictLasts)
    return known->second.verdict == 0;
  const int16_t verdict = sendxrequest(req_OKPass, BytesOf(be16(number))).Error();
  // Other errors refuse this once and aren't kept, so the next test asks again.
  if (verdict != 0 && verdict != kNo) return false;
  gVerdicts[key] = {verdict, TickCount()};
  return verdict == 0;
}

UserIdentity VSecurityToken_External::Identity() {
  const auto tables = CurrentUserTables();
  const UserRecord* record = tables ? tables->User(UserId()) : nullptr;
  return record ? UserIdentity{record->name, {}} : UserIdentity();
}

void ForgetVerdicts() { gVerdicts.clear(); }

}  // namespace zv
