// Documents as a broken disk or a stranger leaves them: the user keeps what he had.

#include "forms/runtime/userenv/query_document.h"

#include "forms/runtime/userenv/query_editor.h"
#include "tests/forms/runtime/userenv/editor_fixture.h"
#include "tests/support/damage.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Breaks packed queries and gives them back to the unpacker and the editor; lines that still come
// out are shown and run as well.
class UserDocumentsTest : public EditorTest {
 protected:
  // "Size = 7 and Name = Rio"
  static std::vector<QueryCriterion> Lines() {
    std::vector<QueryCriterion> lines = {CriterionOfField({.field = 7}, kFirms),
                                         CriterionOfField({.field = 2}, kFirms)};
    ParseQueryValue("7", GetTable(kFirms).Field(7).type, lines[0]);
    ParseQueryValue("Rio", kAlphaField, lines[1]);
    for (QueryCriterion& criterion : lines) criterion.line.comparison = kIsEqual;
    lines[1].line.conjunction = kAndLine;
    return lines;
  }

  // The fixed seed gives the same random numbers in each run, so a round that fails can be
  // repeated.
  std::mt19937 fRandom{1};
};

TEST_F(UserDocumentsTest, DamagedQueriesFindNothingElse) {
  std::vector<QueryCriterion> longer = Lines();
  longer[1].SetText(std::string(300, 'x'));
  // Compared with what SetText kept rather than with 300 letters: this is about packing, whatever
  // limit SetText has.
  EXPECT_EQ((*UnpackQueryLines(PackQueryLines(longer)))[1].Text(), longer[1].Text());
  const std::string document = PackQueryLines(Lines());
  ASSERT_EQ(RunQueryLines(kFirms, *UnpackQueryLines(document), QueryRange::kWholeTable), 1);
  FakeForm::Install({"Search Form"});
  gLanguageHost.ReportDatabaseError = [](int16_t, int16_t, int16_t, int32_t) {};  // the server's no
  int refused = 0;
  for (int round = 0; round < 200; ++round) {
    std::string damaged = Damaged(document, fRandom);
    auto lines = UnpackQueryLines(damaged);
    refused += !lines;
    if (!lines || lines->empty()) continue;
    // Set after the skip above, because rounds without lines open no editor and TearDown expects
    // that no step is left.
    FakeForm::gSteps = {{"sfields"}, {"bCancel"}};
    RunQueryEditor(kFirms, *lines);
    EXPECT_LE(RunQueryLines(kFirms, *lines, QueryRange::kWholeTable), 3);
  }
  EXPECT_GT(refused, 100);
  SelectAllRecords(kFirms);
  EXPECT_EQ(Names(), "Rio Avila Oslo ");
}

TEST_F(UserDocumentsTest, ADamagedDocumentLeavesWhatIsThere) {
  // Static, so that the lambda can count without a capture; set to zero because it outlives a
  // single run of the test.
  static int messages;
  messages = 0;
  gLanguageHost.ShowErrorTextWithDetail = [](int16_t, int16_t, PView) { ++messages; };
  const std::string path = TestHomeFolder() + "/query";
  // The temporary stream closes at the end of this statement, so the cut document is in the file
  // before the editor loads it.
  std::ofstream(path) << PackQueryLines(Lines()).substr(0, 150);
  FakeForm::Install({"Search Form"});
  FakeForm::gSteps = {{"bload"}, {"bCancel"}};
  UiAnswer("file", path);
  std::vector<QueryCriterion> lines = Lines();
  RunQueryEditor(kFirms, lines);
  EXPECT_EQ(lines.size(), 2u);
  EXPECT_EQ(messages, 1);
}

}  // namespace
}  // namespace zv
