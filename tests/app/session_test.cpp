// The whole program against a real server, without a window: it opens the sample database, works
// with its records and quits.

#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/current_record.h"
#include "data/structure/tables.h"
#include "forms/look/look_manager.h"
#include "lang/values/value_ops.h"
#include "plugins/host_entry.h"
#include "shell/dialogs.h"
#include "shell/object_names.h"
#include "shell/user_resources.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"
#include "toolbox/controls/bridge/host_call.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/structure_calls.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr int16_t kCompanies = 1, kName = 2;

using SessionTest = ProgramTest;

TEST_F(SessionTest, OpensTheSampleAndQuits) {
  const SampleServer server;
  RunApplication(server, [] {
    EXPECT_GE(CountTables(), 2);
    EXPECT_EQ(GetTableName(kCompanies), "Companies");
    EXPECT_EQ(GetCurrentUserId(), 1);
    EXPECT_TRUE(HasDesignAccess());

    SelectAllRecords(kCompanies);
    const TableState& companies = *StateOfTable(kCompanies);
    // The selection must come first: it leaves one of the 120 records loaded in the table's
    // buffer, from which the name is read below without another call to load it.
    EXPECT_EQ(companies.selectionCount, 120);
    EXPECT_TRUE(companies.isLoaded);
    TypedValue name{};
    GetRecordFieldValue(GetTable(kCompanies), companies.buffer.get(), kName, name);
    EXPECT_EQ(ValueText(name), "Firm 001");
  });
  EXPECT_TRUE(gOpened);
  // By the time the run returns, quitting must have let go of the structure, so no table is
  // counted any more.
  EXPECT_EQ(CountTables(), 0);
}

TEST_F(SessionTest, TakesTheLookOfTheDatabase) {
  // Made before the run and deleted after it, so that the reference taken inside stays valid
  // throughout.
  CreateLookManager();
  const ServerProcess server(PrepareSample() + "resource 'Look' 3 hex 01\n", {});
  RunApplication(server, [] {
    const VI_Manager& looks = LookManager();
    ApplyDatabaseLook();
    EXPECT_EQ(looks.GetLookSetting(4), 1);
    EXPECT_EQ(looks.GetLookIndex(nullptr), 1);
    // The byte in the resource is not the index itself: 01 in resource 3 gives index 1 above,
    // while 02 in resource 128 gives index 3. The look is applied again so that the checks see the
    // new resource.
    gStructure.PutResource("Look"_4, 128, {"\x02", 1});  // for everything that names none
    ApplyDatabaseLook();
    EXPECT_EQ(looks.GetLookIndex(nullptr), 3);
    EXPECT_EQ(looks.GetLookSetting(3), 3);
  });
  EXPECT_TRUE(gOpened);
  DeleteLookManager();
}

TEST_F(SessionTest, RefusesTableNamesThatMethodsCouldNotTellApart) {
  const SampleServer server;
  RunApplication(server, [] {
    // Static, so that the handler below can count without capturing anything.
    static int alerts;
    gDialogHost.Open = [](const char* form, WindowRef parent) {
      ++alerts;
      return DialogHost::OpenNone(form, parent);
    };
    // A table may keep its own name: "Companies" passes with its own number, while "companies",
    // differing only in case, is refused for table 2.
    EXPECT_TRUE(ValidateObjectName("Companies", kCompanies));
    for (const char* name : {"Comp@", "Old people's homes"})
      EXPECT_TRUE(ValidateObjectName(name, 0)) << name;
    for (const char* name : {"companies", "", " a", "a+b", "a$", "[a"})
      EXPECT_FALSE(ValidateObjectName(name, 2)) << name;
    // One alert for each of the six refused names, so the accepted ones raised none.
    EXPECT_EQ(alerts, 6);
  });
}

TEST_F(SessionTest, APluginMovesTheFocusToAVariable) {
  const SampleServer server;
  CreateLookManager();
  ToolboxInit(PluginCallback);
  RunApplication(server, [] {
    const OwnedDialog dialog = OpenDialogByName("PassBootNoList");
    EXPECT_EQ(dialog->form->GetEditedVariable(), "username");
    HostCall call;
    call.Text().Assign("password");
    EXPECT_TRUE(call.Do(kZvGoToObject));
    // No event loop runs for this dialog here, so the test takes the queued events and hands them
    // over itself, until none is left. Only then is the focus checked.
    while (const Counted<VZvEvent> event = TakeProcessEvent(1, kEveryEvent))
      DialogHandleEvent(*dialog, event->GetRecord());
    EXPECT_EQ(dialog->form->GetEditedVariable(), "password");

    // The call still holds "password", which already has the focus. Asking again must succeed, yet
    // queue no event that commits the entry. These events are only looked at and never reach the
    // dialog.
    EXPECT_TRUE(call.Do(kZvGoToObject));
    while (const Counted<VZvEvent> event = TakeProcessEvent(1, kEveryEvent))
      EXPECT_NE(event->GetRecord().what, kFormCommitEntry) << "an area that asks would ask again";
  });
  DeleteLookManager();
  ToolboxShutdown();
}

TEST_F(SessionTest, KeepsARectangleForItsUser) {
  const SampleServer server;
  RunApplication(server, [] {
    constexpr ResType kType = "stru"_4;
    EXPECT_FALSE(GetUserPseudoResource(kType));
    // Three bytes can't hold a rectangle, so saving has to replace this resource rather than write
    // into it.
    EXPECT_TRUE(PutPseudoResource("abc", kType, 1));  // too short
    EXPECT_TRUE(SaveUserRectResource(kType, {1, 2, 3, 4}));
    const Handle stored = GetUserPseudoResource(kType);
    ASSERT_TRUE(stored);
    // Four coordinates of two bytes each. The size is asserted before the handle is read as a
    // rectangle.
    ASSERT_EQ(GetHandleSize(stored), 8);
    EXPECT_EQ(Rect(*HPtr<beRect>(stored)), (Rect{1, 2, 3, 4}));
  });
}

}  // namespace
}  // namespace zv
