// The structure of a database on the local server, in either byte order.

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_chain.h"
#include "data/pseudores/pseudo_res_custom.h"
#include "net/link/database_settings.h"
#include "net/protocol/access_list.h"
#include "net/protocol/resource_types.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

// Each test runs twice, with the server's usual byte order and with little-endian. Both runs
// expect the same values, so the order must not show in what the program reads.
INSTANTIATE_TEST_SUITE_P(Servers, StructureResourcesTest,
                         testing::Values(std::vector<std::string>{},
                                         std::vector<std::string>{"--order=little"}),
                         [](const auto& info) {
                           return info.param.empty() ? "Ours" : "OtherOrder";
                         });

TEST_P(StructureResourcesTest, AreReadChangedNamedAndRemoved) {
  const Handle structure = gStructure.GetResource("PRZv"_4, 0);
  ASSERT_TRUE(structure);
  EXPECT_EQ(HPtr<be16>(structure)[0], 1) << "tables";
  EXPECT_EQ(HPtr<be16>(structure)[5], 4444);
  // A Pascal string: the length byte 5 and five letters, hence six characters.
  EXPECT_EQ(Text(gStructure.GetResource("WNZv"_4, 0)).substr(0, 6), "\5Firms");

  const int16_t id = gStructure.UniqueId("schd"_4);
  EXPECT_GT(id, 0);
  EXPECT_EQ(gStructure.PutResource("schd"_4, id, std::string_view("\1\2\3\4", 4)), 0);
  EXPECT_TRUE(SetPseudoResourceName("schd"_4, id, "Mine"));
  EXPECT_EQ(GetPseudoResourceName("schd"_4, id), "Mine");
  // Stored as "Mine" and looked for as "mine": names are found whatever their case.
  EXPECT_EQ(GetPseudoResIDByName("schd"_4, "mine"), id);

  // Connecting anew shows that the change has reached the server and wasn't just kept in this
  // program.
  Disconnect();
  Connect();
  EXPECT_EQ(Text(gStructure.GetResource("schd"_4, id)), "\1\2\3\4");
  EXPECT_EQ(GetPseudoResourceSize("schd"_4, id), 4);
  EXPECT_EQ(GetPseudoResourceName("schd"_4, id), "Mine");
  EXPECT_EQ(gStructure.RemoveResource("schd"_4, id), 0);
  EXPECT_EQ(gStructure.GetResource("schd"_4, id), nullptr);
}

TEST_P(StructureResourcesTest, UsersOwnFormsLieInAFileBesideIt) {
  CPseudoCustResFile* custom = gPseudoResManager.StructureFile()->CustomFile();
  ASSERT_TRUE(custom);
  EXPECT_EQ(custom->GetResource({"FOZv"_4, 1}), nullptr);
  EXPECT_TRUE(custom->AddResource(OwnedHandle(NewHandleOf("FORMs", 5)), {"FOZv"_4, 1}));
  EXPECT_EQ(GetPseudoResource("FOZv"_4, 1), nullptr) << "searches don't see it";
  // The handle can still be traced to its file, although a search by type and number passes that
  // file over.
  EXPECT_NE(FindPseudoResFileOfHandle(custom->Peek({"FOZv"_4, 1})), 0);
  Disconnect();
  Connect();
  // The structure file was closed and opened again, so the custom file has to be asked for anew.
  custom = gPseudoResManager.StructureFile()->CustomFile();
  EXPECT_EQ(Text(custom->GetResource({"FOZv"_4, 1})), "FORMs");
}

TEST_P(StructureResourcesTest, UsersOwnFormsGoToTheServerEvenIfItDidNotShowThemAtFirst) {
  constexpr PseudoResKey kForm{"FOZv"_4, 1};
  // Asked for at each use, because the test connects three times and a pointer kept from before
  // would belong to a closed file.
  const auto custom = [] { return gPseudoResManager.StructureFile()->CustomFile(); };
  const auto form = [](const char* text) { return OwnedHandle(NewHandleOf(text, 5)); };
  ASSERT_TRUE(custom()->AddResource(form("FORM1"), kForm));
  Disconnect();
  // Refusing starts before the connection, so the custom file isn't open afterwards. The next
  // write fails as well, and the one after it gets through: FORM3 replaces FORM1, and FORM2 is
  // never stored.
  server.Refuse("32 -10605 1 2");
  Connect();
  ASSERT_FALSE(custom()->IsOpen());
  EXPECT_FALSE(custom()->AddResource(form("FORM2"), kForm));
  EXPECT_TRUE(custom()->AddResource(form("FORM3"), kForm));
  Disconnect();
  Connect();
  EXPECT_EQ(Text(custom()->GetResource(kForm)), "FORM3");
}

TEST_P(StructureResourcesTest, OpeningADatabaseAddsOnlyWhatIsMissing) {
  const ResType methods = "DBPR"_4, look = "Look"_4;
  // Twenty equal bytes that are easy to recognise, so the check at the end notices if opening has
  // written methods of its own over them.
  const std::string stored(20, '\1');
  ASSERT_EQ(gStructure.PutResource(methods, 0, stored), 0);
  ASSERT_EQ(gStructure.RemoveResource(look, 128), 0);
  // An empty list and no list differ: this one was read and has no entries, while std::nullopt
  // below means that it couldn't be read.
  EXPECT_EQ(StoredAccessList(), std::vector<std::string>()) << "everybody may connect";
  ASSERT_EQ(gStructure.PutResource(kAccessListType, kAccessListID,
                                   WriteAccessList(std::vector<std::string>{"-10.*"})),
            0);
  Disconnect();
  Connect();
  // The settings are read while the server refuses. The step still succeeds, but it must not take
  // a refused resource for a missing one and replace it.
  server.Refuse("24 -10605");
  EXPECT_TRUE(RunDatabaseOpenStep(kReadStructureSettings));
  EXPECT_EQ(StoredAccessList(), std::nullopt);
  server.Refuse("");
  EXPECT_EQ(Text(gStructure.GetResource(methods, 0)), stored) << "it couldn't be read";
  // This one was really missing, since it was removed above, so opening has added it again.
  EXPECT_EQ(Text(gStructure.GetResource(look, 128)), "\xFF");
}

TEST_P(StructureResourcesTest, TwoProgramsEditInTurnAndSeeEachOthersChanges) {
  // The length is given because the text begins with a zero byte, where a plain C string would
  // end.
  ASSERT_EQ(gStructure.PutResource("schd"_4, 5, std::string_view("\0\1", 2)), 0);
  Disconnect();
  // The first step changes the second byte from 1 to 2 and keeps the lock after writing. The
  // second step gives it up by unloading the resource. Between the two, this program can check
  // what it sees of a lock that another one holds.
  const OtherProgram other(*this, {[] {
                                     bool lockedByOther;
                                     const Handle settings =
                                         GetPseudoResourceForEdit("schd"_4, 5, lockedByOther);
                                     EXPECT_FALSE(lockedByOther);
                                     (*settings)[1] = 2;
                                     EXPECT_TRUE(WritePseudoResource(settings));
                                   },
                                   [] { EXPECT_TRUE(UnloadPseudoResource("schd"_4, 5)); }});
  Connect();
  other.DoNext();
  {
    const EditLock lock("schd"_4, 5);
    EXPECT_TRUE(lock.IsHeldByOther());
    EXPECT_NE(GetPseudoResourceLockOwner("schd"_4, 5), 0);
  }
  // The lock of the other program doesn't hinder reading, and what it has written is seen before
  // it lets go.
  EXPECT_EQ(Text(GetPseudoResource("schd"_4, 5)), std::string("\0\2", 2));
  other.DoNext();
  // A new attempt is needed: the lock that failed above ended with its block.
  const EditLock lock("schd"_4, 5);
  EXPECT_TRUE(lock.IsHeld());
}

}  // namespace
}  // namespace zv
