/*
 * Tests that changes to a stored table through ChangeStoredTable don't overwrite each other,
 * whether two processes of this program make them or two connected programs. The fixture replaces
 * the process hooks, so a test plays another process by setting gRunning, while Append and Stored
 * write and read the same resource. A call made inside the callback of a change that is still
 * running provokes the conflict.
 */
#include "data/pseudores/stored_table.h"

#include "platform/files/file_types.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

constexpr ResType kTable = "schd"_4;

class StoredTableTest : public StructureResourcesTest {
 protected:
  void SetUp() override {
    StructureResourcesTest::SetUp();
    gProcesses.Current = [] { return gRunning; };
    gProcesses.MaySwitch = [] {
      return false;
    };  // there is no main loop that would go on meanwhile
  }

  static OSErr Append(const char* text, IfHeld ifHeld = IfHeld::kWait) {
    const auto append = [=](std::string& table) -> OSErr { return table += text, 0; };
    return ChangeStoredTable(kTable, 7, append, ifHeld);
  }
  static std::string Stored() { return Text(GetPseudoResource(kTable, 7)); }

  static inline ProcessNumber gRunning = 1;
};

INSTANTIATE_TEST_SUITE_P(Servers, StoredTableTest, testing::Values(std::vector<std::string>{}),
                         [](const auto&) { return "Ours"; });

TEST_P(StoredTableTest, OneProcessAfterTheOther) {
  ASSERT_EQ(Append("first "), 0);
  const auto change = [](std::string& table) -> OSErr {
    gRunning = 2;
    // The outer change can't go on before this callback ends, so the inner call has to give up
    // instead of waiting.
    EXPECT_EQ(Append("lost ", IfHeld::kGiveUp), kErrBusy);
    gRunning = 1;
    return table += "second ", 0;
  };
  EXPECT_EQ(ChangeStoredTable(kTable, 7, change), 0);
  gRunning = 2;
  EXPECT_EQ(Append("third", IfHeld::kGiveUp), 0);
  EXPECT_EQ(Stored(), "first second third");
  EXPECT_EQ(GetPseudoResourceLockOwner(kTable, 7), 0) << "others may change it now";
}

TEST_P(StoredTableTest, WhatIsRefusedChangesNothing) {
  ASSERT_EQ(Append("sound"), 0);
  // The callback edits the text before it fails, so this shows that an error discards the edited
  // text.
  const auto change = [](std::string& table) -> OSErr { return table += "?", kErrExists; };
  EXPECT_EQ(ChangeStoredTable(kTable, 7, change), kErrExists);
  EXPECT_EQ(Stored(), "sound");
}

TEST_P(StoredTableTest, TwoProgramsThatAddTheTableKeepBothEntries) {
  Disconnect();
  const OtherProgram other(*this, {[] { EXPECT_EQ(Append("theirs "), 0); },
                                   [] {
                                     bool lockedByOther;
                                     // This step keeps the lock it takes, which makes the last
                                     // Append busy.
                                     GetPseudoResourceForEdit(kTable, 7, lockedByOther);
                                     EXPECT_FALSE(lockedByOther);
                                   }});
  Connect();
  // The other program stores its entry after this one has connected, so the next Append must build
  // on "theirs " and not on an older table.
  other.DoNext();
  EXPECT_EQ(Append("ours"), 0);
  EXPECT_EQ(Stored(), "theirs ours");
  other.DoNext();
  EXPECT_EQ(Append("late", IfHeld::kGiveUp), kErrBusy);
}

}  // namespace
}  // namespace zv
