// Methods are written in the real program, and what is stored runs.

#include <gtest/gtest.h>

#include <cstdlib>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "design/common/code_owners.h"
#include "design/methodeditor/method_document.h"
#include "lang/interp/run/method_code.h"
#include "platform/base/text_memory.h"
#include "tests/app/client_process.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

const std::string kOpenCount = R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "Count" x2
    wait "Method: Count"
  )steps";

TEST(MethodEditorTest, WhatIsWrittenIsKeptWhenTheUserQuitsAndRuns) {
  const SampleServer server;
  // The text has the keys at once; Escape leaves it open.
  ExpectCleanRun(server, kOpenCount + R"steps(
    type "beep"
    key return
    key escape
    key cmd+z
    key cmd+a
    type query([companies];[companies]name;=;"@002")
    png written.png
    key cmd+q
  )steps");
  ExpectCleanRun(server, kOpenCount + R"steps(
    png kept.png
    click obj "me_tb_1"
    wait "Companies: 1 of 120"
    key cmd+q
  )steps");
}

TEST(MethodEditorTest, ListsFillTheTextAndSavingLeavesTheStepsBack) {
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    key cmd+a
    type "query("
    click obj "me_lh_liste1" "Companies" x2
    type ;[companies]name;=;"@002")
    key cmd+s
    type (Grüße
    key cmd+s
    idle 30
    key cmd+z
    png undone.png
    click obj "me_tb_1"
    wait "Companies: 1 of 120"
    key cmd+q
  )steps");
}

TEST(MethodEditorTest, BreakPointsOfTheMarginStayWithTheirLines) {
  ExpectCleanRun(SampleServer(), kOpenCount + R"steps(
    key cmd+a
    type query([companies];[companies]name;=;"@002")
    key return
    type beep
    click "Method: Count" 7 51
    key cmd+home
    key return
    key cmd+s
    idle 10
    png moved.png
    click obj "me_tb_1"
    wait "Trace"
    png stopped.png
    click "Trace" 10 17
    wait "Companies: 1 of 120"
    key cmd+q
  )steps");
}

TEST(MethodEditorTest, WhatCouldNotBeSavedIsThereAgain) {
  SampleServer server;
  const std::string script = kOpenCount + R"steps(
    key cmd+a
    type query([companies];[companies]name;=;"@002")
    pause
    key cmd+s
    click obj "bretry"
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Method: Count"
    click obj "me_tb_1"
    wait "Companies: 1 of 120"
    key cmd+w                       # the method is in front again
    gone "Method: Count"
    key cmd+q
  )steps";
  ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) {
    server.Kill();
    server.Restart();
  }));
}

// Somebody types in each line, and takes it back.
std::string TouchLines(std::string_view stored, const ZvFieldReference& home) {
  StoredCode code;
  if (UnpackMethodCode(stored, code) != 0) return "damaged";
  ME_Document document(home);
  document.SetCode(code);
  for (int32_t line = 0; line < document.CountLines(); ++line) {
    const int32_t length = document.LengthOf(line);
    TextEdit(document, "Typing").Replace({{line, length}, {line, length}}, "x");
    TextEdit(document, "Typing").Replace({{line, length}, {line, length + 1}}, "");
    document.LeaveLine();
  }
  std::optional<std::vector<OwnedHandle>> lines = document.GetCode();
  if (!lines) return "too long";
  code.lines = std::move(*lines);
  std::string bytes;
  return PackMethodCode(code, bytes) ? bytes : "too many lines";
}

class MethodDesktopTest : public ProgramTest, public testing::WithParamInterface<const char*> {
 protected:
  void SetUp() override {
    setenv("LANG", GetParam(), 1);
    ProgramTest::SetUp();
  }
};
INSTANTIATE_TEST_SUITE_P(, MethodDesktopTest, testing::Values("en_US.UTF-8", "de_DE.UTF-8"));

TEST_P(MethodDesktopTest, WritesWhatIsStoredAsTheSameCode) {
  const SampleServer server;
  RunApplication(server, [] {
    const StPseudoResFile structure(StructurePseudoResFile());
    int32_t methods = 0;
    for (const CodeOwner& owner : std::vector<CodeOwner>(ListCodeOwners())) {
      const Handle stored = GetPseudoResource("CCZv"_4, owner.code);
      if (!stored) continue;
      const std::string bytes(BytesOfHandle(stored));
      EXPECT_EQ(TouchLines(bytes, MakeFieldReference(owner.item.table, 0)), bytes)
          << NameOfCode(owner).View();
      ++methods;
    }
    EXPECT_GT(methods, 30);
  });
}

}  // namespace
}  // namespace zv
