/*
 * Adds tables, fields and relations to the open structure and watches a stamp that must grow with
 * each change. Refused requests have to return an error and leave the stamp alone, and an error
 * from the server has to reach the caller.
 */
#include "data/structure/structure_builder.h"

#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

class StructureBuilderTest : public StructureResourcesTest {
 protected:
  // What lists of tables look at.
  static int32_t DesignStamp() {
    // Without a stamp the result is -1, so the first one counts as an increase, even if it is 0.
    const Handle stamp = GetPseudoResource("XCXC"_4, 0);
    return stamp ? int32_t{*HPtr<be32>(stamp)} : -1;
  }
};

INSTANTIATE_TEST_SUITE_P(Server, StructureBuilderTest, testing::Values(std::vector<std::string>{}));

TEST_P(StructureBuilderTest, EachChangeOfTheOpenDatabaseIsNoticed) {
  const int16_t structure = StructurePseudoResFile();
  int32_t stamp = DesignStamp();
  // Takes over the new stamp after the check, so each change has to raise it beyond the one
  // before.
  const auto expectNews = [&](const char* change) {
    EXPECT_GT(DesignStamp(), stamp) << change;
    stamp = DesignStamp();
  };
  int16_t table = 0, field = 0;
  ASSERT_EQ(CreateStructureTable(structure, {.name = "Projects"}, table), 0);
  expectNews("table");
  ASSERT_EQ(CreateStructureField(structure, {.name = "Firm", .table = table, .type = kLongintField},
                                 field),
            0);
  expectNews("field");
  ASSERT_EQ(CreateStructureRelation(
                structure, {.table = table, .field = field, .relatedTable = 1, .relatedField = 1}),
            0);
  expectNews("relation");
  EXPECT_NE(CreateStructureField(structure, {.name = "Lost", .table = 99}, field), 0);
  // FIRM differs from the existing Firm in case alone, and so does projects from Projects below.
  // An empty name and one with a hyphen are refused as well.
  for (const char* name : {"FIRM", "", "a-b"})
    EXPECT_NE(CreateStructureField(structure, {.name = name, .table = table}, field), 0) << name;
  for (const char* name : {"projects", "a-b"})
    EXPECT_NE(CreateStructureTable(structure, {.name = name}, field), 0) << name;
  // Still the stamp of the relation: none of the six refused requests may have moved it.
  EXPECT_EQ(DesignStamp(), stamp);
}

TEST_P(StructureBuilderTest, ATableWhoseNumberIsUnknownIsAnError) {
  const int16_t structure = StructurePseudoResFile();
  // Set before the first call, which has to return the server's error. The next call works again
  // and gets number 3.
  server.Refuse("42 -10605 1 1");
  int16_t table = 0;
  EXPECT_EQ(CreateStructureTable(structure, {.name = "Hidden", .isVisible = false}, table), -10605);
  ASSERT_EQ(CreateStructureTable(structure, {.name = "Seen"}, table), 0);
  EXPECT_EQ(table, 3);
}

}  // namespace
}  // namespace zv
