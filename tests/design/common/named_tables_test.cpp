/*
 * Checks the tables of named entries, such as pictures and styles, that are stored whole as one
 * resource but changed entry by entry. Each change runs inside a DesignChange, which Finish
 * completes, and the results are read back with ListNamedEntries. The tests cover undo beside
 * later changes, numbering, the first contents of a table and damaged bytes.
 */
#include "design/common/named_tables.h"

#include "data/assets/style_sheets.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "platform/files/file_types.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class NamedTablesTest : public StructureResourcesTest {
 protected:
  // Gives each entry as its name, its id and a space, in the order of the table.
  static std::string Names(const NamedTable& table) {
    std::string names;
    for (const NamedEntry& entry : ListNamedEntries(table))
      names += std::string(entry.name.View()) + std::to_string(entry.id) + " ";
    return names;
  }
  // The function passed gets the open change and returns its error, which Finish turns into
  // success or failure.
  template <class Change>
  static bool Do(const Change& change) {
    DesignChange design("Change");
    return design.Finish(change(design));
  }
};

TEST_P(NamedTablesTest, ChangeOneEntryAndTakeItBackBesideOthers) {
  const auto add = [](const char* name, int16_t id) {
    return Do([&](DesignChange& change) {
      return AddNamedEntry(change, kPictureTable, NewNamedEntry(kPictureTable, name, id));
    });
  };
  ASSERT_TRUE(add("Logo", 128));
  ASSERT_TRUE(add("Stars", 130));
  const auto rename = [](int16_t id, const char* name) {
    return Do([&](DesignChange& change) {
      // The entry is found by its id here, so the name and bytes are left empty. The function then
      // edits the bytes of the entry in place.
      return ChangeNamedEntry(
          change, kPictureTable, {.id = id, .name = {}, .bytes = {}},
          [&](std::string& entry) { SetNameOfEntry(kPictureTable, entry, name); });
    });
  };
  ASSERT_TRUE(rename(128, "Head"));
  ASSERT_TRUE(rename(130, "Ratings"));
  EXPECT_EQ(Names(kPictureTable), "Head128 Ratings130 ");

  gDesignHistory.Undo();  // "Ratings"
  // A new change in between must not block older ones: the next Undo takes back "New", and the one
  // after it reaches "Head", giving Logo and Stars.
  ASSERT_TRUE(add("New", 131));
  gDesignHistory.Undo();
  gDesignHistory.Undo();  // "Head"
  EXPECT_EQ(Names(kPictureTable), "Logo128 Stars130 ");
  gDesignHistory.Redo();
  EXPECT_EQ(Names(kPictureTable), "Head128 Stars130 ");
}

TEST_P(NamedTablesTest, WhoChangesWhatSomebodyHasDeletedIsToldSo) {
  OpenTestResources();
  // The message goes to the error stream, so capturing has to begin before the change is tried.
  testing::internal::CaptureStderr();
  EXPECT_FALSE(Do([](DesignChange& change) {
    return ChangeNamedEntry(change, kPictureTable, {.id = 77, .name = {}, .bytes = {}},
                            [](std::string&) {});
  }));
  EXPECT_NE(testing::internal::GetCapturedStderr().find("deleted"), std::string::npos);
}

TEST_P(NamedTablesTest, NewStylesNeverGetTheNumberOfOneThatIsGone) {
  const auto add = [](const char* name) {
    int16_t id = 0;
    DesignChange change("New");
    EXPECT_EQ(AddNumberedEntry(change, kStyleTable, NewNamedEntry(kStyleTable, name), id), 0);
    EXPECT_TRUE(change.Finish(0));
    return id;
  };
  const int16_t first = add("A"), second = add("B");
  EXPECT_EQ(second, first + 1);
  // The highest number goes. Counting on from the entries that are left would give it out again:
  // with A as 1 and B as 2, C must be 3.
  EXPECT_TRUE(Do([&](DesignChange& change) {
    return RemoveNamedEntry(change, kStyleTable, {.id = second, .name = {}, .bytes = {}});
  }));
  EXPECT_EQ(add("C"), second + 1);
}

TEST_P(NamedTablesTest, WhatADatabaseBeginsWithStaysBesideTheFirstNewEntry) {
  NamedTable table = kStyleTable;
  // Gives the bytes of a whole table while none is stored, and nothing once there is one.
  table.makeFirst = [] {
    const StPseudoResFile structure(StructurePseudoResFile());
    if (GetPseudoResource(kStyleTable.type, kStyleTable.id)) return std::string();
    // The length is passed because the text begins with a zero byte and would end there otherwise.
    // The head counts the one entry behind it.
    return std::string("\0\1\0\0", 4) + NewNamedEntry(kStyleTable, "Standard", 1);
  };
  EXPECT_TRUE(Do([&](DesignChange& change) {
    int16_t id = 0;
    return AddNumberedEntry(change, table, NewNamedEntry(table, "Heading"), id);
  }));
  EXPECT_EQ(Names(table), "Standard1 Heading2 ");
}

TEST_P(NamedTablesTest, DamagedOnesShowTheirSoundEntries) {
  std::string table(2, '\0');
  table[1] = 40;  // more than there are
  table += NewNamedEntry(kPictureTable, "One", 1) + NewNamedEntry(kPictureTable, "Two", 2);
  for (size_t size = 0; size <= table.size(); ++size) {
    const auto entries = ReadNamedEntries(kPictureTable, std::string_view(table).substr(0, size));
    // An entry of this table takes 34 bytes behind a head of 2: 35 bytes give none, 36 give one
    // and 70 give both. Sizes below 2 are handled apart, as the unsigned subtraction would wrap.
    EXPECT_EQ(entries.size(), size < 2 ? 0 : (size - 2) / 34);
  }
}

INSTANTIATE_TEST_SUITE_P(Server, NamedTablesTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
