/*
 * Runs the dialogs for changing a choice list and picking from it with a scripted user in place of
 * real forms. Tests queue steps in gSteps, the dialog host hands out ScriptedDialog objects, and
 * each Step call plays the next entry. Results are checked in the returned text, in the list
 * loaded again from the server and in the names of the forms opened. All dialogs share one queue,
 * so a dialog opened from another goes on with the steps left.
 */
#include "data/lists/choice_list_dialogs.h"

#include <deque>

#include "tests/data/pseudores/structure_fixture.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

// A user who does one thing after the other, and can write into the list in between.
struct UserStep {
  // The object that is hit; an empty name ends the dialog.
  const char* hit;
  const char* types = nullptr;  // into the selected item, before
  // Zero leaves the selection alone, and a negative number clears it.
  int32_t selects = 0;          // a row, before
  void (*meanwhile)() = nullptr;
};
std::deque<UserStep> gSteps;
std::string gOpened;  // the names of all forms
bool gCancels;

// Stands in for any form. It is created by the dialog host and owned by the code under test, so
// what tests set or read lies outside the object or is static.
class ScriptedDialog final : public Dialog {
 public:
  void SetText(const char*, PView) override {}
  PStr<255> GetText(const char*) override { return {}; }
  // The list arrives as a reference number and is turned back into a pointer, whatever object is
  // named. Steps that select or type need this to have happened.
  void SetLong(const char*, int32_t value) override {
    fList = static_cast<HList*>(RefToAddr(value));
  }
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char* object, bool enabled) override {
    if (std::string_view(object) == "bModify") gMayModify = enabled;
  }
  // Selecting comes before typing, so the text goes into the row just chosen, and meanwhile runs
  // before the hit is handled. With no steps left the dialog ends, which lets a test leave the
  // queue empty. Typing needs a selected row.
  bool Step(PStr<31>& hit) override {
    if (gSteps.empty()) return false;
    const UserStep step = gSteps.front();
    gSteps.pop_front();
    if (step.selects < 0) HListSelectNothing(*fList);
    if (step.selects > 0) HListSelectItem(*fList, *HListGetRowItem(fList, step.selects));
    if (step.types) HListSetItemText(*fList, *HListGetSelectedItem(*fList), step.types);
    if (step.meanwhile) step.meanwhile();
    hit = PView(step.hit);
    return *step.hit != 0;
  }
  bool WasCancelled() override { return gCancels; }

  static inline bool gMayModify;

 private:
  HList* fList = nullptr;
};

class ChoiceListDialogsTest : public StructureResourcesTest {
 protected:
  void SetUp() override {
    StructureResourcesTest::SetUp();
    gDialogHost.Open = [](const char* form, WindowRef) -> std::unique_ptr<Dialog> {
      gOpened += std::string(form) + " ";
      return std::make_unique<ScriptedDialog>();
    };
    gSteps.clear();
    gOpened.clear();
    gCancels = false;
  }
  void TearDown() override {
    gDialogHost = {};
    StructureResourcesTest::TearDown();
  }

  // The count of lists goes into the name, so two lists in one test become Test0 and Test1 and do
  // not clash.
  static int16_t MakeList(std::initializer_list<const char*> texts, bool mayBeModified = true) {
    ChoiceList list;
    for (const char* text : texts) {
      list.items.emplace_back();
      list.items.back().text = text;
    }
    list.mayBeModified = mayBeModified;
    int16_t id = 0, position;
    const std::string name = "Test" + std::to_string(CountChoiceLists());
    EXPECT_EQ(CreateChoiceList(list, name, id, position), 0);
    return id;
  }
  // Loads the list afresh and puts a space after each text, the last one too.
  static std::string Stored(int16_t id) {
    ChoiceList list;
    EXPECT_EQ(LoadChoiceList(id, list), 0);
    std::string text;
    for (const ChoiceItem& item : list.items) text += std::string(item.text.View()) + " ";
    return text;
  }
};

INSTANTIATE_TEST_SUITE_P(Servers, ChoiceListDialogsTest,
                         testing::Values(std::vector<std::string>{}),
                         [](const auto&) { return "Ours"; });

TEST_P(ChoiceListDialogsTest, ListIsChangedAndSaved) {
  const int16_t id = MakeList({"b", "c"});
  ChoiceList marked;
  EXPECT_EQ(LoadChoiceList(id, marked), 0);
  marked.items[1].state = 0x15;
  EXPECT_EQ(SaveChoiceList(id, marked), 0);
  PStr<255> text;
  // From b, c: append gives a new item that becomes a, insert gives another that becomes d, and
  // sorting makes a, b, c, d. Deleting row 2 takes out b. The state set on c must come through all
  // this.
  gSteps = {{"bAppend"}, {"bInsert", "a"}, {"bSort", "d"}, {"bDelete", nullptr, 2}, {""}};
  EXPECT_TRUE(ModifyChoiceListDialog(id, text));
  EXPECT_EQ(Stored(id), "a c d ");
  EXPECT_EQ(GetPseudoResourceLockOwner("List"_4, id), 0) << "others may change it now";
  EXPECT_EQ(LoadChoiceList(id, marked), 0);
  EXPECT_EQ(marked.items[1].state, 0x15) << "all of it stays";

  gSteps = {{"bDelete"}, {""}};
  // The deletion is made in the dialog, but the cancelled dialog must not save it.
  gCancels = true;
  EXPECT_FALSE(ModifyChoiceListDialog(id, text));
  EXPECT_EQ(Stored(id), "a c d ");
  EXPECT_FALSE(ModifyChoiceListDialog(999, text));
}

TEST_P(ChoiceListDialogsTest, AListThatIsNotStoredIsTold) {
  const int16_t id = MakeList({"a"});
  PStr<255> text;
  static ServerProcess* gone;
  gone = &server;
  // The server goes away after the typing and before the dialog ends, so it is the saving that
  // fails. The pointer is static because a step is a plain function pointer and can't capture.
  gSteps = {{"", "b", 0, [] { gone->Kill(); }}};
  EXPECT_FALSE(ModifyChoiceListDialog(id, text));
  EXPECT_TRUE(gOpened.ends_with("attention ")) << gOpened;
}

TEST_P(ChoiceListDialogsTest, OneClientAtATimeChangesAList) {
  static int16_t id;
  id = MakeList({"a"});
  Disconnect();
  const OtherProgram other(*this, {[] {
                                     // Starts as true so that the call has to clear it.
                                     bool isHeld = true;
                                     EXPECT_TRUE(GetPseudoResourceForEdit("List"_4, id, isHeld));
                                     EXPECT_FALSE(isHeld);
                                   },
                                   [] { EXPECT_TRUE(UnloadPseudoResource("List"_4, id)); }});
  Connect();
  PStr<255> text;
  other.DoNext();
  EXPECT_FALSE(ModifyChoiceListDialog(id, text));
  // The list form was never opened: while another program holds the list, the message is all that
  // appears.
  EXPECT_EQ(gOpened, "attention ");
  other.DoNext();
  gSteps = {{"", "b"}};
  EXPECT_TRUE(ModifyChoiceListDialog(id, text));
  EXPECT_EQ(Stored(id), "b ");
}

TEST_P(ChoiceListDialogsTest, WhatOtherProcessesStoreMeanwhileStays) {
  static int16_t id;
  id = MakeList({"a", "b"});
  // The other list is stored after row 2 is selected and before the append is handled. Writing
  // back just the rows this dialog knew would give "a b mine " and lose theirs.
  gSteps = {{"bAppend", nullptr, 2,
             [] {
               ChoiceList list;
               EXPECT_EQ(LoadChoiceList(id, list), 0);
               list.items.insert(list.items.begin(), {.text = "theirs"});
               EXPECT_EQ(SaveChoiceList(id, list), 0);
             }},
            {"", "mine"}};
  PStr<255> text;
  EXPECT_TRUE(ModifyChoiceListDialog(id, text));
  EXPECT_EQ(text, "mine");
  EXPECT_EQ(Stored(id), "theirs a b mine ");
}

TEST_P(ChoiceListDialogsTest, EmptyListBeginsWithAnItem) {
  const int16_t id = MakeList({});
  PStr<255> text;
  // Typing works without an append, so the dialog must have made and selected an item itself.
  gSteps = {{"", "first"}};
  EXPECT_TRUE(ModifyChoiceListDialog(id, text));
  EXPECT_EQ(text, "first");
  EXPECT_EQ(Stored(id), "first ");
}

TEST_P(ChoiceListDialogsTest, ValueIsPicked) {
  const int16_t fixed = MakeList({"x", "y"}, false), open = MakeList({"m", "n"});
  PStr<255> text;
  // The list may not be modified, so the hit on bModify must open nothing and the next step still
  // belongs to this dialog.
  gSteps = {{"bModify"}, {"", nullptr, 2}};
  EXPECT_TRUE(PickChoiceListValueDialog(fixed, text));
  EXPECT_FALSE(ScriptedDialog::gMayModify);
  EXPECT_EQ(text, "y");
  // The first step opens the second dialog, which uses the other two. The queue is then empty, so
  // the first dialog ends with the new item selected.
  gSteps = {{"bModify"}, {"bAppend"}, {"", "o"}};
  EXPECT_TRUE(PickChoiceListValueDialog(open, text));
  EXPECT_EQ(text, "o");
  EXPECT_EQ(Stored(open), "m n o ");
  EXPECT_FALSE(PickChoiceListValueDialog(999, text));
  gSteps = {{"", nullptr, -1}};
  EXPECT_FALSE(PickChoiceListValueDialog(open, text)) << "nothing was selected";
  // The text passed in selects the equal row, and with no steps left the dialog ends at once. A
  // text that is not in the list selects nothing, so the pick fails.
  text = "n";
  EXPECT_TRUE(PickChoiceListValueDialog(open, text));
  EXPECT_EQ(text, "n") << "it stays selected";
  text = "other";
  EXPECT_FALSE(PickChoiceListValueDialog(open, text));
}

}  // namespace
}  // namespace zv
