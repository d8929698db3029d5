// Forms and methods of a database on a real server, in a window. Nothing runs by itself: the test
// sends the messages, and plays the user. Alerts are noted instead of shown.
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <map>
#include <optional>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/record_host.h"
#include "data/structure/tables.h"
#include "forms/look/look_manager.h"
#include "forms/model/layout/form_reader.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/control_kinds.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_window.h"
#include "lang/interp/run/dispatcher.h"
#include "net/components/component_table.h"
#include "net/components/network_call.h"
#include "net/components/server_calls.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "net/link/network_alert.h"
#include "net/link/server_session.h"
#include "net/link/user_host.h"
#include "net/tcp/tcp_entry.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "tests/lang/interp/run/test_methods.h"
#include "tests/support/program_place.h"
#include "tests/support/server_process.h"
#include "tests/support/test_places.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/startup.h"
#include "toolbox/core/swap_templates.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {

// Starts a server and the program for each test, and lets the test act as the user. Serve writes
// the files, starts the server, opens the database and makes the window; TearDown takes this apart
// again. Queued clicks and keys do nothing until Feed passes them to an entry. What happens is
// noted in static members, because the dialogs and the command that write there have no fixture at
// hand: gAlerts has the texts of dialogs, gLog the calls from methods.
class DatabaseFormsTest : public WithMethods<testing::Test> {
 protected:
  virtual void InstallLists() {}  // for those who show any

  // `files`: those that the text of the database names.
  void Serve(std::string_view database, const std::map<std::string, std::string>& files) {
    // The files must be there before the server reads a text that names them. Each stream is a
    // temporary, so its file is closed before the next one is opened.
    for (const auto& [name, text] : files) std::ofstream(TestHomeFolder() + "/" + name) << text;
    server.emplace(database, serverOptions);
    StartProgram();
    // A failed ASSERT leaves Serve only, not the test that called it.
    ASSERT_TRUE(OpenDatabase({"", server->Address(), kZvNetTcpKind}));
    LoadDisplaySettings();
    const Rect content{100, 100, 400, 500};
    ASSERT_EQ(CreateNewWindow(kDocumentWindow, kWindowCloseBox | kWindowResizable | kWindowFullZoom,
                              &content, &window),
              0);
    ShowProcessWindow(window);
    SelectWindowEntry(window);
    SetPortWindowPort(window);
  }
  void TearDown() override {
    EXPECT_EQ(UiFailure(), "");
    // From the inside out: the database's steps still need the session, and freeing the address
    // needs the network component, so the components are unloaded after both. The server itself
    // lives until the fixture is destroyed.
    RunDatabaseCloseSteps(kReleaseSemaphores, kUnloadNetwork, false);
    CloseServerSession();
    // The exchange leaves 0 behind, so nobody finds the freed address in gCurrentServer.
    FreeServerAddress(std::exchange(gCurrentServer.address, 0), DefaultNetworkComponent());
    UnloadNetworkComponents();
    DeleteLookManager();
    ToolboxShutdown();
  }

  // --- The user, at the entry that shows in the window ---

  saisierec& Shown() { return *EntryOfWindow(window); }
  // An entry must show in the window, and its form must have an object of this name, since neither
  // result is checked. The reference is good only as long as the form is.
  VFormObject& Object(PView name) {
    return *ObjectOf(FormFindObjectByName(*Shown().GetForm(), name));
  }
  // Gives "" when no object has the focus.
  std::string Focus() {
    const VFormObject* object = Shown().GetCurrentObject();
    return object ? std::string(object->GetRecord().name.View()) : "";
  }
  // Gives the entry what the user has done, see ui_test.h.
  static void Feed(saisierec& entry) {
    // The cap turns an endless flow of events into a failure instead of a test that hangs.
    constexpr int kMostTurns = 10000, kF15 = 113;
    UiKey("f15");  // marks the end
    for (int turn = 0; turn < kMostTurns; ++turn) {
      EventRecord event{};
      NetworkIdleDefault();  // late answers would end each wait
      WaitNextEvent(kEveryEvent, &event, 1, nullptr);
      // The key code is in bits 8 to 15 of the message: 0x7100 gives 0x71, which is 113. The mark
      // is swallowed here and doesn't reach the entry.
      if (event.what == kKeyDown && (event.message >> 8 & 0xFF) == kF15) return;
      // Other kinds, such as repeated keys, are dropped; a test that needs one hands it to the
      // entry itself.
      if (event.what == kMouseDown || event.what == kKeyDown) RecordEntryHandleEvent(entry, event);
      if (event.what == kUpdateEvent) DrawFormFrameNow(entry);
    }
    ADD_FAILURE() << "the user's steps never end";
  }
  // Only queues the click; Feed delivers it. The point lies 9 below the top and 9 right of the
  // left edge, so an object at top 100, left 10 is hit at 109, 19, and one smaller than that would
  // be missed.
  void QueueClick(PView name, int clicks = 1) {
    const Rect area = Object(name).GetWindowRect();
    UiClick(window, {static_cast<int16_t>(area.top + 9), static_cast<int16_t>(area.left + 9)}, 0,
            clicks);
  }

  // --- Records ---

  static TableState& State(int16_t table) { return *StateOfTable(table); }
  // Reads the record in the table's current buffer, which may hold changes that are not stored
  // yet. A longint comes back as decimal digits.
  static std::string FieldText(int16_t table, int16_t field) {
    TypedValue value;
    GetRecordFieldValue(GetTable(table), State(table).buffer.get(), field, value);
    return value.type == kZvLongint ? std::to_string(value.longint) : std::string(ValueText(value));
  }

  std::vector<std::string> serverOptions;  // set before SetUp
  std::optional<ServerProcess> server;
  WindowRef window = nullptr;

  static inline std::vector<std::string> gAlerts;
  static inline bool gConfirms = true;  // the answer to every question
  static inline std::function<void()> gWhileAlertShows;
  // Methods have one command, Alert(text). It adds the text and the form's event to the log, and
  // then does what the test wants.
  static inline std::string gLog;
  static inline std::function<void(PView text, int32_t event)> gInMethod;

 private:
  class NotedDialog final : public Dialog {
    // Notes each text that is set, whatever its item, so a dialog with two texts counts twice in
    // gAlerts.
    void SetText(const char*, PView text) override { gAlerts.emplace_back(text); }
    PStr<255> GetText(const char*) override { return {}; }
    void SetLong(const char*, int32_t) override {}
    int32_t GetLong(const char*) override { return 0; }
    void Enable(const char*, bool) override {}
    // The hook runs in the middle of the dialog; the answer follows from WasCancelled, the
    // opposite of gConfirms.
    bool Step(PStr<31>&) override {
      if (gWhileAlertShows) gWhileAlertShows();
      return false;
    }
    bool WasCancelled() override { return !gConfirms; }
  };

  static void AlertCommand(CommandParams& params) {
    const std::string text = TextOf(params.args[0].value);
    const int32_t event = params.statementContext->formEvent;
    // Entries are parted by a blank and end in the event's number: "form" with event 24 and then 1
    // gives "form24 form1".
    gLog += (gLog.empty() ? "" : " ") + text + std::to_string(event);
    if (gInMethod) gInMethod(text, event);
  }

  void StartProgram() {
    constexpr CommandNumber kAlertCommand{41};
    UiTestStart();
    StartLanguage();
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    MoveTestProgram();
    InstallLooks();
    InstallLanguages();
    ToolboxInit(nullptr, kAmericanEnglish);
    CreateLookManager();
    InstallTcpComponent();
    InstallRequestLink();
    InstallPseudoResources();
    InstallTables();
    InstallRecords();
    InstallTaskUsers();
    InstallFormReader();
    InstallFormControls();
    // Called from here and not from a constructor, so that the version of the derived fixture
    // runs.
    InstallLists();
    RegisterCommand(kAlertCommand, AlertCommand);
    gUserHost.Identity = [](ProcessNumber) { return UserIdentity{"Designer", ""}; };
    gDialogHost.Open = [](const char*, WindowRef) -> std::unique_ptr<Dialog> {
      return std::make_unique<NotedDialog>();
    };
    ASSERT_TRUE(LoadNetworkComponents());
  }
};

}  // namespace zv
