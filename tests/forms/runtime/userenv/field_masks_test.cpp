#include "forms/runtime/userenv/field_masks.h"

#include "tests/forms/runtime/database_forms.h"

namespace zv {
namespace {

TEST(FieldMasks, TextsLoseOnlyTheSignsOfTheMask) {
  const EntryMask phone("!_&9###-####");
  EXPECT_EQ(DropMaskSigns("555-0042", phone), "5550042");
  EXPECT_EQ(DropMaskSigns("555-", phone), "555");
  EXPECT_EQ(DropMaskSigns("5550042", phone), "5550042");
  EXPECT_EQ(DropMaskSigns("42@", phone), "42@");
  EXPECT_EQ(DropMaskSigns("555 0042", phone), "5550042");
  EXPECT_EQ(DropMaskSigns("55500421", phone), "55500421");
  EXPECT_EQ(DropMaskSigns("5550042@", phone), "5550042@");
  EXPECT_EQ(DropMaskSigns("A-1", EntryMask()), "A-1");
}

TEST_F(DatabaseFormsTest, FieldsHaveTheMaskOfTheirEntryForm) {
  Serve(R"(
database "Masks"
table 1 "Firms"
  field 1 "Name" alpha 20
  field 2 "Phone" alpha 20
form 1 "Entry" input from firm.form
user 1 "Designer"
user 2 "Administrator"
)",
        {{"firm.form", R"(form "Entry"
field Name at 10,10 200x22
field Phone at 10,40 200x22 filter="!_&9###-####"
)"}});
  EXPECT_TRUE(FindFieldMask({GetTable(1), 1}).IsEmpty());
  EXPECT_EQ(FindFieldMask({GetTable(1), 2}).GetTemplate(), "___-____");
}

}  // namespace
}  // namespace zv
