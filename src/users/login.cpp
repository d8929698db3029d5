/*
 * Turns a name and a password into a security token and gives that token to the process. Login
 * tries the saved connection or the default user first; where that fails, the attempt leaves its
 * name and hints in a LoginQuestion, and LoginDialog shows dialogs built from it until a token or
 * a cancel comes back. An active password module replaces this whole path with LogInByModule. The
 * processes share the saved login in gStartupLogin, which the first attempt uses up, while the
 * open dialog is kept per process. InstallLogin ties these functions to the opening and closing of
 * the database.
 */
#include "users/login.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <optional>
#include <vector>

#include "data/structure/structure_prefs.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/connect_flow.h"
#include "net/link/database_steps.h"
#include "net/link/user_host.h"
#include "platform/ui/sound.h"
#include "resources/net/link.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/stored_settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/alerts.h"
#include "users/access/external_token.h"
#include "users/access/password_module.h"
#include "users/access/user_tables.h"
#include "users/save_connection.h"

namespace zv {
namespace {

constexpr char kName[] = "username", kPassword[] = "password", kUserList[] = "listpass";
constexpr char kMessage[] = "mess0";
constexpr char kSave[] = "bSave", kChange[] = "bChange";
constexpr int16_t kRefusalBeep = 8;
constexpr OSType kLastUserSetting = "lusr"_4;

// Null between dialogs: RunLoginDialog resets it after its loop, and a dialog that can't open
// leaves it null.
PerProcess<std::unique_ptr<Dialog>> gDialog;

// These defaults hold for a database without structure preferences: an unsorted list, and no
// button to change passwords.
struct LoginOptions {
  bool usesList = true;
  bool sortsList = false;
  bool passwordsMayChange = false;
};

LoginOptions OptionsOfDatabase() {
  const StructurePrefs* prefs = GetStructurePrefs();
  if (!prefs) return {};
  return {!prefs->hidesUsers, prefs->sortsUsers != 0, prefs->PasswordsMayChange()};
}

// What one round of the dialog starts with; LoginDialog updates it after a wrong login. A fixed
// name has an effect in the dialog without a list alone, so whoever sets nameIsFixed turns
// usesList off as well.
struct LoginQuestion {
  PStr<31> name;
  bool nameIsFixed = false;
  bool wasWrong = false;
  LoginOptions options;
};

// What the user typed, wiped from memory when it has been used.
class TypedPassword {
 public:
  explicit TypedPassword(Dialog& dialog, const char* object = kPassword)
      : fText(dialog.GetText(object)) {}
  // A plain memset of a dying object may be optimized away; explicit_bzero may not. It clears the
  // whole buffer, not just the length in use.
  ~TypedPassword() { explicit_bzero(&fText, sizeof fText); }
  TypedPassword(const TypedPassword&) = delete;
  TypedPassword& operator=(const TypedPassword&) = delete;

  PView Text() const { return fText; }
  ScrambledPassword Scrambled() const { return ScramblePasswordText(fText); }

 private:
  PStr<255> fText;
};

void FillLoginUserList(Dialog& dialog, bool isSorted) {
  std::vector<PStr<31>> names;
  const auto tables = CurrentUserTables();
  for (const int16_t user : tables->LivingUsers()) names.push_back(tables->User(user)->name);
  if (isSorted) {
    // Being stable, the sort leaves names that compare as equal in the order of the user table.
    std::ranges::stable_sort(names, [](const PStr<31>& a, const PStr<31>& b) {
      return CompareTextsWithFlag(a, b, false) == kFirstTextBefore;
    });
  }
  dialog.SetList(kUserList, names);
}

// On this machine; empty when the database doesn't know him.
PStr<31> LastUser() {
  PStr<31> name;
  ReadPrefPString(kLastUserSetting, 0, name);
  const auto tables = CurrentUserTables();
  const auto isHis = [&](int16_t user) { return PView(tables->User(user)->name) == PView(name); };
  // A user who was renamed or deleted since his last login isn't found among the living ones, so
  // the dialog starts without a name.
  return std::ranges::any_of(tables->LivingUsers(), isHis) ? name : PStr<31>();
}

// An empty TextId means no message. On the first round a fixed name brings the hint about Shift;
// after a wrong login, a list without a chosen name asks for a choice, and anything else is
// reported as a wrong login.
TextId MessageFor(const LoginQuestion& question) {
  if (!question.wasWrong) return question.nameIsFixed ? kHoldShiftForOtherText : TextId();
  return question.options.usesList && question.name.IsEmpty() ? kChooseUserText : kWrongLoginText;
}

bool OpenLoginDialog(const LoginQuestion& question) {
  const bool usesList = question.options.usesList;
  *gDialog = gDialogHost.Open(usesList ? "PassBootList" : "PassBootNoList", nullptr);
  Dialog* const dialog = gDialog->get();
  if (!dialog) return false;
  if (usesList) {
    FillLoginUserList(*dialog, question.options.sortsList);
    dialog->SetText(kUserList, question.name);
  } else {
    dialog->SetText(kName, question.name);
    dialog->Enable(kName, !question.nameIsFixed);
  }
  if (const TextId message = MessageFor(question))
    dialog->SetText(kMessage, GetIndexedString(message));
  // The focus goes to the first thing still open: with a name given that is the password,
  // otherwise the list or the name input.
  dialog->Focus(!question.name.IsEmpty() ? kPassword : usesList ? kUserList : kName);
  dialog->Show(kChange, question.options.passwordsMayChange);
  return true;
}

// The server takes the new password from its user alone, so he logs in for it. Then the process is
// again that of its own user, if it had one.
bool StoreNewPassword(const Counted<VSecurityToken>& token, PView password) {
  const ProcessNumber process = gProcesses.Current();
  // Shared, so that the earlier token stays alive while the process holds the other one.
  const auto before = Counted<VSecurityToken>::Share(GetProcessUserToken(process));
  if (!SetProcessUserToken(token, TokenUse::kForProcess)) return false;
  const bool isStored = token->ChangePassword(password);
  // This runs whether or not the change succeeded. If the earlier token can't be put back, the
  // process gives up its token rather than go on as the user of the password change.
  if (!SetProcessUserToken(before, TokenUse::kForProcess)) ReleaseProcessUserToken(process);
  return isStored;
}

// Asks for the old password, and twice for the new one, until they are right.
void ChangePasswordDialog(PView name) {
  constexpr char kUser[] = "username", kOld[] = "password0", kNew[] = "password1",
                 kAgain[] = "password2";
  // Carries the reason of a refusal into the next round, where a newly opened dialog shows it.
  TextId refusal;
  for (;;) {
    const std::unique_ptr<Dialog> dialog = gDialogHost.Open("ChangePassword", nullptr);
    if (!dialog) return;
    dialog->SetText(kUser, name);
    if (refusal) dialog->SetText(kMessage, GetIndexedString(refusal));
    dialog->Focus(kOld);
    for (PStr<31> hit; !gProcesses.MustStop() && dialog->Step(hit);) {
    }
    if (gProcesses.MustStop() || dialog->WasCancelled()) return;
    // All three are wiped at the end of the round, on the returns and the continue too.
    const TypedPassword old(*dialog, kOld), chosen(*dialog, kNew), again(*dialog, kAgain);
    // The old password is proved before the new ones are looked at, so a wrong old one is reported
    // even if the new ones differ as well.
    const Counted<VSecurityToken> token = GetTokenForUserName(name, old.Scrambled());
    if (!token) {
      NoteWrongPassword();
      refusal = kWrongLoginText;
    } else if (chosen.Text() != again.Text()) {
      refusal = kPasswordsDifferText;
    } else if (chosen.Text().empty() && !old.Text().empty() &&
               !AlertDelete(nullptr, kAskDeletePasswordText, {name})) {
      refusal = {};  // Return behind the old password, as at a login
      // Skips the beep, since declining the question is no error.
      continue;
    } else if (StoreNewPassword(token, chosen.Text())) {
      return;
    } else {
      refusal = kPasswordTooLongText;
    }
    SysBeep(kRefusalBeep);
  }
}

PStr<31> TypedName(Dialog& dialog, const LoginQuestion& question) {
  return question.options.usesList ? dialog.GetSelected(kUserList)
                                   : PStr<31>(dialog.GetText(kName));
}

// Arrow keys go on in the list; who clicks on his name goes on with the password.
bool IsClick() {
  const VZvEvent* event = GetCurrentProcessEvent();
  return event && event->GetRecord().what == kMouseDown;
}

// One dialog. Empty without an end by the user: the login was wrong.
struct LoginAnswer {
  Counted<VSecurityToken> token;
  PStr<31> name;
  bool wasCancelled = false;
};
// Step returns true while the dialog stays open, with the object that was hit, and false when it
// ends. The save button checks the login like the end of the dialog does, but leaves the dialog
// open.
LoginAnswer RunLoginDialog(const LoginQuestion& question) {
  LoginAnswer answer;
  // A dialog that can't open counts as cancelled. Taken as a wrong login, it would make
  // LoginDialog repeat without end.
  if (!OpenLoginDialog(question)) return {.wasCancelled = true};
  Dialog& dialog = **gDialog;
  for (;;) {
    PStr<31> hit;
    const bool goesOn = dialog.Step(hit);
    answer.wasCancelled = gProcesses.MustStop() || (!goesOn && dialog.WasCancelled());
    if (answer.wasCancelled) break;
    if (goesOn && hit == kUserList && IsClick()) dialog.Focus(kPassword);
    if (goesOn && hit == kChange) ChangePasswordDialog(TypedName(dialog, question));
    // From here on, either the dialog has ended or the save button was hit; both need the name and
    // the password checked.
    if (goesOn && hit != kSave) continue;

    answer.name = TypedName(dialog, question);
    const TypedPassword password(dialog);
    answer.token = GetTokenForUserName(answer.name, password.Scrambled());
    if (!answer.token) NoteWrongPassword();
    if (!goesOn) break;
    // The connection is saved with a login that has just proved right; then the loop goes on, and
    // the end of the dialog checks the inputs anew.
    if (answer.token)
      PasswordSaveDialog({answer.name, password.Scrambled()}, question.options.passwordsMayChange);
  }
  gDialog->reset();
  return answer;
}

Counted<VSecurityToken> LoginDialog(LoginQuestion question) {
  // The last user is proposed for the list alone; the dialog without a list starts with the name
  // that the question brings, or none.
  if (question.options.usesList && question.name.IsEmpty()) question.name = LastUser();
  for (;;) {
    const LoginAnswer answer = RunLoginDialog(question);
    // Tested before the token: after a save, a dialog that is then cancelled still returns the
    // token found for saving.
    if (answer.wasCancelled) return {};
    if (answer.token) {
      // Logins that succeed without this dialog leave the remembered user as he was.
      WritePrefPString(kLastUserSetting, 0, answer.name);
      return answer.token;
    }
    SysBeep(kRefusalBeep);
    question.wasWrong = true;
    // The name typed last is offered again, so that a mistyped password costs just the password.
    if (!question.nameIsFixed) question.name = answer.name;
  }
}

// The one that came with the connection, which counts once.
Counted<VSecurityToken> UseSavedLogin(LoginQuestion& question) {
  UserIdentity login;
  // The swap empties gStartupLogin, so the next Login passes by this branch even if the saved
  // login was wrong.
  std::swap(login, gStartupLogin);
  const Counted<VSecurityToken> token = GetTokenForUserName(login.name, login.password);
  if (!token) {
    question.name = login.name;
    question.wasWrong = !login.password.IsEmpty();  // else none was saved
    question.options.usesList = false;
  }
  return token;
}

// Works for a user without password.
Counted<VSecurityToken> UseDefaultUser(LoginQuestion& question) {
  const int16_t user = ProposedUser();
  const UserRecord* record = CurrentUserTables()->User(user);
  // The question stays untouched here, so the ordinary dialog follows.
  if (!record || record->IsDeleted()) return {};
  question.name = record->name;
  const Counted<VSecurityToken> token = FindUserToken(user, ScrambledPassword());
  // The user has a password after all: the dialog asks for it under his name, which can't be
  // edited.
  if (!token) {
    question.nameIsFixed = true;
    question.options.usesList = false;
  }
  return token;
}

}  // namespace

// False: the database doesn't open with the module that is there, or without the one that it wants.
bool InstallSecurityProvider() {
  constexpr int16_t kCantBeUsed = 1;
  const int16_t error = OpenPasswordModule();
  if (error != 0) ShowErrorText(kCantBeUsed, error);
  return error == 0;
}

int16_t ProposedUser() { return static_cast<int16_t>(kProposedUserSetting.Read()); }

// By the password module and the server alone.
int16_t LogInByModule() {
  int16_t user = kNoUser;
  if (const int16_t error = IdentifyUser(user)) return error;
  if (!ReloadPasswordTable()) return kLoginRefused;  // strangers learn little of the users
  const Counted<VSecurityToken> token = FindUserToken(user, std::nullopt);
  // A module's own error number was returned above unchanged, so Login can return values beyond
  // the named results.
  return SetProcessUserToken(token, TokenUse::kForAll) ? int16_t{kLoggedIn}
                                                       : int16_t{kLoginRefused};
}

LoginResult Login(DefaultUser defaultUser) {
  if (IsPasswordModuleActive()) return static_cast<LoginResult>(LogInByModule());
  // Opening the database has just read the users; by a later login they may have changed.
  const bool isFirst = CurrentUserTables() && !GetProcessUserToken(kApplicationProcessNumber);
  if (!isFirst && !ReloadPasswordTable()) return kLoginRefused;
  LoginQuestion question{.options = OptionsOfDatabase()};
  Counted<VSecurityToken> token;
  // A saved login goes before the default user, and Shift doesn't hold it back.
  if (!gStartupLogin.name.IsEmpty()) {
    token = UseSavedLogin(question);
  } else if (defaultUser == DefaultUser::kAllowed && !IsShiftKeyDown()) {
    token = UseDefaultUser(question);
  }
  // Reached with a token, or with what the failed attempt noted in the question.
  if (!token) token = LoginDialog(question);
  if (!token) return kLoginCancelled;
  const bool isIn = SetProcessUserToken(token, TokenUse::kForAll);
  // The users are read again after the token is in place, and not at all if it couldn't be set.
  return isIn && ReloadPasswordTable() ? kLoggedIn : kLoginRefused;
}

void InstallLogin() {
  AtDatabaseOpen(kInstallPasswords, InstallSecurityProvider);
  AtDatabaseClose(kClosePasswordModule, [](bool) {
    CloseExternalPasswordModule();
    ForgetVerdicts();
  });
  gUserHost.LogIn = [](bool asks) {
    // Without a module and without a wish to ask, the designer's token is set directly, with no
    // password passed.
    if (asks || IsPasswordModuleActive()) return Login(DefaultUser::kAllowed) == kLoggedIn;
    return SetProcessUserToken(FindUserToken(kDesignerUser, {}), TokenUse::kForAll);
  };
}

}  // namespace zv
