// Areas of plug-ins in the form of a record, by the events that their plug-in gets.
#include <functional>

#include "data/records/selection.h"
#include "forms/runtime/entry/entry_cycle.h"
#include "forms/runtime/entry/record_leaving.h"
#include "lang/interp/process/plugin_commands.h"
#include "net/link/database_open.h"
#include "plugins/plugin_area.h"
#include "plugins/plugin_call.h"
#include "tests/forms/runtime/entry/entry_fixture.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {
namespace {

// The numbers of the events in the order of their arrival, each with a space behind it. The
// plug-in is a plain function, so it can reach the test only through globals.
std::string gEvents;
// What a test adds to the plug-in. It runs last and can therefore replace the answers given
// before.
std::function<void(ZvAreaBlock&)> gServe;

// Without those that come whenever there is time, or the form looks at its data.
bool IsTold(uint16_t what) {
  constexpr uint16_t kPassing[] = {kZvAreaIdle, kZvAreaMouseMoved, kZvAreaEditMenu,
                                   kZvAreaMustRedraw, kZvAreaRecordChanged};
  return std::ranges::find(kPassing, what) == std::end(kPassing);
}

void Plugin(int32_t selector, void* params, intptr_t*, void*) {
  // Only the routine that OpenForm assigns to the area's command is served.
  if (selector != 1) return;
  auto& area = *static_cast<ZvAreaBlock*>(params);
  const uint16_t what = area.event->what;
  if (IsTold(what)) gEvents += std::to_string(what) + ' ';
  // The area's variable receives this number, which a test reads back.
  if (what == kZvAreaInitialise) *area.reference = 7;
  if (what == kZvAreaOpened) area.event->message = kZvTakesFocus;
  if (gServe) gServe(area);
}

class PluginAreaTest : public RecordEntryTest {
 protected:
  void SetUp() override {
    RecordEntryTest::SetUp();
    // The last test may have left a function that refers to its own variables, which are gone.
    gServe = nullptr;
  }
  // The plug-in and its command must be known before the form opens, because the area names the
  // command in its format. The events are emptied just before, so that a test sees those of the
  // opening.
  void OpenForm(std::string form) {
    ServeFirms(form);
    gDatabaseIsOpen = true;
    AddPluginRecord({.name = "Tested", .id = 1, .kind = kBuiltInPlugin, .entry = Plugin});
    PluginDefinition names{.id = 1, .name = "Tested"};
    names.commands.push_back(ParsePluginCommand("%Area", names.faults));
    names.commands[0].routine = 1;
    AddPluginNames(names, 0);
    gEvents.clear();
    Open(0);
  }
  // Emptying the log each time lets every check see only what has happened since the one before.
  static std::string TakeEvents() { return std::exchange(gEvents, {}); }

  static constexpr char kForm[] =
      "field Name at 10,10 200x20\n"
      "area vArea at 10,40 100x50 format=\"%Area\" tab\n"
      "field Size at 10,100 200x20\n";
};

TEST_F(PluginAreaTest, FollowsTheUser) {
  OpenForm(kForm);
  // Opening brings 16 and 20. Later 21 and 40 come when the area gets the focus, 22 and 41 when it
  // loses it, and 17 at the very end.
  EXPECT_EQ(TakeEvents(), "16 20 ");
  TypedValue reference;
  ASSERT_TRUE(GetVariableByName(kProcessScope, "vArea", reference));
  EXPECT_EQ(reference.longint, 7);
  DrawFormFrameNow(*entry);
  EXPECT_EQ(TakeEvents(), "6 ");

  Keys({"tab"});
  // Only the beginning is compared, as other events may follow.
  EXPECT_EQ(TakeEvents().substr(0, 6), "21 40 ");
  Keys({"x"});
  EXPECT_EQ(TakeEvents().substr(0, 2), "3 ");
  // The plug-in now leaves keys to the form. Tab therefore still arrives as 3, and then moves the
  // focus on.
  gServe = [](ZvAreaBlock& area) {
    if (area.event->what == kZvAreaKeyDown) area.event->message = kZvNotDone;
  };
  Keys({"tab"});
  EXPECT_EQ(TakeEvents().substr(0, 8), "3 22 41 ");
  // This is the Size of Rio, not the reference of the area, which happens to be 7 as well.
  EXPECT_EQ(EditedText(), "7");  // the field behind
  ClickOn("vArea");
  EXPECT_NE(TakeEvents().find("21 40 "), std::string::npos);
  Close();
  EXPECT_EQ(TakeEvents(), "22 41 17 ");
}

TEST_F(PluginAreaTest, KeepsTheFocusWhenItsPluginSaysSo) {
  OpenForm(kForm);
  Keys({"tab"});
  gServe = [](ZvAreaBlock& area) {
    if (area.event->what == kZvAreaKeyDown) area.event->message = kZvKeyToNext;
    // The key asks for the next object, but the area then refuses to be left and must stay the
    // current one.
    if (area.event->what == kZvAreaDeselect) area.event->message = kZvKeepsFocus;
  };
  Keys({"x"});
  ASSERT_TRUE(entry->GetCurrentObject());
  EXPECT_TRUE(entry->GetCurrentObject()->IsPluginArea());
  // The area would otherwise refuse to let go when the form is closed.
  gServe = nullptr;
  Keys({"shift+tab"});
}

// So that the question is about what was typed there, too.
TEST_F(PluginAreaTest, StoresBeforeTheUserIsAskedAboutTheRecord) {
  OpenForm(kForm);
  Keys({"tab"});
  TakeEvents();
  EXPECT_TRUE(LeaveRecord(*entry));
  // The area is left and entered again at once. Leaving is what makes the plug-in hand over its
  // data, and the user finds the focus where it was.
  EXPECT_EQ(TakeEvents().substr(0, 6), "22 21 ");
}

TEST_F(PluginAreaTest, SaysWhetherItTakesWhatIsDraggedOntoIt) {
  InstallDataDrags();
  OpenForm(
      "field Name at 10,10 200x20 drag\n"
      "area vArea at 10,40 100x50 format=\"%Area\" drop on=+16,+21\n");
  // The answer starts as 0, so the first drag isn't refused.
  static ZvDragged dragged;
  static uint16_t answer;
  gServe = [](ZvAreaBlock& area) {
    if (area.event->what != kZvAreaDragOver && area.event->what != kZvAreaDrop) return;
    // The event carries only an address, so the description is copied while the event is being
    // served.
    dragged = *reinterpret_cast<const ZvDragged*>(area.event->message);
    area.event->modifiers = answer;
  };
  TakeEvents();
  Drag("Name", "vArea");
  std::string events = TakeEvents();
  EXPECT_LT(events.find("80 "), events.find("82 ")) << events;
  // The comparison above would also hold if no drop had come, since npos is the greatest value.
  EXPECT_NE(events.find("82 "), events.npos) << events;
  EXPECT_EQ(dragged.table, kFirms);
  EXPECT_EQ(dragged.field, kName);
  EXPECT_EQ(dragged.element, kNoElement);

  answer = kZvRefusesDrop;
  Drag("Name", "vArea");
  events = TakeEvents();
  EXPECT_NE(events.find("80 "), events.npos);
  // The area was asked during the drag and refused, so the drop never reaches it.
  EXPECT_EQ(events.find("82 "), events.npos);
}

// What a plug-in does with the program while it serves an event.
TEST_F(PluginAreaTest, MayLoseItsFormOrRecordInAnEvent) {
  const std::pair<const char*, std::function<void(saisierec&)>> deeds[] = {
      {"closes", [](saisierec& form) { RecordEntrySendMessage(form, kFormClosed); }},
      {"loads anew", [](saisierec& form) { form.ReloadForm(); }},
      {"another record",
       [](saisierec&) { LoadRecord(GetSelectedRecordNumber(1, kFirms), kFirms); }},
  };
  OpenForm(kForm);
  for (const auto& [name, deed] : deeds) {
    // Each deed is tried in each of three events, nine rounds in all, and a round that finds no
    // entry opens the form anew.
    for (const uint16_t when : {kZvAreaMouseDown, kZvAreaSelect, kZvAreaKeyDown}) {
      if (!entry) Open(0);
      Feed(*entry);
      bool isDone = false;
      gServe = [&](ZvAreaBlock& area) {
        // The deed may bring on the same event again, so the flag is set before it runs and it
        // happens only once.
        if (area.event->what == when && !std::exchange(isDone, true)) deed(*entry);
      };
      ClickOn("vArea");
      // A click brings the first two events; the third needs a key.
      if (!isDone) Keys({"x"});
      EXPECT_TRUE(isDone) << name << " " << when;
      // The function refers to variables of this round, and closing the form sends further events.
      gServe = nullptr;
      // One of the deeds has closed the form already, and it must not be closed twice. The entry
      // is dropped in any case, so that TearDown finds nothing to close.
      if (entry->window.IsOpen()) Close();
      entry.reset();
    }
  }
}

}  // namespace
}  // namespace zv
