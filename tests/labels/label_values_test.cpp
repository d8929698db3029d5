// What labels print of records, on a real server.
#include "labels/label_values.h"

#include "data/records/record_save.h"
#include "labels/label.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

constexpr int16_t kMembers = 2;

// The member's first field is related to the ID of a firm, so a firm's name can be printed beside
// a member once that relation is followed.
class LabelValuesTest : public RecordsTest {
 protected:
  LabelValuesTest()
      : RecordsTest(R"(
database "Members"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
table 2 "Members"
  field 1 "Firm" longint -> 1.1
  field 2 "Photo" picture
  field 3 "Since" date
user 1 "Designer"
)") {}

  static LabelElement Shows(LabelFieldRef field) {
    LabelElement element;
    element.kind = LabelKind::kFields;
    element.fields = {field};
    return element;
  }
};

// The relation isn't followed when the record is loaded, as it has to be for the photo.
TEST_F(LabelValuesTest, FollowAllRelationsAlsoBesideAPhoto) {
  LoadRecord(kNewRecord, kFirms);
  SetLongint(kFirms, 1, 7);
  SetAlpha(kFirms, 2, "Rio"_p);
  ASSERT_TRUE(SaveCurrentRecord(kFirms));
  // Were the firm still loaded, its name could be printed without the relation being followed, and
  // the test would prove nothing.
  UnloadCurrentRecord(kFirms);
  LoadRecord(kNewRecord, kMembers);
  SetLongint(kMembers, 1, 7);
  ASSERT_TRUE(SaveCurrentRecord(kMembers));
  SelectAllRecords(kMembers);

  Label label;
  // Kept apart from the label because the same element is needed again below to ask for its text.
  const LabelElement name = Shows({kFirms, 2});
  label.elements = {Shows({kMembers, 2}), name};
  LabelValues values(label, kMembers);
  // The photo makes the label need whole records, which is the case where the name could be
  // missed.
  EXPECT_TRUE(values.NeedsRecords());
  ASSERT_TRUE(values.MoveTo(0, 1));
  EXPECT_EQ(values.GetText(name), "Rio");
}

// A line has one format for all its values.
TEST_F(LabelValuesTest, KeepANumberBesideADateThatHasAFormat) {
  LoadRecord(kNewRecord, kMembers);
  SetLongint(kMembers, 1, 12);
  TypedValue day{};
  day.type = kZvDate;
  // In the order day, month, year.
  day.date = {5, 3, 2024};
  SetRecordFieldValue(GetTable(kMembers), *State(kMembers).buffer, 3, day);
  ASSERT_TRUE(SaveCurrentRecord(kMembers));
  SelectAllRecords(kMembers);

  // The date comes first and the number second, both in one element and so under one format.
  LabelElement line = Shows({kMembers, 3});
  line.fields.push_back({kMembers, 1});
  // A format of one digit chooses how the date is written and leaves 12 as it is. A number format
  // gives 12.00, and the date falls back to its short form.
  for (const auto& [format, expected] : {std::pair{"3", "Tuesday, March 5, 2024 12"},
                                         {"4", "03/05/24 12"},
                                         {"##0.00", "03/05/24 12.00"}}) {
    line.format = format;
    Label label;
    label.elements = {line};
    LabelValues values(label, kMembers);
    ASSERT_TRUE(values.MoveTo(0, 1));
    EXPECT_EQ(values.GetText(line), expected) << format;
  }
}

}  // namespace
}  // namespace zv
