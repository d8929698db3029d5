/*
 * Plays a user at the query editor and checks which records the search then finds. A test queues
 * steps in FakeForm::gSteps, each naming a control and, where needed, a callback that sets or
 * checks dialog variables before that control's event is handled. RunQueryEditor works through the
 * steps and edits the lines in fLines, and the names in the selection show what was searched for.
 * As a callback comes ahead of its own event, an Expect sees what the earlier steps have done.
 */
#include "forms/runtime/userenv/query_editor.h"

#include <fstream>

#include "data/records/named_selections.h"
#include "data/records/record_save.h"
#include "data/structure/chooser_lists.h"
#include "forms/runtime/userenv/query_document.h"
#include "tests/forms/runtime/userenv/editor_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

class QueryEditorTest : public EditorTest {
 protected:
  using Before = std::function<void(DialogContext&)>;

  void SetUp() override {
    EditorTest::SetUp();
    FakeForm::Install({"Search Form"});
  }

  // The lambda keeps the pointer, not the characters, so the text must live until the step is
  // played; string literals do.
  static Before Type(const char* text) {
    return [=](DialogContext& dialog) { SetDialogTextVariable(dialog, "rechval", text); };
  }
  static Before Set(const char* variable, int32_t number) {
    return [=](DialogContext& dialog) { SetDialogNumVariable(dialog, variable, number); };
  }
  // The line that is selected, as the user sees it, and which buttons he can press.
  static Before Expect(const char* line, bool maySearch, bool maySearchSelection) {
    return [=](DialogContext& dialog) {
      std::string text;
      // Ends every column with a bar so that empty ones still show: a line with nothing in it
      // reads "||||".
      for (const char* column : {"slogic", "sfields", "scomp", "sval"})
        text += std::string(GetDialogTextVariable(dialog, column).View()) + "|";
      EXPECT_EQ(text, line);
      EXPECT_EQ(IsDialogVariableEnabled(dialog, "bOK"), maySearch) << line;
      EXPECT_EQ(IsDialogVariableEnabled(dialog, "bOK2"), maySearchSelection) << line;
    };
  }

  // Comes back from RunQueryEditor with the edited lines, so a second run in the same test goes on
  // from the first.
  std::vector<QueryCriterion> fLines;
};

// Turnover above 50 holds for Rio and Oslo, and the Or line adds Avila. The click with sfields at
// 0 must leave the second line selected, since the text typed next has to land in it.
TEST_F(QueryEditorTest, FindsWhatTheLinesSay) {
  FakeForm::gSteps = {
      {"lcomp", 4, Expect("||||", false, false)},
      {"lfields", 4, Select("lfields", "Turnover")},
      {"lcomp", 4, Select("lcomp", "is greater than")},
      {"rechval", 28, Type("50")},
      {"badd", 4, Expect("|Turnover|is greater than|50|", true, true)},
      {"lfields", 4, Select("lfields", "Name")},
      {"llogic", 4, Set("llogic", kOrLine)},
      {"sfields", 4, Set("sfields", 0)},  // a click below the lines
      {"rechval", 28, Type("Avila")},
      {"badd", 4, Expect("Or|Name|is equal to|Avila|", true, true)},  // stays empty
      {"bOK"},
  };
  EXPECT_TRUE(RunQueryEditor(kFirms, fLines));
  EXPECT_EQ(ProcessOK(), 1);
  EXPECT_EQ(Names(), "Rio Avila Oslo ");
  // The last badd leaves a third line that is not filled in; it is kept but does not narrow the
  // search.
  ASSERT_EQ(fLines.size(), 3u);

  // The same lines again, without the second one.
  FakeForm::gSteps = {{"sfields", 4, Set("sfields", 2)}, {"bdel"}, {"bOK"}};
  EXPECT_TRUE(RunQueryEditor(kFirms, fLines));
  EXPECT_EQ(Names(), "Rio Oslo ");
}

// Else the line would search for something else, unseen behind the next one.
TEST_F(QueryEditorTest, AValueThatIsNoneKeepsItsLine) {
  FakeForm::Install({"Search Form", "attention"});
  FakeForm::gSteps = {
      {"lfields", 4, Select("lfields", "Turnover")},
      {"rechval", 28, Type("11x")},
      {"badd"},
      {"bOK"},  // of the alert
      {"rechval", 28,
       [](DialogContext& dialog) {
         EXPECT_EQ(GetDialogNumVariable(dialog, "sfields"), 1);
         Type("3000")(dialog);
       }},
      {"bOK"},
  };
  EXPECT_TRUE(RunQueryEditor(kFirms, fLines));
  EXPECT_EQ(Names(), "Oslo ");
}

// The text "12" survives the change from Name to Size, as it reads as a number, while going back
// from Size to Name empties the value. For Active the value comes from xboolrechval1, where 1
// shows as True.
TEST_F(QueryEditorTest, ValuesFollowTheTypeOfTheField) {
  FakeForm::gSteps = {
      {"lfields", 4, Select("lfields", "Name")},
      {"rechval", 28, Type("12")},
      {"lfields", 4, Select("lfields", "Size")},
      {"lfields", 4,
       [](DialogContext& dialog) {
         Expect("|Size|is equal to|12|", true, true)(dialog);
         Select("lfields", "Name")(dialog);
       }},
      {"lfields", 4,
       [](DialogContext& dialog) {
         Expect("|Name|is equal to||", true, true)(dialog);
         Select("lfields", "Active")(dialog);
       }},
      {"xboolrechval1", 4, Set("xboolrechval1", 1)},
      {"bOK", 4, Expect("|Active|is equal to|True|", true, true)},
  };
  EXPECT_TRUE(RunQueryEditor(kFirms, fLines));
  EXPECT_EQ(Names(), "Rio Oslo ");
}

// The fields were texts when the query was stored.
TEST_F(QueryEditorTest, StoredValuesFollowTheTypesThatTheirFieldsHaveNow) {
  constexpr int16_t kTurnover = 4, kSize = 7;
  const std::string path = TestHomeFolder() + "/query";
  // Writes a query whose two values are both texts and sets its path as the answer for the file
  // that bload asks for.
  const auto store = [&](const char* size) {
    std::vector<QueryCriterion> lines = {CriterionOfField({.field = kTurnover}, kFirms),
                                         CriterionOfField({.field = kSize}, kFirms)};
    lines[0].SetText("50");
    lines[0].line.comparison = kIsGreater;
    lines[1].SetText(size);
    lines[1].line.comparison = kIsEqual;
    lines[1].line.conjunction = kExceptLine;
    // The temporary stream closes at the end of this statement, so the file is complete before the
    // editor loads it.
    std::ofstream(path) << PackQueryLines(lines);
    UiAnswer("file", path);
  };
  store("7");
  FakeForm::gSteps = {{"bload"}, {"bOK"}};
  EXPECT_TRUE(RunQueryEditor(kFirms, fLines));
  EXPECT_EQ(Names(), "Oslo ");

  FakeForm::Install({"Search Form", "attention"});
  // "7" could be read as a number and took Rio away; "seven" cannot, so loading brings an alert
  // and leaves the Except line selected. Typing 300 there takes away Oslo instead.
  store("seven");
  FakeForm::gSteps = {
      {"bload"},
      {"bOK"},  // of the alert
      {"rechval", 28,
       [](DialogContext& dialog) {
         Expect("Except|Size|is equal to|seven|", true, true)(dialog);
         Type("300")(dialog);
       }},
      {"bOK"},
  };
  EXPECT_TRUE(RunQueryEditor(kFirms, fLines));
  EXPECT_EQ(Names(), "Rio ");
}

// Ann has the phones 111 and 222, Bob has 222 and Cid 333, so a search for 222 must look past
// Ann's first subrecord.
TEST_F(QueryEditorTest, FindsRecordsByTheirSubrecords) {
  constexpr int16_t kPhones = 4, kNumber = 2;
  const TableDefinition people = GetTable(kPeople);
  // Record 0 comes twice: its second pass appends to what the first one stored, so each pass must
  // end with UpdateRecord.
  for (const auto& [record, number] : {std::pair{0, "111"}, {0, "222"}, {1, "222"}, {2, "333"}}) {
    LoadRecord(record, kPeople);
    RecordBuffer* phone = AppendSubrecord(people, *State(kPeople).buffer, kPhones,
                                          NewRecordBuffer(people.Subtable(kPhones)));
    SetRecordFieldValue(people.Subtable(kPhones), *phone, kNumber, Alpha(number));
    ASSERT_TRUE(UpdateRecord(kPeople));
  }
  const auto found = [] {
    std::string names;
    for (int32_t i = 0; i < State(kPeople).selectionCount; ++i) {
      LoadRecord(GetSelectedRecordNumber(i, kPeople), kPeople);
      names += RecordsTest::Text(kPeople, 3) + " ";
    }
    return names;
  };

  FakeForm::gSteps = {
      {"lfields", 4, Select("lfields", "[Phones]")},  // has no value of its own
      {"lcomp", 4, Expect("||||", false, false)},
      {"lfields", 4, Select("lfields", "Number")},
      {"rechval", 28, Type("222")},
      {"bOK", 4, Expect("|Phones'Number|is equal to|222|", true, true)},
  };
  EXPECT_TRUE(RunQueryEditor(kPeople, fLines));
  EXPECT_EQ(found(), "Ann Bob ");

  // The way into the subtable moves with its line.
  FakeForm::gSteps = {
      {"bins"},
      {"lfields", 4, Select("lfields", "Firm")},
      {"rechval", 28, Type("3")},
      {"sfields", 4, Set("sfields", 2)},
      {"llogic", 4, Set("llogic", kOrLine)},
      {"bOK", 4,
       [](DialogContext& dialog) {
         Expect("Or|Phones'Number|is equal to|222|", true, true)(dialog);
         const HListItem* field = HListGetSelectedItem(*ListOf(dialog, "lfields"));
         EXPECT_TRUE(field && field->text == "Number");
       }},
  };
  EXPECT_TRUE(RunQueryEditor(kPeople, fLines));
  EXPECT_EQ(found(), "Ann Bob Cid ");

  // From the firms, through their people.
  fLines.erase(fLines.begin());
  // With the Firm line gone this one comes first, so its Or becomes kFirstLine. Its table must be
  // named now that the search starts from firms.
  fLines[0].line.table = kPeople;
  fLines[0].line.conjunction = kFirstLine;
  FakeForm::gSteps = {
      {"rechval", 28, Type("333")},
      {"bOK", 4, Expect("|[People]Phones'Number|is equal to|333|", true, true)},
  };
  EXPECT_TRUE(RunQueryEditor(kFirms, fLines));
  EXPECT_EQ(Names(), "Oslo ");
}

// Others can't be searched by.
TEST_F(QueryEditorTest, OffersTheFieldsOfRelatedTables) {
  // Collects the tables while the list is still open: the callback of bCancel runs before the
  // dialog closes, and the run then returns false.
  const auto offered = [this] {
    std::string tables;
    FakeForm::gSteps = {
        {"tListKind", 4, Set("tListKind", static_cast<int32_t>(FieldListKind::kAllTables))},
        {"bCancel", 4,
         [&](DialogContext& dialog) {
           const HList* fields = ListOf(dialog, "lfields");
           for (const HListItem* item = fields->items.first; item; item = item->next)
             tables += item->text;
         }},
    };
    EXPECT_FALSE(RunQueryEditor(kFirms, fLines));
    return tables;
  };
  EXPECT_EQ(offered(), "[Firms][People]");
  // Changes the definition itself: without this link People no longer counts as related to Firms.
  GetTable(kPeople).Field(2).related = {};
  EXPECT_EQ(offered(), "[Firms]");
}

// The selection holds records 0 and 1, Rio and Avila. Oslo also has a turnover above 50 but lies
// outside it. With QueryRange::kSelection, bOK is off and bOK2 on.
TEST_F(QueryEditorTest, SearchesInTheSelection) {
  EXPECT_EQ(
      RecordNumbersToSelectionOrSet(kFirms, {}, RecordNumberTarget::kSelection, std::vector{0, 1}),
      0);
  const std::deque<FakeForm::Step> steps = {
      {"lfields", 4, Select("lfields", "Turnover")},
      {"lcomp", 4, Select("lcomp", "is greater than")},
      {"rechval", 28, Type("50")},
  };
  FakeForm::gSteps = steps;
  FakeForm::gSteps.push_back({"bOK2", 4, Expect("|Turnover|is greater than|50|", false, true)});
  EXPECT_TRUE(RunQueryEditor(kFirms, fLines, QueryRange::kSelection));
  EXPECT_EQ(Names(), "Rio ");
}

// Deleting and clearing without any lines leaves both buttons off. A bOK that comes all the same
// returns false and leaves the three firms selected.
TEST_F(QueryEditorTest, NothingIsSearchedWithoutLines) {
  FakeForm::gSteps = {{"bdel"}, {"bClearAll", 4, Expect("||||", false, false)}, {"bCancel"}};
  EXPECT_FALSE(RunQueryEditor(kFirms, fLines));
  EXPECT_EQ(ProcessOK(), 0);
  FakeForm::gSteps = {{"bOK"}};
  EXPECT_FALSE(RunQueryEditor(kFirms, fLines));
  EXPECT_EQ(Names(), "Rio Avila Oslo ");
}

}  // namespace
}  // namespace zv
