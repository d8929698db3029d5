/*
 * Has the server refuse one request after another while a record is looked up, and checks that the
 * dialog then reports a failure and no record.
 */
#include "forms/runtime/userenv/record_choice.h"

#include <string>

#include "tests/forms/runtime/userenv/editor_fixture.h"

namespace zv {
namespace {

using RecordChoiceTest = EditorTest;

// What was selected before isn't what was found.
TEST_F(RecordChoiceTest, FindsNothingWhileTheServerRefuses) {
  FakeForm::Install({});
  const auto find = [] { return RunSelectRecordDialog(kFirms, 2, 0, Alpha("Os@")); };
  for (const char* request : {"35", "183"}) {
    // Makes record 0 the current one, so that a leftover would show up instead of kNoRecord.
    GotoRecordNumber(0, kFirms, true);
    fServer.Refuse(std::string(request) + " -10605");
    FakeForm::gSteps = {{"bOK"}};  // the alert's
    const RelatedRecordChoice refused = find();
    EXPECT_TRUE(refused.hasFailed) << request;
    EXPECT_EQ(refused.record, kNoRecord);
    EXPECT_TRUE(FakeForm::gSteps.empty()) << request;
    fServer.Refuse("");
    EXPECT_EQ(find().record, 2);
  }
}

}  // namespace
}  // namespace zv
