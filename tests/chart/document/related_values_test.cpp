// Fields of related records in the texts of a page.
#include "chart/document/text/reference_values.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

constexpr int16_t kFirms = 1, kPeople = 2;

class RelatedValuesTest : public RecordsTest {
 protected:
  RelatedValuesTest()
      : RecordsTest(R"(
database "People"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
table 2 "People"
  field 1 "Firm" longint -> 1.1 auto-one
user 1 "Designer"
)") {}

  // A reference without any text gives "nothing", which no expectation contains, so that case
  // can't pass for a blank.
  static std::string ShownName() {
    return ShownText(MakeFieldReferenceTo(kFirms, 2), true).value_or("nothing");
  }
};

TEST_F(RelatedValuesTest, AreBlankWhereARecordHasNone) {
  EXPECT_EQ(ShownName(), "\xC7[Firms]Name\xC8") << "no record is there at all";
  // The new person is loaded together with its related firm but names none. The field then shows
  // one space, neither an empty text nor the field's name in angle quotes.
  LoadRecord(kNewRecord, kPeople, {.manyToOne = true});
  EXPECT_EQ(ShownName(), " ");
  UnloadCurrentRecord(kPeople);
  EXPECT_EQ(ShownName(), "\xC7[Firms]Name\xC8");
}

}  // namespace
}  // namespace zv
