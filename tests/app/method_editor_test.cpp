// Methods are written in the real program, and what is stored runs.

#include <gtest/gtest.h>

#include "tests/app/client_process.h"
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

}  // namespace
}  // namespace zv
