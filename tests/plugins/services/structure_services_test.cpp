/*
 * Describes tables and fields to plug-ins, by their real numbers or by the titles shown to users,
 * and covers field lists in dialogs and the making of structure files. In the block, shortArg1 and
 * shortArg2 name table and field, and long4 says which structure they count in. Answers are often
 * passed on as the next question, so what a service leaves in the block matters.
 */
#include "data/pseudores/pseudo_res_manager.h"
#include "platform/base/text_memory.h"
#include "plugins/dialog_services.h"
#include "tests/lang/commands/test_documents.h"
#include "tests/plugins/services/services_fixture.h"
#include "tests/shell/fake_form.h"
#include "toolbox/core/password_scrambling.h"

namespace zv {
namespace {

class StructureServices : public ServicesTest {
 protected:
  // Makes the numbers and names in the call refer to the titled tables. Without it long4 stays 0
  // and the real structure is meant.
  static HostCallBlock Shown(HostCallBlock call) {
    call.long4 = kZvShownStructure;
    return call;
  }
};

TEST_F(StructureServices, DescribeTablesAndFields) {
  EXPECT_EQ(Ask(kZvCountTables).long1, 2);
  EXPECT_EQ(Ask(kZvCountFields, OfTable(kFirms)).long1, 7);
  EXPECT_EQ(TextIn(Ask(kZvTableInfo, OfTable(kPeople)).text), "People");
  EXPECT_EQ(Ask(kZvTableInfo, OfTable(0)).error, kZvNoSuchTable);

  const HostCallBlock name = Ask(kZvFieldInfo, OfTable(kFirms, 2));
  EXPECT_EQ(TextIn(name.text), "Name");
  EXPECT_EQ(name.long2, 20);
  EXPECT_EQ(name.long3, 1);
  EXPECT_EQ(Ask(kZvFieldInfo, OfTable(kFirms, 8)).error, kZvNoSuchField);

  // A subtable is known by a number, which leads to its fields.
  HostCallBlock phones = Ask(kZvFieldInfo, OfTable(kPeople, 4));
  EXPECT_NE(phones.handle, 0);
  // With table 0 the handle says which table is meant. The block is the answer to the last call,
  // so long4 is cleared to ask for the real structure again.
  phones.shortArg1 = 0;
  phones.shortArg2 = 2;
  phones.long4 = 0;
  EXPECT_EQ(Ask(kZvCountFields, phones).long1, 2);
  EXPECT_EQ(TextIn(Ask(kZvFieldInfo, phones).text), "Number");
  // A number that belongs to no subtable is reported as a missing table.
  phones.handle = 12345;
  EXPECT_EQ(Ask(kZvFieldInfo, phones).error, kZvNoSuchTable);

  const HostCallBlock firm = Ask(kZvFieldRelation, OfTable(kPeople, 2));
  EXPECT_EQ(firm.long1, kFirms);
  EXPECT_EQ(firm.long2, 1);
  const HostCallBlock found = Ask(kZvFindField, Named("[People]Firm"));
  EXPECT_EQ(found.shortArg1, kPeople);
  EXPECT_EQ(found.shortArg2, 2);
}

TEST_F(StructureServices, ShowTitlesInTheirOrder) {
  // Only People is shown, as table 1, with its real fields 3 and 1 as fields 1 and 2. Firms has no
  // shown number at all.
  SetTitles();
  EXPECT_EQ(Ask(kZvHasTitles).long1, 1);
  EXPECT_EQ(Ask(kZvCountTables, Shown({})).long1, 1);
  for (const int32_t structure : {kZvShownStructure, kZvVisibleStructure}) {
    HostCallBlock staff = OfTable(1);
    staff.long4 = structure;
    EXPECT_EQ(Ask(kZvCountFields, staff).long1, 2) << structure;
  }
  EXPECT_EQ(TextIn(Ask(kZvTableInfo, Shown(OfTable(1))).text), "Staff");
  EXPECT_EQ(TextIn(Ask(kZvFieldInfo, Shown(OfTable(1, 2))).text), "Number");

  const HostCallBlock found = Ask(kZvFindField, Shown(Named("[Staff]Number")));
  EXPECT_EQ(found.shortArg1, 1);
  EXPECT_EQ(found.shortArg2, 2);
  // A field name without its table finds nothing, and table 0 says so.
  EXPECT_EQ(Ask(kZvFindField, Shown(Named("Number"))).shortArg1, 0);

  // Shown field 1 is real field 3, and the way back must give 1 again. The answer block serves as
  // the next question unchanged.
  const HostCallBlock real = Ask(kZvShownFieldToReal, OfTable(1, 1));
  EXPECT_EQ(real.shortArg1, kPeople);
  EXPECT_EQ(real.shortArg2, 3);
  const HostCallBlock back = Ask(kZvRealFieldToShown, real);
  EXPECT_EQ(back.shortArg1, 1);
  EXPECT_EQ(back.shortArg2, 1);
  EXPECT_EQ(Ask(kZvRealToShown, OfTable(kFirms)).error, kZvNoSuchTable);
  EXPECT_EQ(Ask(kZvShownFieldToReal, OfTable(1, 9)).error, kZvNoSuchField);

  Run("Select all records([People])");
  EXPECT_EQ(TextIn(Ask(kZvReadField, Shown(OfTable(1, 1))).name), "Ann");
}

TEST_F(StructureServices, FillListsFromWhichFieldsArePicked) {
  InstallDialogServices();
  FakeForm::Install({});
  const intptr_t dialog = Ask(kZvNewDialog).long1;
  ASSERT_NE(dialog, 0);
  // Gives each call the dialog and the name of the list. It overwrites long1, so callers must pass
  // their own data in other members. The name is a C string here, unlike the Pascal strings that
  // Named writes.
  const auto ask = [&](int16_t selector, HostCallBlock call = {}) {
    call.long1 = dialog;
    std::strcpy(reinterpret_cast<char*>(call.name), "fields");
    return Ask(selector, call);
  };
  EXPECT_EQ(ask(kZvCountListRows).long2, 0);
  // Field types to leave out, each raised by one because a zero ends the list.
  const char withoutAlphas[] = {kAlphaField + 1, 0};
  ask(kZvMakeFieldList, {.shortArg1 = kFirms, .long2 = reinterpret_cast<intptr_t>(withoutAlphas)});
  // The first is an alpha field and was left out, the second is of a table that isn't in the list,
  // and the third names a table that doesn't exist.
  EXPECT_EQ(ask(kZvSelectField, OfTable(kFirms, 2)).error, kZvNoSuchField);
  EXPECT_EQ(ask(kZvSelectField, OfTable(kPeople, 1)).error, kZvNoSuchField);
  EXPECT_EQ(ask(kZvSelectField, OfTable(9, 1)).error, kZvNoSuchTable);
  EXPECT_EQ(ask(kZvSelectField, OfTable(kFirms, 3)).error, 0);
  // The first row stands for no field, as choosing it below shows, which leaves six rows for the
  // seven fields of Firms without its alpha one.
  EXPECT_EQ(ask(kZvCountListRows).long2, 7);
  const HostCallBlock chosen = ask(kZvSelectedField);
  EXPECT_EQ(chosen.shortArg1, kFirms);
  EXPECT_EQ(chosen.shortArg2, 3);
  ask(kZvSelectListRow, {.long2 = 1});
  EXPECT_EQ(ask(kZvSelectedListRow).long2, 1);
  EXPECT_EQ(ask(kZvSelectedField).shortArg2, 0);
  ask(kZvDisposeList);
  ask(kZvDisposeDialog);
}

TEST_F(StructureServices, MakeStructuresWithAllThatTheyBeginWith) {
  const std::string path = ColonPathOf("new.structure");
  const HostCallBlock made =
      Ask(kZvCreateStructureFile, {.handle = reinterpret_cast<intptr_t>(path.c_str())});
  // The file number below is of use only if this succeeded, so the test stops here otherwise.
  ASSERT_EQ(made.error, 0);
  EXPECT_TRUE(std::filesystem::exists(TestFilePath("new.structure")));
  // Makes the new file the current one, so that the resources below are looked up in it.
  const StPseudoResFile current(made.shortArg1);
  for (const int16_t id : {0, 1}) {
    // Scrambling changes the bytes in place, so it works on a copy and not on the resource.
    std::string users(BytesOfHandle(GetPseudoResource("PAZv"_4, id)));
    ScramblePasswordBlock(users);
    EXPECT_EQ(users, std::string(4, '\0'));
  }
  const Handle fonts = GetPseudoResource("xfon"_4, 0);
  ASSERT_TRUE(fonts);
  EXPECT_EQ(GetHandleSize(fonts), 30);
}

}  // namespace
}  // namespace zv
