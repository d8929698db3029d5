/*
 * Runs the commands for users and groups with the rights of the Designer and checks what they
 * answer, keep and write to documents. The password table has to be loaded before a token can be
 * found for the process, and the tokens go before the tables are forgotten. Each test is one long
 * sequence in which later steps rely on the numbers that earlier ones were given. Asking with -1
 * gives positive numbers, asking with -2 negative ones.
 */
#include "tests/lang/commands/record_commands_fixture.h"
#include "tests/lang/commands/test_documents.h"
#include "users/access/security_token.h"
#include "users/access/user_changes.h"

namespace zv {
namespace {

class UserCommandsTest : public RecordCommandsFixture {
 protected:
  void SetUp() override {
    // The fixture's own setup comes first, and TearDown undoes the steps in the opposite order.
    RecordCommandsFixture::SetUp();
    ASSERT_TRUE(ReloadPasswordTable());
    ASSERT_TRUE(
        SetProcessUserToken(FindUserToken(kDesignerUser, std::nullopt), TokenUse::kForProcess));
  }
  void TearDown() override {
    ReleaseProcessUserToken(gProcesses.Current());
    ReleaseAllTokens();
    ForgetUserTables();
    RecordCommandsFixture::TearDown();
  }
};

TEST_F(UserCommandsTest, KeepUsersAndGroups) {
  Run("vOffice:=Set group properties(-1;\"Office\";1)\n"
      "Declare longint array(aGroups;1)\naGroups{1}:=vOffice\n"
      "vAnn:=Set user properties(-1;\"Ann@\";\"Hello\";\"pear\";3;!01/02/2003!;aGroups;1)");
  EXPECT_EQ(Number("vOffice"), 15001);
  // Users 1 and 2 are taken, so Ann gets 3, while groups count from 15001.
  EXPECT_EQ(Number("vAnn"), 3);
  EXPECT_EQ(Evaluate("User in group(\"Ann@\";\"Office\")"), 1);
  // The @ in a user's name is no wildcard: only the full name Ann@ is found.
  EXPECT_EQ(Evaluate("User in group(\"A@\";\"Office\")"), 0);
  EXPECT_EQ(Evaluate("Check password(3;\"pear\")"), 1);
  EXPECT_EQ(Evaluate("Check password(3;\"apple\")"), 0);

  Run("Get user properties(3;vName;vMethod;vPassword;vLogins;vLast;aFound;vOwner)");
  EXPECT_EQ(WithMethods::Text("vName"), "Ann@");
  EXPECT_EQ(WithMethods::Text("vMethod"), "Hello");
  EXPECT_EQ(WithMethods::Text("vPassword"), "");
  EXPECT_EQ(Number("vLogins"), 3);
  EXPECT_EQ(Evaluate("aFound{1}"), 15001);

  // With a star the password stays.
  Run("vAnn:=Set user properties(3;\"Ann\";\"\";*;4;!01/02/2003!)");
  EXPECT_EQ(Evaluate("Check password(3;\"pear\")"), 1);
  // Case makes no difference between names, so ANN collides with Ann and OFFICE with Office.
  EXPECT_NE(ErrorOf("vOther:=Set user properties(-1;\"ANN\";\"\";\"\";0;!00/00/00!)"), 0)
      << "nobody else has the name";
  EXPECT_NE(ErrorOf("vOther:=Set group properties(-1;\"OFFICE\";1)"), 0);
  Run("User list(aNames;aNumbers)\nGet group properties(15001;vName;vOwner;aMembers)");
  EXPECT_EQ(Evaluate("Array size(aNames)"), 3);
  EXPECT_EQ(Evaluate("aMembers{1}"), 3);

  // Names are no numbers, and nobody leaves a group for them.
  const std::string office = "Set group properties(15001;\"Office\";1;";
  const std::string ann = "Set user properties(3;\"Ann\";\"\";*;4;!01/02/2003!;";
  // The calls pass an array of texts, a single number and a variable that was never set where an
  // array of numbers belongs. Each must fail before it changes the members, which the check behind
  // the loop confirms.
  for (const std::string& call :
       {office + "aNames)", office + "vOffice)", office + "vNever)", ann + "aNames)"})
    EXPECT_EQ(ErrorOf("vOther:=" + call), 52) << call;
  EXPECT_EQ(Evaluate("User in group(\"Ann\";\"Office\")"), 1);

  Run("Delete user(3)");
  EXPECT_EQ(Evaluate("Is user deleted(3)"), 1);
  // A group's number isn't that of a deleted user.
  EXPECT_EQ(Evaluate("Is user deleted(15001)"), 0);
  EXPECT_EQ(Evaluate("User in group(\"Ann\";\"Office\")"), 0);
  // Methods don't see her in the group, which she keeps if the deletion is taken back.
  Run("Declare longint array(aMembers;0)\n"
      "vOffice:=Set group properties(15001;\"Bureau\";1;aMembers)");
  // Looks into the tables themselves, because the commands hide deleted members. The empty array
  // in the call therefore must not remove number 3.
  EXPECT_EQ(CurrentUserTables()->Group(GroupOfNumber(15001))->members, std::vector<int16_t>{3});
}

TEST_F(UserCommandsTest, MoveTheAdministratorsUsers) {
  Run("vBob:=Set user properties(-2;\"Bob\";\"\";\"\";0;!00/00/00!)\n"
      "vJim:=Set user properties(-2;\"Jim\";\"\";\"\";0;!00/00/00!)\n"
      "vSales:=Set group properties(-2;\"Sales\";2)\nDeclare BLOB(vBytes)\nUsers to BLOB(vBytes)");
  // With -2 the numbers run downwards: Bob gets -11, and the group -15001.
  EXPECT_EQ(Number("vBob"), -11);
  EXPECT_EQ(Number("vSales"), -15001);
  EXPECT_EQ(Evaluate("OK"), 1);
  // Renames -11 after the BLOB was made, so that the BLOB and the tables disagree about who has
  // this number.
  Run("vBob:=Set user properties(-11;\"Rob\";\"\";\"\";0;!00/00/00!)\nBLOB to users(vBytes)");
  EXPECT_EQ(Evaluate("OK"), 1);
  // Nobody is called so by now, and the number of another one isn't his.
  EXPECT_EQ(Evaluate("Is user deleted(-11)"), 1);
  // Bob can't have -11 back, which was Rob's meanwhile, and so returns under the new number -13.
  Run("Get user properties(-13;vName;vMethod;vPassword;vLogins;vLast)");
  EXPECT_EQ(WithMethods::Text("vName"), "Bob");
  // Passwords in documents are for their owner alone, also where others could read before.
  WriteTestFile("users", "old");
  Run("Set BLOB size(vNone;0)\nBLOB to document(\"" + ColonPathOf("none") +
      "\";vNone)\n"
      "BLOB to document(\"" +
      ColonPathOf("users") +
      "\";vBytes)\n"
      "Save variables(\"" +
      ColonPathOf("variables") +
      "\";vName;vBytes)\nvSmall:=vBytes\nCompress BLOB(vSmall)\nvIsSmall:=OK\nBLOB to document(\"" +
      ColonPathOf("small") + "\";vSmall)");
  const auto readers = [](const char* name) {
    using std::filesystem::perms;
    // Leaves out the owner's rights, so that none means that nobody else may do anything with the
    // file.
    return std::filesystem::status(TestFilePath(name)).permissions() &
           (perms::group_all | perms::others_all);
  };
  // A BLOB without users is the counterpart: its document stays open to others, which shows that
  // the tight rights of the next ones come from their contents and not from the umask.
  EXPECT_NE(readers("none"), std::filesystem::perms::none);
  EXPECT_EQ(readers("users"), std::filesystem::perms::none);
  EXPECT_EQ(readers("variables"), std::filesystem::perms::none);
  // Makes sure that vSmall was really compressed, or the next check would only repeat the one for
  // users.
  EXPECT_EQ(Number("vIsSmall"), 1);
  EXPECT_EQ(readers("small"), std::filesystem::perms::none);
  // What is cut off or not of this kind changes nothing.
  for (const char* size : {"0", "1", "50", "BLOB size(vBytes)-1"}) {
    // Each round cuts a fresh copy, so vBytes stays whole. The last size is worked out by the
    // language and lacks a single byte.
    Run(std::string("vCut:=vBytes\nSet BLOB size(vCut;") + size + ")\nBLOB to users(vCut)");
    EXPECT_EQ(Evaluate("OK"), 0) << size;
    EXPECT_EQ(Evaluate("Is user deleted(-13)"), 0) << size;
  }
}

}  // namespace
}  // namespace zv
