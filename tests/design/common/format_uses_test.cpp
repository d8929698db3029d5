/*
 * Checks that renaming a format changes it in every stored form that uses it, as one change that
 * can be undone, and that the work of other programs at the same time survives. The tests store
 * forms through a DesignChange, rename in another one and read the forms back from the structure.
 * Where a second program takes part, its steps are given as functions beforehand, and each DoNext
 * runs the next of them, which fixes the order of events.
 */
#include "design/common/format_uses.h"

#include "forms/grid/install_grids.h"
#include "forms/grid/list_box_object.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

constexpr ResType kForm = "FOZv"_4;

class FormatUsesTest : public StructureResourcesTest {
 protected:
  // The objects go to page 1, where the tests look for them. Each call is a finished change of its
  // own, so one Undo takes back one call.
  static void StoreForm(int16_t id, std::vector<ObjectRef> objects) {
    FormLayout form;
    form.pages[1] = std::move(objects);
    const OwnedHandle bytes = form.Write();
    DesignChange change("New");
    ASSERT_EQ(change.Write(kForm, id, BytesOfHandle(bytes.get())), 0);
    ASSERT_TRUE(change.Finish(0));
  }
  static FormLayout ReadForm(int16_t id) {
    FormLayout form;
    // GetPseudoResource names no file, so the structure is selected for as long as this object
    // lives.
    const StPseudoResFile structure(StructurePseudoResFile());
    EXPECT_EQ(FormLayout::Read(GetPseudoResource(kForm, id), form), FormError::kNone);
    return form;
  }
  static std::unique_ptr<FieldObject> MakeField(PView format) {
    auto field = std::make_unique<FieldObject>();
    field->format = format;
    field->fieldNumber = 1;
    return field;
  }
  // The error of the rename goes straight into Finish, so a rename that fails makes the whole
  // change return false.
  static bool Rename(PView before, PView now) {
    DesignChange change("Rename");
    return change.Finish(RenameFormatInForms(change, before, now));
  }
};

TEST_P(FormatUsesTest, FormsFollowTheNewNameWhereverTheyUseTheFormat) {
  InstallGrids();
  // The name is put in three places: in an entry filter beside a literal pattern, in a member of a
  // group and in a column of a grid.
  auto filtered = MakeField("(###) ###-####");
  filtered->entry = DisplayAttributes();
  filtered->entry->filter = "|phone";  // names are found whatever their case
  auto group = std::make_unique<GroupObject>();
  group->members.push_back(MakeField("|Phone"));
  auto box = std::make_unique<VLayoutGrid>();
  box->settings.columns.resize(1);
  box->settings.columns[0].format.text = "|Phone";
  StoreForm(300, {std::move(filtered), std::move(group), std::move(box)});
  // None of these uses the format: the first has a longer name, the second lacks the bar and so is
  // a pattern of its own, the third is empty.
  StoreForm(301, {MakeField("|Phones"), MakeField("Phone"), MakeField("")});
  const FormLayout other = ReadForm(301);
  EXPECT_EQ(CountFormsWithFormat("Phone"), 1);

  ASSERT_TRUE(Rename("Phone", "Telephone"));
  EXPECT_EQ(CountFormsWithFormat("Phone"), 0);
  // Kept by value because the form is a temporary, and the references below point into the objects
  // of this page.
  const PageObjects page = ReadForm(300).pages[1];
  const auto& entered = static_cast<const FieldObject&>(*page[0]);
  EXPECT_EQ(entered.format.View(), "(###) ###-####");
  EXPECT_EQ(entered.entry->filter.View(), "|Telephone");
  const auto& members = static_cast<const GroupObject&>(*page[1]).members;
  EXPECT_EQ(static_cast<const FieldObject&>(*members[0]).format.View(), "|Telephone");
  EXPECT_EQ(static_cast<const VLayoutGrid&>(*page[2]).settings.columns[0].format.text.View(),
            "|Telephone");
  const PageObjects unchanged = ReadForm(301).pages[1];
  EXPECT_EQ(static_cast<const FieldObject&>(*unchanged[0]).format.View(), "|Phones");
  EXPECT_EQ(static_cast<const FieldObject&>(*unchanged[1]).format.View(), "Phone");

  // A single Undo covers the whole rename, however many places it has changed.
  gDesignHistory.Undo();
  EXPECT_EQ(CountFormsWithFormat("Phone"), 1);
}

TEST_P(FormatUsesTest, NoFormIsRenamedWhileSomebodyElseDrawsOneOfThem) {
  Disconnect();
  // Shared by the two steps, which capture nothing: the first takes the lock and the second gives
  // it back.
  static std::unique_ptr<EditLock> drawn;
  const OtherProgram other(*this, {[] {
                                     StoreForm(300, {MakeField("|Phone")});
                                     StoreForm(301, {MakeField("|Phone")});
                                     const StPseudoResFile structure(StructurePseudoResFile());
                                     drawn = std::make_unique<EditLock>(kForm, 301);
                                   },
                                   [] { drawn.reset(); }});
  other.DoNext();
  Connect();
  // Only 301 is locked, but 300 must keep the old name as well, or the forms would disagree about
  // the format.
  EXPECT_FALSE(Rename("Phone", "Telephone"));
  EXPECT_EQ(CountFormsWithFormat("Phone"), 2);
  other.DoNext();
  EXPECT_TRUE(Rename("Phone", "Telephone"));
  EXPECT_EQ(CountFormsWithFormat("Telephone"), 2);
}

// This program hasn't heard of it when it looks for the forms.
TEST_P(FormatUsesTest, WhatSomebodyElseHasJustStoredStays) {
  Disconnect();
  const OtherProgram other(*this, {[] { StoreForm(300, {MakeField("|Phone")}); },
                                   [] {
                                     StoreForm(300, {MakeField("|Phone"), MakeField("New")});
                                   }});
  other.DoNext();
  Connect();
  EXPECT_EQ(CountFormsWithFormat("Phone"), 1);
  // Form 300 gets its second object between the count and the rename. Two objects afterwards prove
  // that the rename worked on the newest form and not on the one counted.
  other.DoNext();
  ASSERT_TRUE(Rename("Phone", "Telephone"));
  const PageObjects page = ReadForm(300).pages[1];
  ASSERT_EQ(page.size(), 2u);
  EXPECT_EQ(static_cast<const FieldObject&>(*page[0]).format.View(), "|Telephone");
}

TEST_P(FormatUsesTest, UndoLeavesWhatSomebodyElseHasJustStored) {
  Disconnect();
  const OtherProgram other(*this, {[] { StoreForm(300, {MakeField("Theirs")}); }});
  Connect();
  StoreForm(300, {});
  StoreForm(300, {MakeField("Mine")});
  // Their form arrives after both of ours. Taking back "Mine" would store the empty form again, so
  // Undo has to notice that the form is no longer the one it wrote.
  other.DoNext();
  LogIn();
  gDesignHistory.Undo();
  const PageObjects page = ReadForm(300).pages[1];
  ASSERT_EQ(page.size(), 1u);
  EXPECT_EQ(static_cast<const FieldObject&>(*page[0]).format.View(), "Theirs");
}

TEST_P(FormatUsesTest, AFormThatCantBeReadIsNotWrittenOver) {
  StoreForm(300, {MakeField("Old")});
  {
    const StPseudoResFile structure(StructurePseudoResFile());
    // The form has to leave memory, so that the next access must ask the server for it.
    MakePseudoResourcePurgeable(GetPseudoResource(kForm, 300));
  }
  PurgePseudoResourcesForMemory(INT32_MAX);
  // The server refuses until the second call of Refuse. The write must fail then, as the form it
  // would replace can't be read.
  server.Refuse("24 -10605");
  DesignChange change("Draw");
  EXPECT_NE(change.Write(kForm, 300, "other"), 0);
  server.Refuse("");
  EXPECT_EQ(ReadForm(300).pages[1].size(), 1u);
}

// TEST_P cases run only for the values given here: one, an empty list.
INSTANTIATE_TEST_SUITE_P(Server, FormatUsesTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
