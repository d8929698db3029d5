/*
 * Decides whether a web visitor gets in and as which user, and runs the database's own methods for
 * logging in and for connections. WebAuthenticate keeps its answer in gWebProcess and calls LogIn
 * while there is none. LogIn tests the password through FindUser and TryPassword, stores
 * credentials and token, and leaves the last word to the authentication method, if there is one.
 * WebOpenSession needs that answer before it runs the connection method. gKnownUsers and
 * gWrongPasswords carry over from one login to the next.
 */
#include "web/pages/web_login.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "lang/interp/process/call_stack.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/method_runner.h"
#include "net/protocol/resource_types.h"
#include "net/protocol/wrong_passwords.h"
#include "shell/base/debug_log.h"
#include "toolbox/core/outside_text.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/structure_calls.h"
#include "users/access/security_token.h"
#include "web/pages/visitors_method.h"
#include "web/server/process_pool.h"
#include "web/server/web_process.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

// Among the methods of the database itself.
constexpr int16_t kConnectionMethod = 3, kAuthenticationMethod = 4;

int32_t gRefusedLogins = 0;

// 0 stands for a method that the database doesn't have; negative numbers become 0, too.
int16_t CodeOfDatabaseMethod(int16_t method) {
  ADBProcDesc own(method);
  own.Resolve();
  return std::max(own.Id(), int16_t{0});
}

// By the addresses of visitors. Nobody is kept waiting: who comes too early is refused.
WrongPasswords gWrongPasswords;

// Of those who have logged in here before, the server tests each password at once.
std::set<int16_t> gKnownUsers;

// For others it takes its time after wrong ones, in which a process serves nobody else.
bool IsServerReadyFor(int16_t user) {
  constexpr int32_t kMostTests = 10;
  // With 20 processes at most, tests may take up 10 of them; with a maximum of 1, half would be 0
  // and nobody new could log in, hence the lower bound of 1.
  const int32_t mostOfAll = std::max(gWebSettings.maximumProcesses / 2, 1);
  return gKnownUsers.contains(user) ||
         (CountPasswordTests(user) < kMostTests && CountPasswordTests(0) < mostOfAll);
}

enum class Identified : uint8_t { kRefused, kAsUser, kAsNobody };

// By the users of the database.
Identified FindUser(const WebCredentials& credentials, Counted<VSecurityToken>& token) {
  RefreshPasswordTableIfStale();
  const auto tables = CurrentUserTables();
  if (!tables || !tables->NeedsPasswords()) return Identified::kAsNobody;
  if (tables->FindIdByName(credentials.user) == kNoUser) return Identified::kAsNobody;
  token = TryPassword(credentials);
  return token ? Identified::kAsUser : Identified::kRefused;
}

MethodParameters ParametersFor(std::string_view url, const WebCredentials& credentials) {
  const VWebContext* context = CurrentWebContext();
  const WebVisitor& visitor = gWebProcess->visitor;
  const std::string texts[] = {std::string(url),
                               context ? TextFromOutside(context->GetRawRequest()) : std::string(),
                               IPAddressToText(visitor.client),
                               IPAddressToText(visitor.server),
                               std::string(credentials.user.View()),
                               std::string(credentials.password.View())};
  MethodParameters parameters;
  for (const std::string& text : texts)
    SetValueFromText(std::string_view(text).substr(0, kMaxTextLength),
                     parameters.slots.emplace_back());
  return parameters;
}

// False: there is no such method, or it ended with an error.
bool RunDatabaseMethod(int16_t method, MethodParameters& parameters) {
  const int16_t code = CodeOfDatabaseMethod(method);
  if (code == 0) return false;
  StatementContext context;
  context.parameters = parameters.slots;
  const VWebContext* visit = CurrentWebContext();
  const LoggedCall logged(
      gDebugLogIsOn,
      method == kConnectionMethod ? "onWebConnectionCall" : "onWebAuthentificationCall",
      gDebugLogIsOn && visit ? visit->GetFullURL() : std::string());
  // Must be made before the method runs: it forgets earlier errors and notes the state to which
  // TakeError goes back after a failure.
  const VisitorsMethod called;
  PushDatabaseMethodDescriptor(method);
  RunMethod(LoadCodeToRun(code), context);
  PopCodeDescriptor();
  return called.TakeError().empty();
}

// Methods compare names and passwords by "=", for which such a text stands for those of others.
// Within a name, as in an address for mail, it does no harm: the password decides.
bool IsPattern(const WebCredentials& credentials) {
  const char wildcard = gSettings.wildcard;
  const auto isOpen = [=](std::string_view text) {
    return text.starts_with(wildcard) || text.ends_with(wildcard);
  };
  const std::string_view password = credentials.password.View();
  const bool isWithin = !gSettings.wildcardOnlyAtEnds && password.find(wildcard) != password.npos;
  return isOpen(credentials.user.View()) || isOpen(password) || isWithin;
}

bool IsAcceptedByMethod(const WebCredentials& credentials) {
  const VWebContext* context = CurrentWebContext();
  MethodParameters parameters =
      ParametersFor(context ? context->GetFullURL() : std::string(), credentials);
  OwnedValue& answer = parameters.slots[0];
  answer.type = kZvBoolean;
  // Preset to true, so a method that sets no answer accepts the visitor. An error, or an answer
  // that is no longer a boolean, refuses.
  answer.boolean = true;
  return RunDatabaseMethod(kAuthenticationMethod, parameters) && answer.type == kZvBoolean &&
         answer.boolean;
}

// Whether the database has one of its own would be unknown.
bool AreDatabaseMethodsUnread() {
  return !gStructure.GetResource(kDatabaseMethodsType, 0) && gStructure.ReadingError() != 0;
}

bool LogIn() {
  // Otherwise a method that couldn't be read would pass for one that doesn't exist, and its check
  // would be left out.
  if (AreDatabaseMethodsUnread()) return false;
  VWebContext* context = CurrentWebContext();
  const bool hasMethod = CodeOfDatabaseMethod(kAuthenticationMethod) != 0;
  WebCredentials credentials;
  Counted<VSecurityToken> token;
  if (gWebSettings.checksPasswords) {
    if (context) credentials = context->Credentials();
    const auto tables = CurrentUserTables();
    // Open means that the database's users count here but need no passwords: then a visitor
    // without a name gets in even when there is no method.
    const bool isOpen = gWebSettings.checksDatabaseUsers && tables && !tables->NeedsPasswords();
    if (!hasMethod && credentials.user.IsEmpty()) {
      if (!isOpen) return false;
    } else if (gWebSettings.checksDatabaseUsers) {
      if (FindUser(credentials, token) == Identified::kRefused) return false;
    }
    // A password that has been confirmed isn't kept in gWebProcess or handed to the methods; they
    // get the name with a blank password.
    if (token) credentials.password = {};
    // An unknown name comes this far without a token. It goes on if a method can decide or the
    // database is open.
    if (!token && !hasMethod && !isOpen) return false;
  }
  gWebProcess->credentials = credentials;
  // Set before the authentication method is called, which so runs as this user.
  if (token && !SetProcessUserToken(token, TokenUse::kForProcess)) return false;
  if (token) gKnownUsers.insert(token->UserId());
  return !hasMethod || (!IsPattern(credentials) && IsAcceptedByMethod(credentials));
}

}  // namespace

void BecomeDefaultWebUser() {
  const Counted<VSecurityToken> user = GetWebDefaultUserToken();
  // The server isn't asked without need: sessions answer without it, too.
  const VSecurityToken* before = GetProcessUserToken(gProcesses.Current());
  if (before && before->UserId() == user->UserId()) return;
  if (SetProcessUserToken(user, TokenUse::kForProcess)) return;
  // The process must not go on as the user before when the default one can't be set, so it becomes
  // a guest without a user.
  ReleaseProcessUserToken(gProcesses.Current());  // nobody, rather than the one before
  const Counted<VSecurityToken> guest(new VSecurityToken_Zv(kNoUser));
  std::ignore = SetProcessUserToken(guest, TokenUse::kForProcess);
}

bool WebAuthenticate() {
  std::optional<bool>& isAccepted = gWebProcess->isAccepted;
  if (!isAccepted) {
    isAccepted = false;  // for methods that run meanwhile
    isAccepted = LogIn();
    // LogIn may have set the visitor's token before the method refused, so the process has to give
    // it up.
    if (!*isAccepted) BecomeDefaultWebUser();
  }
  return *isAccepted;
}

// The result is 0 in either case; a refusal shows in needsAuthentication. An error of the
// connection method doesn't undo the login.
int32_t WebOpenSession(std::string_view url) {
  if (!WebAuthenticate()) {
    gWebProcess->needsAuthentication = true;
    return 0;
  }
  MethodParameters parameters = ParametersFor(url, gWebProcess->credentials);
  RunDatabaseMethod(kConnectionMethod, parameters);
  return 0;
}

Counted<VSecurityToken> TryPassword(const WebCredentials& credentials) {
  const auto tables = CurrentUserTables();
  const int16_t user = tables ? tables->FindIdByName(credentials.user) : kNoUser;
  const WrongPasswords::Guess guess{gWebProcess->visitor.client, user};
  // Who comes too early, or while too many tests run, is refused without asking for a token. That
  // counts as a refused login but not as a wrong guess, since the password wasn't tested.
  if (user != kNoUser && gWrongPasswords.WaitOf(guess) == 0 && IsServerReadyFor(user)) {
    // Set just while FindUserToken runs, and not for known users, whom IsServerReadyFor lets
    // through without counting.
    if (!gKnownUsers.contains(user)) gWebProcess->testedUser = user;
    Counted<VSecurityToken> token = FindUserToken(user, ScramblePasswordText(credentials.password));
    gWebProcess->testedUser = kNoUser;
    if (token) {
      gWrongPasswords.Forget(guess);
      return token;
    }
    gWrongPasswords.Note(guess);
  }
  ++gRefusedLogins;
  return {};
}

int32_t CountRefusedLogins() { return gRefusedLogins; }

void ResetRefusedLogins() { gRefusedLogins = 0; }

}  // namespace zv
