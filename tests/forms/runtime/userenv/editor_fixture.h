// Dialogs about the tables of a database, with a user who follows a script.
#pragma once

#include <initializer_list>

#include "data/records/data_host.h"
#include "lang/interp/scheduler/scheduler.h"
#include "platform/ui/ui_test.h"
#include "shell/install_shell.h"
#include "tests/data/records/records_fixture.h"
#include "tests/lang/interp/run/record_methods.h"
#include "tests/shell/fake_form.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {

class EditorTest : public WithRecordMethods<RecordsTest> {
 protected:
  void SetUp() override {
    UiTestStart();
    RecordsTest::SetUp();
    StartLanguage({InstallScheduler, InstallShell});
    SelectAllRecords(kFirms);
  }
  void TearDown() override {
    EXPECT_TRUE(FakeForm::gSteps.empty());
    gDataHost = {};
    RecordsTest::TearDown();
  }

  // Selects the row of a list with this text, wherever it is in the tree.
  static std::function<void(DialogContext&)> Select(const char* list, const char* text) {
    return [=](DialogContext& dialog) {
      HList* shown = ListOf(dialog, list);
      ASSERT_TRUE(shown);
      EXPECT_TRUE(HListSelectItemByText(*shown, text, true)) << text;
    };
  }
  static HList* ListOf(DialogContext& dialog, const char* name) {
    return static_cast<HList*>(RefToAddr(GetDialogNumVariable(dialog, name)));
  }

  static std::string Names() {
    std::string text;
    for (int32_t i = 0; i < State(kFirms).selectionCount; ++i) {
      LoadRecord(GetSelectedRecordNumber(i, kFirms), kFirms);
      text += RecordsTest::Text(kFirms, 2) + " ";
    }
    return text;
  }
};

}  // namespace zv
