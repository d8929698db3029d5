// A user who has logged in. All processes that work for the same user share one token.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "net/link/link_state.h"
#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"
#include "users/access/user_tables.h"

namespace zv {

// As users keep it: of a longer text the beginning counts.
using ScrambledPassword = PStr<15>;
ScrambledPassword ScramblePasswordText(PView typed);

class VSecurityToken : public VObject, public IRefCountable {
 public:
  explicit VSecurityToken(int16_t user) : fUser(user) {}
  int16_t UserId() const { return fUser; }

  virtual bool IsDesigner() = 0;
  virtual bool IsDesignerOrAdministrator() = 0;
  virtual bool BelongsToGroup(int16_t group) = 0;
  virtual int16_t GetDefaultOwner() = 0;
  virtual bool CheckPassword(const ScrambledPassword& password) = 0;
  [[nodiscard]] virtual bool ChangePassword(PView typed) = 0;  // false: it stays as it was
  virtual UserIdentity Identity() = 0;                         // for the server

 private:
  const int16_t fUser;
};

// Of the database's own users.
class VSecurityToken_Zv final : public VSecurityToken {
 public:
  using VSecurityToken::VSecurityToken;

  bool IsDesigner() override;
  bool IsDesignerOrAdministrator() override;
  bool BelongsToGroup(int16_t group) override;
  int16_t GetDefaultOwner() override;
  bool CheckPassword(const ScrambledPassword& password) override;
  bool ChangePassword(PView typed) override;
  UserIdentity Identity() override;

 private:
  ScrambledPassword fPassword;  // that was right
  std::shared_ptr<const UserTables> fTables;
  GroupSet fGroups;  // in these tables
};

// Empty: there is no such user, or the password is wrong. Without a password none is tested.
Counted<VSecurityToken> FindUserToken(int16_t user,
                                      const std::optional<ScrambledPassword>& password);
Counted<VSecurityToken> GetTokenForUserName(PView name,
                                            const std::optional<ScrambledPassword>& password);
// Whom visitors of the web server work for before they log in: by the settings, else a guest when
// the database has passwords.
Counted<VSecurityToken> GetWebDefaultUserToken();
int16_t GetWebDefaultUser();
void ReleaseAllTokens();

// Makes it the user of the running process, once the server has accepted it. When that shares the
// user of the application, all processes that do so change with it, unless `alone`.
enum class TokenUse : bool { kForAll, kForProcess };
[[nodiscard]] bool SetProcessUserToken(const Counted<VSecurityToken>& token, TokenUse use);
VSecurityToken* GetProcessUserToken(ProcessNumber process);  // null: none
void ReleaseProcessUserToken(ProcessNumber process);

// 0 or an error. Users keep their numbers, so this one is only marked.
constexpr int16_t kUsersAreEditedError = -9937, kNoSuchUserError = -9979;
int16_t DeleteUserAndToken(int16_t user);

// Whoever tries passwords has to wait after every third one that was wrong.
void NoteWrongPassword();

}  // namespace zv
