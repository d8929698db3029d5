// Users whom a password module has identified: the server alone knows what they may do.
#pragma once

#include <cstdint>
#include <map>

#include "users/access/security_token.h"

namespace zv {

// What the server said of a user and a group, and when.
struct PassPrivilegeInfo {
  int16_t verdict = 0;   // 0: he belongs to it
  uint32_t askedAt = 0;  // ticks
};
// By user and group; good for 100 minutes.
template <class Info>
using BinTree = std::map<std::pair<int16_t, int16_t>, Info>;

class VSecurityToken_External final : public VSecurityToken {
 public:
  using VSecurityToken::VSecurityToken;

  bool IsDesigner() override { return AskGroupVerdict(UserId()); }
  bool IsDesignerOrAdministrator() override { return IsDesigner(); }
  bool BelongsToGroup(int16_t group) override;
  int16_t GetDefaultOwner() override { return 0; }
  bool CheckPassword(const ScrambledPassword&) override { return true; }
  bool ChangePassword(PView) override { return false; }
  UserIdentity Identity() override;

 private:
  // A number above 15000 is a group, any other one a user: is he the designer?
  bool AskGroupVerdict(int16_t number);
};

void ForgetVerdicts();  // the module has closed

}  // namespace zv
