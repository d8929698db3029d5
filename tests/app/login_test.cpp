/*
 * Runs the program against a server with a small database of users and checks who gets in, with
 * which rights, and how users and passwords change. Most tests go through Open, which queues the
 * user's entries, starts a server from a database text and runs the application. Type then fills
 * in each dialog as it is shown, and a look function runs inside the open session. The functions
 * handed over are mostly lambdas without captures, so they share state through static variables.
 * What a session leaves in gOpened, gUser and gTestDialogs is checked after it has ended.
 */
#include "users/login.h"

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "data/records/current_record.h"
#include "forms/runtime/userenv/user_environment.h"
#include "lang/interp/process/task_user.h"
#include "net/link/connect_flow.h"
#include "net/link/database_parameters.h"
#include "net/link/request_link.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_test.h"
#include "tests/app/program_fixture.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/lang/interp/run/test_methods.h"
#include "tests/support/child_process.h"
#include "tests/support/test_places.h"
#include "users/access/access_tests.h"
#include "users/access/security_token.h"
#include "users/access/user_changes.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

// The users get the numbers 1 to 3, which the tests compare with. The Administrator has no
// password, so he can enter without a dialog.
constexpr char kWithPasswords[] =
    "database \"Locked\"\n"
    "design\n"
    "table 1 \"Firms\"\n"
    "  field 1 \"ID\" longint unique\n"
    "user 1 \"Designer\" password \"secret\"\n"
    "user 2 \"Administrator\"\n"
    "user 3 \"Ann\" password \"pear\"\n";
// Appended to the database text, these choose the default user: 2 is the Administrator, 3 is Ann.
constexpr char kDefaultAdministrator[] = "resource 'dusr' -1 hex 00000002\n";
constexpr char kDefaultAnn[] = "resource 'dusr' -1 hex 00000003\n";

// Makes ErrorOf public, so that tests of another fixture can run a line of the language and get
// its error number.
struct Methods : WithMethods<ProgramTest> {
  using WithMethods<ProgramTest>::ErrorOf;
};

class LoginTest : public ProgramTest {
 protected:
  void SetUp() override {
    ProgramTest::SetUp();
    InstallTestDialogs();
  }

  // What the user enters, a dialog after the other.
  struct Entry {
    // A null name leaves the name as the dialog shows it, for a form where it can't be entered.
    const char *name, *password;
  };
  static inline std::vector<Entry> gEntries;
  // The dialog shown last takes the entry with the same position, so a test needs at least as many
  // entries as dialogs appear. One that expects further dialogs has to replace this function.
  static void Type() {
    auto& texts = gTestDialogs.shown.back().texts;
    const Entry entry = gEntries[gTestDialogs.shown.size() - 1];
    // The name goes into both objects, so the same entry serves either login form.
    for (const char* object : {"username", "listpass"}) {
      if (entry.name) texts[object] = entry.name;
    }
    texts["password"] = entry.password;
  }

  static inline int16_t gUser = 0;
  static inline bool gIsDesigner = false;
  // Runs while the database is open and keeps the answers for the checks that follow the session.
  static void Look() {
    gUser = GetCurrentUserId();
    gIsDesigner = UserBelongsToGroup(1);
  }

  // Starts a new server for each call, so nothing stored in one session reaches the next. Whether
  // dialogs are cancelled isn't reset here: a test sets that before it calls.
  void Open(const std::string& database, std::vector<Entry> entries, void (*look)() = Look) {
    gEntries = std::move(entries);
    // Type counts the dialogs from here, so old ones must go before a second session in the same
    // test.
    gTestDialogs.shown.clear();
    gTestDialogs.whileShown = Type;
    // If look never runs, the user stays 0.
    gUser = 0;
    const ServerProcess server(database);
    RunApplication(server, look);
  }
};

TEST_F(LoginTest, AsksUntilThePasswordIsRight) {
  // A wrong password, an unknown name and a name with "@" each cost a beep. Ann's own password
  // doesn't help the third one, so "A@" isn't taken for the beginning of her name.
  Open(kWithPasswords, {{"Ann", "apple"}, {"Nobody", "pear"}, {"A@", "pear"}, {"Ann", "pear"}});
  EXPECT_TRUE(gOpened);
  EXPECT_EQ(gUser, 3);
  EXPECT_EQ(TestBeepCount(), 3);
  EXPECT_FALSE(gIsDesigner);
  ASSERT_EQ(gTestDialogs.shown.size(), 4u);
  EXPECT_EQ(gTestDialogs.shown[0].form, "PassBootList");
  EXPECT_EQ(gTestDialogs.shown[0].texts["mess0"], "");
  // The message belongs to the dialog after the failure. The first one, above, must come without
  // it.
  EXPECT_EQ(gTestDialogs.shown[1].texts["mess0"], "User name or password is wrong.");
}

// Nobody sees a setting that he can't store.
TEST_F(LoginTest, TellsWhichSettingsAreOthers) {
  // Static, because look is a plain function pointer and its lambda can't capture. Both sessions
  // append to it.
  static std::string seen;
  seen.clear();
  const auto look = [] {
    for (const ResType type : {"webl"_4, "cmps"_4, "KEYS"_4, "rex1"_4})
      seen += MayChangeResource(type) ? 'y' : 'n';
  };
  Open(std::string(kWithPasswords) + kDefaultAdministrator, {}, look);
  Open(kWithPasswords, {{"Ann", "pear"}}, look);
  // The first four letters are the Administrator's, who may change all four types. The last four
  // are Ann's: "webl" and "cmps" are refused to her, "KEYS" and "rex1" are not.
  EXPECT_EQ(seen, "yyyynnyy");  // everybody designs here
}

// They hold until the database closes.
TEST_F(LoginTest, LetsMethodsOfEverybodySetUpTheirWebServer) {
  using Seen = std::vector<int64_t>;
  static Seen seen;
  // Static and constexpr, so the lambda further down can call it without a capture.
  static constexpr auto kLook = [] {
    LoadWebSettings();  // as its start does
    const WebSettings& web = gWebSettings;
    seen = {web.port,           web.address,      web.minimumIdle, web.maximumProcesses,
            web.maximumRequest, web.characterSet, web.writesLog};
  };
  Open(kWithPasswords, {{"Ann", "pear"}}, kLook);
  const Seen usual = seen;
  Open(kWithPasswords, {{"Ann", "pear"}}, [] {
    DatabaseParameter(0, kWebPortParameter, 8123);
    DatabaseParameter(0, kWebAddressParameter, 0x7F000001);
    DatabaseParameter(0, kFewestWebProcessesParameter, 3);
    DatabaseParameter(0, kMostWebProcessesParameter, 50);
    DatabaseParameter(0, kLargestWebRequestParameter, 200000);
    DatabaseParameter(0, kWebCharactersParameter, 2);
    DatabaseParameter(0, kClientWebLogParameter, 1);
    // Loads the settings again in the same session, after the parameters are set.
    kLook();
  });
  // In the order in which kLook lists them: the port first, the log last.
  EXPECT_EQ(seen, (Seen{8123, 0x7F000001, 3, 50, 200000, 2, 1}));
  Open(kWithPasswords, {{"Ann", "pear"}}, kLook);
  // The values from before are back, so the parameters didn't outlast their session.
  EXPECT_EQ(seen, usual);
}

TEST_F(LoginTest, LetsNobodyInWhoCancels) {
  gTestDialogs.cancels = true;
  // Name and password are right, so it is the cancelling alone that keeps him out.
  Open(kWithPasswords, {{"Designer", "secret"}});
  EXPECT_FALSE(gOpened);
  EXPECT_EQ(gUser, 0);
}

TEST_F(LoginTest, TakesTheDefaultUser) {
  // With no entries, a dialog would have nothing to take: the login must succeed without one.
  Open(std::string(kWithPasswords) + kDefaultAdministrator, {});
  EXPECT_EQ(gUser, 2);
  EXPECT_TRUE(gTestDialogs.shown.empty());
}

TEST_F(LoginTest, AsksTheDefaultUserForThePassword) {
  // The default user has a password here, so the dialog comes after all, but with a fixed name.
  Open(std::string(kWithPasswords) + kDefaultAnn, {{nullptr, "pear"}});
  EXPECT_EQ(gUser, 3);
  ASSERT_EQ(gTestDialogs.shown.size(), 1u);
  EXPECT_EQ(gTestDialogs.shown[0].form, "PassBootNoList");
  EXPECT_FALSE(gTestDialogs.shown[0].enabled["username"]);
}

TEST_F(LoginTest, UsesTheLoginThatCameWithTheConnection) {
  // A login that comes from outside the dialog carries its password already scrambled, the form in
  // which passwords are compared.
  gStartupLogin = {"Designer", ScramblePasswordText("secret")};
  Open(kWithPasswords, {});
  EXPECT_EQ(gUser, 1);
  EXPECT_TRUE(gIsDesigner);
  // The login is used up, so a later one can't take it again.
  EXPECT_TRUE(gStartupLogin.name.IsEmpty());
}

TEST_F(LoginTest, ASavedNameWithoutPasswordIsNotCalledWrong) {
  // A name alone isn't an attempt. The dialog has to come once, without the message for a wrong
  // password.
  gStartupLogin = {"Ann", {}};
  Open(kWithPasswords, {{"Ann", "pear"}});
  EXPECT_EQ(gUser, 3);
  ASSERT_EQ(gTestDialogs.shown.size(), 1u);
  EXPECT_EQ(gTestDialogs.shown[0].texts["mess0"], "");
}

TEST_F(LoginTest, GivesWebVisitorsNoneOfTheUsersRights) {
  Open(kWithPasswords, {{"Designer", "secret"}}, [] {
    TaskUser& process = *CurrentTaskUser();
    // The token is taken out and put back at the end, together with isWeb, so that the session can
    // close as the user who opened it.
    const auto token = std::exchange(process.userToken, {});
    process.isWeb = true;
    EXPECT_EQ(GetCurrentUserId(), kNoUser);
    EXPECT_FALSE(IsCurrentUserDesignerOrAdmin());
    EXPECT_FALSE(UserBelongsToGroup(1));
    // Group 0 stands for everybody, so it includes a visitor without a user.
    EXPECT_TRUE(UserBelongsToGroup(0));
    process.isWeb = false;
    process.userToken = token;
  });
  EXPECT_TRUE(gOpened);
}

TEST_F(LoginTest, NewProcessesLogInWithAPasswordThatAMethodHasGivenTheUser) {
  Open(kWithPasswords, {{"Ann", "pear"}}, [] {
    int16_t ann = 3;
    // The session began with "pear". The token found afterwards must fit the new password, or the
    // process couldn't take on the user again.
    EXPECT_EQ(StoreUser(ann, [](UserRecord& user) { user.password = ScramblePasswordText("plum"); }),
              0);
    const Counted<VSecurityToken> token = FindUserToken(ann, std::nullopt);
    EXPECT_TRUE(SetProcessUserToken(token, TokenUse::kForAll));
  });
  EXPECT_TRUE(gOpened);
}

TEST_F(LoginTest, ChangesTheUserOnlyWithThePassword) {
  Open(kWithPasswords, {{"Ann", "pear"}}, [] {
    EXPECT_EQ(DeleteUserAndToken(kAdministratorUser), kAccessRefusedError);
    EXPECT_FALSE(GetTokenForUserName("Designer", ScramblePasswordText("pear")));
    // Finding another user's token isn't enough: without his password the process can't take it
    // on, and Ann stays the current user.
    EXPECT_FALSE(SetProcessUserToken(FindUserToken(kDesignerUser, {}), TokenUse::kForAll));
    EXPECT_EQ(GetCurrentUserId(), 3);

    const auto designer = GetTokenForUserName("Designer", ScramblePasswordText("secret"));
    ASSERT_TRUE(SetProcessUserToken(designer, TokenUse::kForAll));
    EXPECT_TRUE(IsCurrentUserDesigner());
    // As Designer, the answer for a number that nobody has is a different error from the refusal
    // that Ann got above.
    EXPECT_EQ(DeleteUserAndToken(9), kNoSuchUserError);
    EXPECT_EQ(DeleteUserAndToken(3), 0);
    // Her password was right, so the missing token shows that the user is gone.
    EXPECT_FALSE(GetTokenForUserName("Ann", ScramblePasswordText("pear")));
  });
  EXPECT_TRUE(gOpened);
}

// The right to change users belongs to all processes of a client.
TEST_F(LoginTest, ProcessesThatAddUsersTogetherKeepTheirGroups) {
  const char kGroups[] = "group \"1\" \"Ann\"\ngroup \"2\" \"Ann\"\ngroup \"3\" \"Ann\"\n";
  Open(std::string(kWithPasswords) + kGroups, {{"Designer", "secret"}}, [] {
    // Shared by the processes and the waiting look function, hence static.
    static int16_t started = 0, ended = 0;
    constexpr int16_t kProcesses = 3, kUsers = 5;
    const auto addUsers = [] {
      // The processes share one function, so each takes its group from the counter when it starts:
      // 1, 2 or 3.
      const int16_t group = ++started;
      for (int i = 0; i < kUsers; ++i) {
        const std::string name = std::to_string(group) + " " + std::to_string(i);
        int16_t user = kNewUser;
        // Storing a user with a group changes the member list of that group too. Processes that
        // work on old copies of the table could overwrite each other's members.
        EXPECT_EQ(StoreUser(
                      user, [&](UserRecord& record) { record.name = name; },
                      std::vector{NumberOfGroup(group)}),
                  0);
      }
      ++ended;
    };
    for (int i = 0; i < kProcesses; ++i)
      StartProcess({.main = addUsers, .name = "Adds users", .ownConnection = true});
    // The tables are complete only when all three have counted themselves as ended.
    ASSERT_TRUE(WaitYielding([] { return ended == kProcesses; }, 3600));
    // Reads the table anew, so that the members compared are the stored ones.
    ASSERT_TRUE(ReloadPasswordTable());
    const auto tables = CurrentUserTables();
    for (int16_t group = 1; group <= kProcesses; ++group) {
      std::string members;
      for (const int16_t member : tables->Group(group)->members)
        members += std::string(tables->User(member)->name.View()) + ",";
      const std::string own = std::to_string(group) + " ";
      std::string expected = "Ann,";
      for (int i = 0; i < kUsers; ++i) expected += own + std::to_string(i) + ",";
      // Group 1, for example, must hold "Ann,1 0,1 1,1 2,1 3,1 4,": nobody lost, nobody twice, and
      // in the order of their adding.
      EXPECT_EQ(members, expected);
    }
  });
  EXPECT_TRUE(gOpened);
}

// The server lets one client at a time change them.
TEST_F(LoginTest, ClientsThatAddUsersTogetherWaitForEachOther) {
  const ServerProcess server;
  // Forked after the server has started, so both processes are clients of the same one. From here
  // on the code runs twice.
  const pid_t other = ForkChild();
  // Set after the fork, so the two clients add different names.
  static const std::string client = other == 0 ? "second " : "first ";
  RunApplication(server, [] {
    for (int i = 0; i < 20; ++i) {
      const std::string name = client + std::to_string(i);
      int16_t user = kNewUser;
      EXPECT_EQ(StoreUser(user, [&](UserRecord& record) { record.name = name; }), 0) << name;
    }
  });
  EXPECT_TRUE(gOpened);
  // The child must end here, or it would go on with the remaining tests. Its exit code tells the
  // parent whether one of its expectations failed.
  if (other == 0) _exit(HasFailure());
  // Not 0 from the start, so the test also fails if waitpid gives no status.
  int status = -1;
  waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);
}

TEST_F(LoginTest, TellsADeletedUserWhyHisNewProcessesReachNothing) {
  Open(kWithPasswords, {{"Ann", "pear"}}, [] {
    // A reference into the running process: assigning to it changes who the process is, without a
    // login.
    auto& user = CurrentTaskUser()->userToken;
    // A copy, to be put back once the Designer has deleted her.
    const auto ann = user;
    const auto designer = GetTokenForUserName("Designer", ScramblePasswordText("secret"));
    ASSERT_TRUE(SetProcessUserToken(designer, TokenUse::kForAll));
    EXPECT_EQ(DeleteUserAndToken(3), 0);
    user = ann;  // as in a client that hasn't heard of it
    // Leaves an answer ready for an alert. If it can still be taken afterwards, no alert has asked
    // for it.
    UiAnswer("alert", "1");
    StartProcess({.main = [] {}, .name = "Other", .ownConnection = true});
    // Process 2 is the one just started. It has to end before the answer is looked for.
    WaitYielding([] { return !IsProcessInUse(2); }, 600);
    std::string answer;
    EXPECT_FALSE(UiTakeAnswer("alert", answer)) << "no alert was shown";
  });
  EXPECT_TRUE(gOpened);
}

TEST_F(LoginTest, LetsOnlyTheirGroupIntoTheUsersEnvironment) {
  // Ann is in the group that may enter, Bob is a user without one.
  const std::string group =
      "user 4 \"Bob\" password \"plum\"\n"
      "group \"Office\" \"Ann\"\n"
      "resource 'umod' -1 hex 00000001\n";
  Open(kWithPasswords + group, {{"Ann", "pear"}}, [] {
    EXPECT_TRUE(HasUserModeAccess());
    const auto bob = GetTokenForUserName("Bob", ScramblePasswordText("plum"));
    ASSERT_TRUE(SetProcessUserToken(bob, TokenUse::kForAll));
    EXPECT_FALSE(HasUserModeAccess());
    // Type has a single entry, which the login has used. The dialog for Bob needs no text.
    gTestDialogs.whileShown = [] {};
    UserEnvironmentRun();  // tells him, and ends
    EXPECT_EQ(gTestDialogs.shown.back().form, "attention");
  });
  EXPECT_TRUE(gOpened);
}

// In a session, the login dialog may be opened only for the change, and then cancelled.
TEST_F(LoginTest, KeepsTheUserWhenAPasswordChanges) {
  Open(kWithPasswords, {{"Designer", "secret"}}, [] {
    // Counting starts anew, so the numbers below leave out the dialog that opened the session.
    gTestDialogs.shown.clear();
    gTestDialogs.hits = {"bChange"};
    // Dialog 1 is the login, where the button for the change is hit. Dialog 2 gets "plam" and
    // "plum", which differ, so dialog 3 asks again and gets "plum" twice. Dialog 4 is the login
    // once more, and is cancelled.
    gTestDialogs.whileShown = [] {
      auto& texts = gTestDialogs.shown.back().texts;
      texts["listpass"] = "Ann";
      texts["password0"] = "pear";
      const size_t dialog = gTestDialogs.shown.size();
      texts["password1"] = dialog == 2 ? "plam" : "plum";  // and is asked for again
      texts["password2"] = "plum";
      gTestDialogs.cancels = dialog == 4;  // the login that was wrong comes again
    };
    EXPECT_EQ(Login(DefaultUser::kIgnored), kLoginCancelled);
    EXPECT_EQ(gTestDialogs.shown.size(), 4u);
    // Ann's old password was entered on the way, yet the cancelled login must leave the Designer
    // in place, here and on the server.
    EXPECT_EQ(GetCurrentUserId(), kDesignerUser);
    EXPECT_TRUE(GetTokenForUserName("Ann", ScramblePasswordText("plum")));
    EXPECT_EQ(DeleteUserAndToken(3), 0);  // the server agrees
  });
  EXPECT_TRUE(gOpened);
}

// Return behind the old one ends the dialog with two empty entries.
TEST_F(LoginTest, DeletesAPasswordOnlyWhenTheUserSaysSo) {
  Open(kWithPasswords, {{"Designer", "secret"}}, [] {
    // The refusal comes first, because the second round really deletes the password that both
    // rounds start with.
    for (const bool isMeant : {false, true}) {
      gTestDialogs.shown.clear();
      gTestDialogs.hits = {"bChange"};
      gTestDialogs.cancels = false;
      static size_t last;  // without a password he logs in then
      // The third dialog asks whether to delete. With 3 it is cancelled, and so is the login that
      // returns as the fourth. With 4 it is confirmed, and the login succeeds without a fourth
      // dialog.
      last = isMeant ? 4 : 3;
      gTestDialogs.whileShown = [] {
        auto& texts = gTestDialogs.shown.back().texts;
        texts["listpass"] = "Ann";
        texts["password0"] = "pear";
        gTestDialogs.cancels = gTestDialogs.shown.size() >= last;
      };
      EXPECT_EQ(Login(DefaultUser::kIgnored), isMeant ? 0 : kLoginCancelled);
      ASSERT_EQ(gTestDialogs.shown.size(), isMeant ? 3u : 4u);
      EXPECT_EQ(gTestDialogs.shown[2].form, "delete");
      // The old password still gives a token after the refusal, and none after the deletion.
      EXPECT_EQ(!GetTokenForUserName("Ann", ScramblePasswordText("pear")), isMeant);
    }
  });
  EXPECT_TRUE(gOpened);
}

// Each process with a connection of its own tells it there, behind an answer that nobody has read.
// A request that would still come from the user before fails.
TEST_F(LoginTest, TellsTheServerTheNewUserOfEachProcess) {
  const ServerProcess server(kWithPasswords);
  // The lambdas can't capture the server, so they reach it through this pointer.
  static const ServerProcess* refusing;
  refusing = &server;
  gEntries = {{"Designer", "secret"}};
  gTestDialogs.whileShown = Type;
  RunApplication(server, [] {
    static bool isReady = false, hasChanged = false, hasEnded = false;
    // Asks the server with a request that succeeds while it takes this connection for the
    // Designer's.
    static constexpr auto kIsDesigner = [] {
      return sendxrequest(req_OKPass, BytesOf(be16(kDesignerUser))).Error() == 0;
    };
    const auto other = [] {
      EXPECT_TRUE(kIsDesigner());
      // Nobody reads the answer to this, so the news of the other user has to get past it later.
      ReleaseRecordOnServer(0, 1);
      isReady = true;
      // The flags fix the order: this process has used its connection as Designer before the user
      // changes, and goes on only afterwards.
      WaitYielding([] { return hasChanged; }, 3600);
      // The server refuses to be told the new user once. The first request must then fail rather
      // than run as the Designer. The second one tells it again and gets its answer, and from then
      // on the server no longer takes the connection for the Designer's.
      refusing->Refuse("196 -9979 0 1");  // req_sendid2
      EXPECT_FALSE(sendxrequest(req_passcount).HasBody());
      EXPECT_TRUE(sendxrequest(req_passcount).HasBody());
      EXPECT_FALSE(kIsDesigner());
      hasEnded = true;
    };
    StartProcess({.main = other, .name = "Other", .kind = kMethodProcess, .ownConnection = true});
    ASSERT_TRUE(WaitYielding([] { return isReady; }, 3600));
    // Runs on the first process's connection. The other one has to learn of the change by itself.
    EXPECT_EQ(Methods::ErrorOf("Change user(\"Ann\";\"pear\")"), 0);
    hasChanged = true;
    EXPECT_TRUE(WaitYielding([] { return hasEnded; }, 3600));
  });
  EXPECT_TRUE(gOpened);
}

// Only their beginning is kept, wherever they are set.
TEST_F(LoginTest, TakesLongPasswordsAsTheyWereGiven) {
  const std::string zoe =
      "user 4 \"Zoe\" password \"correct horse battery\"\ngroup \"Office\" \"Zoe\"\n";
  // The same long text that the database was built with must work in the login dialog.
  Open(kWithPasswords + zoe, {{"Zoe", "correct horse battery"}}, [] {
    EXPECT_EQ(GetCurrentUserId(), 4);
    EXPECT_EQ(Methods::ErrorOf("Change user(\"Designer\";\"secret\")"), 0);
    // Here a method sets the long password, after a change to the Designer, and the next line logs
    // in with the whole text. Both ways must shorten it alike.
    EXPECT_EQ(Methods::ErrorOf("vUser:=Set user properties(3;\"Ann\";\"\";\"a long one, too, for "
                               "her\";0;!00/00/00!)"),
              0);
    EXPECT_EQ(Methods::ErrorOf("Change user(\"Ann\";\"a long one, too, for her\")"), 0);
    EXPECT_EQ(GetCurrentUserId(), 3);
  });
  EXPECT_TRUE(gOpened);
}

// Ann enters a group only if somebody lets her in, and nobody changes the others.
TEST_F(LoginTest, KeepsMethodsWithinTheUsersRights) {
  Open(kWithPasswords, {{"Ann", "pear"}}, [] {
    const auto errorOf = Methods::ErrorOf;
    CurrentTaskUser()->isInteractive = false;
    // Replaces Type, whose single entry is used up, in case an error shows a dialog.
    gTestDialogs.whileShown = [] {};
    // With -1 a method asks for a new group or user. Both are refused to Ann, as are changing the
    // Designer, deleting the Administrator and exporting the users.
    EXPECT_NE(errorOf("vGroup:=Set group properties(-1;\"Mine\";3)"), 0);
    EXPECT_NE(errorOf("vUser:=Set user properties(-1;\"Bob\";\"\";\"\";0;!00/00/00!)"), 0);
    EXPECT_NE(errorOf("vUser:=Set user properties(1;\"Ann\";\"\";\"\";0;!00/00/00!)"), 0);
    EXPECT_NE(errorOf("Delete user(2)"), 0);
    EXPECT_NE(errorOf("Users to BLOB(vBytes)"), 0);
    // Her own record is different: number 3 is Ann herself, and she may change her name.
    EXPECT_EQ(errorOf("vUser:=Set user properties(3;\"Anna\";\"\";*;0;!00/00/00!)"), 0);
    EXPECT_NE(errorOf("Change password(\"longer than it may be\")"), 0);
    EXPECT_EQ(errorOf("Change password(\"plum\")"), 0);
    // Finds her under the new name with the new password, so both changes were stored, and the one
    // refused in between wasn't.
    EXPECT_TRUE(GetTokenForUserName("Anna", ScramblePasswordText("plum")));
    EXPECT_EQ(errorOf("Change user(\"Designer\";\"secret\")"), 0);
    // Another user's rights come with his password, not through the refused calls above.
    EXPECT_TRUE(IsCurrentUserDesigner());
  });
  EXPECT_TRUE(gOpened);
}

// The sample module says three things, then it gives up.
TEST_F(LoginTest, LeavesItToAPasswordModule) {
  const std::string place = TestHomeFolder() + "/.config/Zv";
  // The folders must exist before the module is copied into them.
  std::filesystem::create_directories(place);
  std::filesystem::copy_file(TestModuleFolder() + "/Keywarden.ppc", place + "/Keywarden.ppc");
  // In both cases the module names user 3, at once or after two rounds, and no dialog of the
  // program may appear.
  for (const char* roundsAndUser : {"0,3", "2,3"}) {
    const ServerProcess server(kWithPasswords, {"--identify", roundsAndUser});
    RunApplication(server, [] {
      EXPECT_EQ(GetCurrentUserId(), 3);
      EXPECT_FALSE(IsCurrentUserDesigner());
    });
    EXPECT_TRUE(gOpened) << roundsAndUser;
    EXPECT_TRUE(gTestDialogs.shown.empty());
  }
  // One round more and the module gives up, so the database must not open, though the user named
  // is the same.
  const ServerProcess server(kWithPasswords, {"--identify", "3,3"});
  RunApplication(server, [] {});
  EXPECT_FALSE(gOpened);
}

}  // namespace
}  // namespace zv
