/*
 * Checks how typed search texts are matched to fields whose entry form has a mask. DropMaskSigns
 * takes the fixed signs of a mask out of a text, FindFieldMask finds a field's mask through the
 * entry form, and AddTextsWithoutSigns rewrites the lines of a query so that values stored without
 * the signs are found too. TextOfLines turns those lines into a short string that the cases can
 * compare.
 */
#include "forms/runtime/userenv/field_masks.h"

#include <string>
#include <vector>

#include "data/records/query_run.h"
#include "tests/forms/runtime/database_forms.h"

namespace zv {
namespace {

TEST(FieldMasks, TextsLoseOnlyTheSignsOfTheMask) {
  const EntryMask phone("!_&9###-####");
  EXPECT_EQ(DropMaskSigns("555-0042", phone), "5550042");
  EXPECT_EQ(DropMaskSigns("555-", phone), "555");
  EXPECT_EQ(DropMaskSigns("5550042", phone), "5550042");
  EXPECT_EQ(DropMaskSigns("42@", phone), "42@");
  // A space where the mask has its hyphen goes as well, but eight digits for seven places, as in
  // the next line, stay as typed.
  EXPECT_EQ(DropMaskSigns("555 0042", phone), "5550042");
  EXPECT_EQ(DropMaskSigns("55500421", phone), "55500421");
  EXPECT_EQ(DropMaskSigns("5550042@", phone), "5550042@");
  EXPECT_EQ(DropMaskSigns("-", phone), "-");  // and not all that there is
  EXPECT_EQ(DropMaskSigns("A-1", EntryMask()), "A-1");

  const EntryMask abroad("&9+49 ###-####");
  EXPECT_EQ(DropMaskSigns("+49 555-0042", abroad), "5550042");
  EXPECT_EQ(DropMaskSigns("+49 555@", abroad), "555@");
  EXPECT_EQ(DropMaskSigns("+49 555-00", abroad), "55500");
  // Without +49 just the @ would be left, so the text stays whole. In 4955 below, the digits 49
  // are not taken for the sign in front.
  EXPECT_EQ(DropMaskSigns("+49 @", abroad), "+49 @");
  EXPECT_EQ(DropMaskSigns("4955", abroad), "4955");
}

// As the server takes them: each with all that those before it have found.
std::string TextOfLines(const std::vector<QueryCriterion>& criteria) {
  std::string text;
  for (const QueryCriterion& criterion : criteria) {
    // The enum values are indexes into these strings: kOrLine and kIsEqual before 51 give |=51.
    text += " &|-"[criterion.line.conjunction];
    text += " =#>.<.~!"[criterion.line.comparison];
    text += criterion.Text();
  }
  return text;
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

  // Users search for texts as forms and as lists show them.
  struct Line {
    int16_t field;
    QueryConjunction conjunction;
    QueryComparison comparison;
    const char* text;
  };
  // The second text is joined by "or" for equal and contains, by "and" for not equal. Lines are
  // taken from left to right, so =A-1&~5-1|~51 would also find 51 without A-1; the pair therefore
  // moves to the front. Where the pair can't be kept together, as in =A|#5-1&#51, whose last line
  // would bind A too, just the text without signs is sent.
  const struct {
    std::vector<Line> typed;
    const char* sent;
  } cases[] = {
      {{{2, kFirstLine, kIsEqual, "5-1"}}, " =5-1|=51"},
      {{{2, kFirstLine, kIsEqual, "51"}}, " =51"},
      {{{2, kFirstLine, kIsNotEqual, "5-1"}}, " #5-1&#51"},
      {{{2, kFirstLine, kIsGreater, "5-1"}}, " >51"},
      {{{1, kFirstLine, kIsEqual, "A-1"}, {2, kAndLine, kContains, "5-1"}}, " ~5-1|~51&=A-1"},
      {{{1, kFirstLine, kIsEqual, "A"}, {2, kOrLine, kIsEqual, "5-1"}}, " =A|=5-1|=51"},
      {{{1, kFirstLine, kIsEqual, "A"}, {2, kExceptLine, kIsEqual, "5-1"}}, " =A-=5-1-=51"},
      {{{1, kFirstLine, kIsEqual, "A"}, {2, kOrLine, kIsNotEqual, "5-1"}}, " =A|#51"},
      {{{2, kFirstLine, kIsEqual, "5-1"}, {2, kAndLine, kIsEqual, "5-@"}}, " =5-1|=51&=5@"},
  };
  for (const auto& [typed, sent] : cases) {
    std::vector<QueryCriterion> criteria;
    for (const Line& line : typed) {
      QueryCriterion criterion = CriterionOfField({.field = line.field}, 1);
      criterion.line.conjunction = line.conjunction;
      criterion.line.comparison = line.comparison;
      criterion.SetText(line.text);
      criteria.push_back(criterion);
    }
    AddTextsWithoutSigns(criteria, GetTable(1));
    EXPECT_EQ(TextOfLines(criteria), sent);
  }
}

}  // namespace
}  // namespace zv
