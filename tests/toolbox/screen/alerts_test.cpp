/*
 * Runs the alerts and text questions against a fake dialog, then reads strings from string lists,
 * including a damaged one. The code under test opens its dialog through the host's hook and
 * destroys it itself, so the fake keeps its form name, texts and answers in static members. Tests
 * set those answers before a call and read the form and texts after it. These statics outlast a
 * single test.
 */
#include "toolbox/screen/alerts.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// A dialog whose user types one text and then presses a button.
struct TestDialog : Dialog {
  static inline std::string form;
  static inline std::map<std::string, std::string> texts;
  static inline std::string typed;
  static inline bool cancel = false;

  void SetText(const char* object, PView text) override { texts[object] = text; }
  PStr<255> GetText(const char* object) override { return std::string_view(texts[object]); }
  void SetLong(const char*, int32_t) override {}
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char*, bool) override {}
  bool Step(PStr<31>&) override {
    // The typed text is taken out as it is used: the first step puts it in the field and reports
    // an event, the next finds nothing and ends the dialog.
    if (typed.empty()) return false;
    texts["Ent0"] = std::exchange(typed, {});
    return true;
  }
  bool WasCancelled() override { return cancel; }
};

class Alerts : public testing::Test {
 protected:
  void SetUp() override {
    OpenTestResources();
    gDialogHost.Open = [](const char* form, WindowRef) -> std::unique_ptr<Dialog> {
      TestDialog::form = form;
      return std::make_unique<TestDialog>();
    };
  }
};

TEST_F(Alerts, ShowTheirMessage) {
  Alert("Hello");
  EXPECT_EQ(TestDialog::form, "attention");
  EXPECT_EQ(TestDialog::texts["mess0"], "Hello");

  AddStringList(900, {"Delete %d records of %S?"});
  // The pair names list 900 and its item 1, counted from 1. The values 3 and "People" fill %d and
  // %S in that order.
  EXPECT_TRUE(AlertFormat(nullptr, {900, 1}, {3, "People"}));
  EXPECT_EQ(TestDialog::form, "daccord");
  EXPECT_EQ(TestDialog::texts["mess0"], "Delete 3 records of People?");
  EXPECT_TRUE(ConfirmDialog(nullptr));
}

TEST_F(Alerts, AskForATextAndTellACancel) {
  PStr<31> text("old");
  TestDialog::typed = "new";
  EXPECT_TRUE(AskTextDialog("Name?", text, nullptr));
  EXPECT_EQ(text, "new");
  EXPECT_TRUE(AskText("Name?", text, nullptr));
  // Nothing is left to type by now, and the text handed in was "new", so this call doesn't offer
  // the old text as its answer.
  EXPECT_EQ(text, "");

  TestDialog::cancel = true;
  EXPECT_FALSE(AskText("Name?", text, nullptr));
  EXPECT_FALSE(AlertOK(nullptr, "Sure?"));
  TestDialog::cancel = false;
  gProcesses.MustStop = [] { return true; };
  // A program that must stop gets a no, although the dialog itself wasn't cancelled.
  EXPECT_FALSE(AlertOK(nullptr, "Sure?"));
  gDialogHost.Open = [](const char*, WindowRef) { return std::unique_ptr<Dialog>(); };
  // A dialog that can't be opened counts as a no as well.
  EXPECT_FALSE(ConfirmDialog(nullptr));
}

TEST_F(Alerts, ListsGiveTheirItemsOnly) {
  AddStringList(901, {"one", "", "three"});
  EXPECT_EQ(GetIndexedString({901, 3}), "three");
  // Item 2 exists but is empty; 0, -1 and 4 lie outside the list. The caller gets the same empty
  // string for both.
  for (const int16_t item : {2, 0, -1, 4}) EXPECT_EQ(GetIndexedString({901, item}), "") << item;
  EXPECT_EQ(GetIndexedString({902, 1}), "");
  // A count that promises more than there is.
  AddResource(NewHandleOf("\0\7\1a\377b", 6), "STR#"_4, 903, nullptr);
  // The count says 7. The first string is whole, but the second claims 255 letters with one byte
  // left, so it and those after it read as empty.
  EXPECT_EQ(GetIndexedString({903, 1}), "a");
  EXPECT_EQ(GetIndexedString({903, 2}), "");
  EXPECT_EQ(GetIndexedString({903, 3}), "");
  CloseResFile(CurResFile());
  EXPECT_EQ(GetIndexedString({901, 1}), "");
}

}  // namespace
}  // namespace zv
